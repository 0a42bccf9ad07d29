#include "hub_update/update_receipt.hpp"

#include "base/limits.hpp"
#include "base/time.hpp"
#include "hub_update/hub_version.hpp"
#include "hub_update/update_cache.hpp"
#include "platform/program_version.hpp"
#include "platform/state_file.hpp"
#include "platform/user_folders.hpp"

namespace hub {

Result<void> write_update_receipt(const LockedCacheDirectory& folder, const std::string& name,
                                  HubUpdateReceipt& receipt) {
  receipt.recorded_at = now_rfc3339();
  return publish_file(folder / name, {write_record(receipt, Layout::indented)},
                      {.create = "Unable to record update handoff: ",
                       .write = "Unable to write update receipt: ",
                       .flush = "Unable to flush update receipt: ",
                       .publish = "Unable to save update receipt: "});
}

std::optional<FailedHubUpdate> find_failed_hub_update() {
  const auto entries_of = [](const fs::path& folder) {
    return list_folder(folder).value_or(std::vector<FolderEntry>());
  };
  const auto root = signed_update_cache_root();
  if (!root) return std::nullopt;
  HubUpdateReceipt last;
  std::string id, sha256;
  for (const auto& release : entries_of(*root))
    for (const auto& entry : entries_of(*root / release.name)) {
      if (!entry.name.starts_with("result-") || !entry.name.ends_with(".json")) continue;
      auto receipt = read_record_file<HubUpdateReceipt>(*root / release.name / entry.name, 64 * limits::kib, {})
                         .value_or(std::nullopt);
      if (!receipt || parse_rfc3339(receipt->recorded_at) < parse_rfc3339(last.recorded_at)) continue;
      last = *std::move(receipt);
      id = entry.name;
      sha256 = release.name;
    }
  const auto version = parse_hub_version(last.expected_version), running = parse_hub_version(running_program_version());
  if (!version || !running || *version <= *running || last.outcome == "completed") return std::nullopt;
  return FailedHubUpdate{id, last.expected_version, last.reason.value_or(""), sha256};
}

}  // namespace hub
