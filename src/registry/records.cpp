#include "registry/records.hpp"

#include <algorithm>

#include "base/digest.hpp"
#include "base/text.hpp"
#include "base/uuid.hpp"

namespace hub {

void record::Type<AnsweredRegistryEntry>::write(std::string& out, const AnsweredRegistryEntry& from, Layout layout,
                                                int) {
  out += write_record(from.entry, layout, {"targetPath", "managedFileInventory"});
  if (from.remaining_folders.empty()) return;
  out.back() = ',';
  out += fmt::format(R"("remainingFolders":{}}})", write_record(from.remaining_folders));
}

std::string derive_installation_id(std::string_view addon_id, std::string_view target_path,
                                   std::string_view package_name) {
  std::string message = "talvena-installation-id-v1";
  for (const auto part : {addon_id, target_path, package_name}) {
    message += '\0';
    message += to_lower(trim_white_space(part));
  }
  const auto digest = sha256(message);
  Uuid id;
  std::copy_n(digest.begin(), id.size(), id.begin());
  id[6] = static_cast<std::uint8_t>((id[6] & 0x0F) | 0x50);
  id[8] = static_cast<std::uint8_t>((id[8] & 0x3F) | 0x80);
  return format_uuid(id);
}

Json inventory_as_json(const std::vector<ManagedFileInventoryEntry>& inventory) {
  Json::Array files;
  for (const auto& file : inventory)
    files.push_back(Json::Object{{"path", file.path}, {"sha256", file.sha256}, {"sizeBytes", file.size_bytes}});
  return files;
}

}  // namespace hub
