#pragma once
// What one Community folder holds: every folder with what its manifests say, and every managed file checked against its
// recorded digest. Takes no operation lock: beside a running installation it tells what it finds.

#include "library/commands.hpp"

namespace hub {

struct CommunityScanEntry {
  std::string name;
  std::string path;
  bool has_manifest = false;  // the simulator's own
  std::optional<std::string> manifest_title;
  std::optional<std::string> manifest_version;
  std::optional<std::string> manifest_package_name;
  bool has_talvena_install = false;
  std::optional<std::string> talvena_addon_id;
  std::optional<std::string> talvena_version;
  std::vector<std::string> required_files;
  std::vector<std::string> missing_required_files;  // managed files too
  std::vector<std::string> corrupt_managed_files;
  std::vector<std::string> checked_managed_files;
  std::string source = "native-scan";
};
BOOST_DESCRIBE_STRUCT(CommunityScanEntry, (),
                      (name, path, has_manifest, manifest_title, manifest_version, manifest_package_name,
                       has_talvena_install, talvena_addon_id, talvena_version, required_files, missing_required_files,
                       corrupt_managed_files, checked_managed_files, source))

struct CommunityScanReport {
  std::string scanned_at;
  std::string target_name;
  bool can_scan = true;  // the page has a report of its own for when there is no native side
  std::string message;
  std::vector<CommunityScanEntry> folders;
  std::vector<std::string> unreadable_folders;  // names of those in which the disk or its permissions forbid a look
};
BOOST_DESCRIBE_STRUCT(CommunityScanReport, (),
                      (scanned_at, target_name, can_scan, message, folders, unreadable_folders))

/// Every registry entry of the folder gets the state that was found. An add-on with a file that can't be read keeps its
/// known state, and its lists are empty. The application hears how many folders have been read. A scan that is
/// cancelled, or whose folder is another one at its end, changes nothing.
Result<CommunityScanReport> scan_community_folder(const ScanCommunityRequest& request, std::string operation_id = {},
                                                  const Application* application = nullptr);

}  // namespace hub
