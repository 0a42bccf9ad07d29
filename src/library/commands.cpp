#include "library/commands.hpp"

#include "base/digest.hpp"
#include "library/community_scan.hpp"
#include "library/installed_addons.hpp"
#include "library/quarantine.hpp"
#include "operations/progress.hpp"
#include "simulators/target_selection.hpp"

namespace hub {
namespace {

/// JSON text, from whose digest the revision is made.
struct InstalledAddons {
  std::string json;
};

}  // namespace

template <>
struct record::Type<InstalledAddons> {
  static void write(std::string& out, const InstalledAddons& from, Layout, int) { out += from.json; }
};

namespace {

Result<std::vector<CommunityTarget>> detect_folders() { return detect_community_targets(true); }

/// A scan with an operation id reports its progress, and can be cancelled.
Result<CommunityScanReport> scan_folder(const ScanCommunityRequest& request,
                                        const std::optional<std::string>& operation_id,
                                        const Application& application) {
  const auto id = operation_id.value_or("");
  auto report = scan_community_folder(request, id, id.empty() ? nullptr : &application);
  forget_cancelled_operation(id);
  return report;
}

Result<void> reveal_folder(const CommunityFolderRequest& request) {
  return reveal_community_folder(request.package_name, request.target_token);
}

/// One text with a line for each path. A line that begins with a slash goes on in the folder of the line before. With
/// hundreds of thousands of files, the page would read the list for seconds.
std::string fold_paths(const std::vector<std::string>& paths) {
  std::string folded;
  std::string_view folder;
  for (const std::string_view path : paths) {
    const bool same_folder = !folder.empty() && path.starts_with(folder) && path.substr(folder.size()).starts_with('/');
    if (!folded.empty()) folded += '\n';
    folded += same_folder ? path.substr(folder.size()) : path;
    folder = path.substr(0, path.rfind('/'));
  }
  return folded;
}

/// The entries alone, or {revision, entries} for a caller that names the revision it has, if any: `entries` is null
/// when that is still right, and the `managedFiles` of each are folded by fold_paths().
Result<InstalledAddons> list_installed_addons(const std::optional<std::string>& known_revision) {
  TRY(auto entries, get_installed_addons());
  std::vector<AnsweredRegistryEntry> answer;
  answer.reserve(entries.size());
  for (auto& entry : entries) {
    if (known_revision && !entry.managed_files.empty()) entry.managed_files = {fold_paths(entry.managed_files)};
    answer.push_back({std::move(entry)});
  }
  auto json = write_record(answer);
  if (!known_revision) return InstalledAddons{std::move(json)};
  const auto revision = sha256_lower_hex(json);
  if (revision == known_revision) json = "null";
  return InstalledAddons{fmt::format(R"({{"revision":"{}","entries":{}}})", revision, json)};
}

}  // namespace

std::vector<Command> library_commands() {
  return {
      {.name = "detect_msfs_community_folders", .in_order = true, .read = reads(detect_folders)},
      {.name = "scan_community_folder",
       .holds_off_update = true,
       .read =
           reads(scan_folder, request_as<ScanCommunityRequest>, Argument<std::optional<std::string>>{"operationId"})},
      {.name = "reveal_community_folder", .read = reads(reveal_folder, request_as<CommunityFolderRequest>)},
      {.name = "get_installed_addons",
       .holds_off_update = true,
       .coded_errors = true,
       .read = reads(list_installed_addons, Argument<std::optional<std::string>>{"revision"})},
      {.name = "quarantine_community_folder",
       .in_order = true,
       .read = reads(quarantine_community_folder, request_as<CommunityFolderRequest>)},
  };
}

}  // namespace hub
