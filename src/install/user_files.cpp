#include "install/user_files.hpp"

#include "base/limits.hpp"
#include "operations/managed_folder.hpp"
#include "platform/letter_case.hpp"
#include "platform/state_file.hpp"
#include "registry/install_manifest.hpp"

namespace hub {
namespace {

Result<void> flush_user_files(const fs::path& folder) {
  return flush_volume(folder).or_say("Unable to flush preserved user files: ");
}

}  // namespace

std::optional<std::string> read_adopted_addon_id(const fs::path& package_folder) {
  // An adoption manifest lists one file, so a large manifest need not be read.
  const auto manifest = read_bounded_json_file(package_folder / install_manifest_name, limits::mib, "Manifest");
  if (!manifest || !manifest->find("adoptedBy")) return std::nullopt;
  const auto* managed = manifest->find<Json::Array>("managedFiles");
  return managed && managed->size() == 1 ? manifest->text("id") : std::nullopt;
}

bool has_malformed_manifest(const fs::path& package_folder) {
  const auto manifest = read_bounded_json_file(package_folder / install_manifest_name, limits::install_manifest, "");
  return !manifest && !manifest.error().system_code;
}

UserFileCarrier::UserFileCarrier(std::string package_name, fs::path staging, const std::vector<std::string>& brought,
                                 bool in_adopted_bundle)
    : package_name_(std::move(package_name)), staging_(std::move(staging)), in_adopted_bundle_(in_adopted_bundle) {
  for (const auto& path : brought) brought_.push_back(path.substr(package_name_.size() + 1));
}

Result<void> UserFileCarrier::carry_over(const fs::path& community) {
  TRY(const bool present, has_community_subdirectory(community, community / package_name_));
  if (present) TRY(update(community / package_name_));
  return {};
}

Result<void> UserFileCarrier::catch_up(const fs::path& backup) {
  TRY(const bool changed, update(backup));
  return changed ? flush_user_files(staging_) : Result<void>();
}

Result<std::vector<std::string>> UserFileCarrier::managed_files_of(const fs::path& previous) const {
  auto listed = read_managed_file_manifest(previous, package_name_);
  if (listed && !read_adopted_addon_id(previous)) return listed;
  if (!listed && is_not_found(listed.error())) return in_adopted_bundle_ ? brought_ : std::vector<std::string>();
  if (!listed && !has_malformed_manifest(previous)) return listed;
  return brought_;
}

Result<bool> UserFileCarrier::update(const fs::path& previous) {
  TRY(const auto managed, managed_files_of(previous));
  TRY(auto found, inventory_managed_folder_except(previous, managed));
  std::vector<UserFile> files;
  for (auto& file : found) {
    TRY(const auto status, inspect(previous / file.on_disk).or_say("Unable to inspect unmanaged user file: "));
    files.push_back({std::move(file.on_disk), status.size, status.modified});
  }
  if (files == carried_) return false;
  if (!carried_.empty()) {
    TRY(const auto outdated, inventory_managed_folder_except(staging_, brought_));
    for (const auto& file : outdated)
      TRY(remove_file(staging_ / file.on_disk).or_say(fmt::format("Unable to preserve user file {}: ", file.path)));
  }
  // A whole add-on that the user has copied there can be added to the Hub instead.
  const bool can_be_adopted = managed.empty() && is_present(child_in_any_case(previous, "manifest.json"));
  TRY(preserve_unmanaged_user_files(previous, staging_, managed).or_say(can_be_adopted ? "Unregistered add-on: " : ""));
  carried_ = std::move(files);
  return true;
}

Result<void> recreate_bundle_folder(const fs::path& source, const fs::path& package_folder,
                                    const std::string& package_name) {
  auto listed = read_managed_file_manifest(source, package_name);
  if (!listed && has_malformed_manifest(source)) return {};
  TRY(const auto managed, std::move(listed));
  TRY(const auto user_files, inventory_managed_folder_except(source, managed));
  if (user_files.empty()) return {};
  TRY(create_folders(package_folder).or_say("Unable to recreate bundle folder for unmanaged files: "));
  TRY(preserve_unmanaged_user_files(source, package_folder, managed));
  return flush_user_files(package_folder);
}

}  // namespace hub
