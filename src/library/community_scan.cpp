#include "library/community_scan.hpp"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <unordered_map>
#include <unordered_set>

#include "base/digest.hpp"
#include "base/limits.hpp"
#include "base/one_of.hpp"
#include "base/path_rules.hpp"
#include "operations/progress.hpp"
#include "platform/jobs.hpp"
#include "platform/letter_case.hpp"
#include "platform/state_file.hpp"
#include "registry/install_manifest.hpp"
#include "registry/registry_updates.hpp"
#include "simulators/target_selection.hpp"

namespace hub {
namespace {

/// One file of an inventory, and what the check of it found.
struct ManagedFile {
  std::string path;
  fs::path file;
  std::optional<HashedFile> expected;  // nothing when the inventory has no sound values for it
  enum { sound, missing, corrupt, repeated, unreadable } state = sound;
};

struct ScannedFolder {
  CommunityScanEntry entry;
  std::optional<std::vector<ManagedFile>> files;  // of a folder with an inventory
  bool unreadable = false;                        // something in it, which tells nothing about the add-on
};

/// The disk or its permissions forbid a look. What is absent or no regular file is missing instead.
bool is_unreadable(const Failure& failure) {
  return failure.system_code && !is_not_found(failure) && !is_one_of(failure.system_code, {EFBIG, EISDIR, EINVAL});
}

/// Finds the add-on that a folder belongs to. Of several that fit, the first of the request counts.
class RequestedPackages {
 public:
  explicit RequestedPackages(const std::vector<ScanPackageRequest>& packages) : packages_(packages) {
    for (std::size_t i = 0; i < packages.size(); ++i) {
      by_name_.emplace(packages[i].package_name, i);
      by_addon_.emplace(packages[i].addon_id, i);
    }
  }

  const ScanPackageRequest* find(const CommunityScanEntry& entry) const {
    const auto place = std::min({place_in(by_name_, entry.name), place_in(by_name_, entry.manifest_package_name),
                                 place_in(by_addon_, entry.talvena_addon_id)});
    return place < packages_.size() ? &packages_[place] : nullptr;
  }

 private:
  using Places = std::unordered_map<std::string, std::size_t>;
  std::size_t place_in(const Places& places, const std::optional<std::string>& key) const {
    const auto found = key ? places.find(*key) : places.end();
    return found == places.end() ? packages_.size() : found->second;
  }

  const std::vector<ScanPackageRequest>& packages_;
  Places by_name_, by_addon_;
};

void check_required_files(ScannedFolder& scanned, const fs::path& folder, const ScanPackageRequest& package) {
  auto& entry = scanned.entry;
  std::vector<std::string> wanted{std::string(install_manifest_name)};
  wanted.insert(wanted.end(), package.required_files.begin(), package.required_files.end());
  std::unordered_set<std::string> seen;
  for (const auto& file : wanted) {
    const auto path = normalize_managed_relative_path(file);
    if (!path || !seen.insert(*path).second) continue;
    entry.required_files.push_back(package.package_name + '/' + *path);
    const auto opened = FileReader::open(child_in_any_case(folder, *path));
    if (opened) continue;
    entry.missing_required_files.push_back(entry.required_files.back());
    scanned.unreadable |= is_unreadable(opened.error());
  }
}

std::optional<HashedFile> expected_content(const Json& file) {
  const auto* sha256 = file.find<std::string>("sha256");
  const auto* size = file.find<std::uint64_t>("sizeBytes");
  if (!sha256 || !size) return {};
  auto digest = normalize_sha256_value(*sha256);
  if (!digest) return {};
  return HashedFile{*std::move(digest), *size};
}

std::vector<ManagedFile> list_managed_files(const Json::Array& inventory, const fs::path& folder,
                                            const std::string& name) {
  std::vector<ManagedFile> files;
  std::unordered_set<std::string> seen;
  for (const auto& element : inventory) {
    const auto* text = element.find<std::string>("path");
    const auto path = text ? normalize_managed_relative_path(*text) : std::nullopt;
    if (!path) continue;
    const auto inner = strip_root_folder_prefix(name, *path);
    if (!inner) continue;
    ManagedFile file{*path, join_relative_slash_path(folder, *inner), expected_content(element)};
    if (!seen.insert(collision_key(*inner)).second) file.state = ManagedFile::repeated;
    files.push_back(std::move(file));
  }
  return files;
}

/// Some systems store names in NFD, so the name on disk may differ from the manifest's.
Result<void> find_other_spellings(std::vector<ManagedFile>& files, const fs::path& folder, const std::string& name) {
  const auto is_lost = [](const ManagedFile& file) {
    return std::ranges::any_of(file.path, [](unsigned char c) { return c >= 0x80; }) && !is_file(file.file);
  };
  if (std::ranges::none_of(files, is_lost)) return {};
  TRY(const auto found, inventory_managed_package_folder(folder));
  std::unordered_map<std::string, const PackageFile*> by_path;
  for (const auto& file : found) by_path.emplace(name + '/' + file.path, &file);
  for (auto& file : files)
    if (const auto other = by_path.find(file.path); other != by_path.end()) file.file = folder / other->second->on_disk;
  return {};
}

ScannedFolder read_folder(const fs::path& community, const std::string& name, const RequestedPackages& packages) {
  const auto folder = community / name;
  const auto manifest = read_package_manifest(folder);
  auto read = read_record_file<Json>(folder / install_manifest_name, limits::install_manifest, {});
  const auto installed = std::move(read).value_or(std::nullopt);
  const auto text_in = [](const std::optional<Json>& document, std::string_view key) {
    return document ? document->text(key) : std::nullopt;
  };
  ScannedFolder scanned{.entry = {.name = utf8_text(name),
                                  .has_manifest = manifest.has_value(),
                                  .manifest_title = text_in(manifest, "title"),
                                  .manifest_version = text_in(manifest, "package_version").or_else([&] {
                                    return text_in(manifest, "version");
                                  }),
                                  .manifest_package_name = text_in(manifest, "package_name"),
                                  .has_talvena_install = installed.has_value(),
                                  .talvena_addon_id = text_in(installed, "id"),
                                  .talvena_version = text_in(installed, "version")},
                        .unreadable = !read && is_unreadable(read.error())};
  if (const auto* package = packages.find(scanned.entry)) check_required_files(scanned, folder, *package);
  if (const auto* inventory = installed ? installed->find<Json::Array>("managedFileInventory") : nullptr) {
    scanned.files = list_managed_files(*inventory, folder, scanned.entry.name);
    const auto spelled = find_other_spellings(*scanned.files, folder, scanned.entry.name);
    scanned.unreadable |= !spelled && is_unreadable(spelled.error());
  }
  return scanned;
}

void check(ManagedFile& file, const std::stop_token& cancelled) {
  if (file.state == ManagedFile::repeated) return;
  const auto found = hash_file_with_size(file.file, cancelled);
  if (!found) file.state = is_unreadable(found.error()) ? ManagedFile::unreadable : ManagedFile::missing;
  else if (file.expected != *found) file.state = ManagedFile::corrupt;
}

/// The files of all folders form one work list, so that no core waits for a large folder. Reports how many folders have
/// been read.
void check_all(std::vector<ScannedFolder>& folders, InstallProgressReporter& reporter) {
  std::vector<std::pair<ManagedFile*, std::size_t>> files;  // each with the place of its folder
  std::vector<std::atomic<std::size_t>> unread(folders.size());
  std::size_t read = 0;
  for (std::size_t i = 0; i < folders.size(); ++i) {
    if (folders[i].files)
      for (auto& file : *folders[i].files) files.emplace_back(&file, i);
    unread[i] = folders[i].files ? folders[i].files->size() : 0;
    if (unread[i] == 0) ++read;
  }
  const auto report = [&] {
    emit_install_progress(reporter, {.stage = "verify",
                                     .progress = folders.empty() ? 100 : read * 100 / folders.size(),
                                     .message = "Scan en cours",
                                     .files_processed = read,
                                     .total_files = folders.size()});
  };
  report();
  std::mutex guard;
  const auto cancelled = reporter.stop_token();
  ignore(on_all_cores(files.size(),
                      [&](std::size_t i) -> Result<void> {
                        if (cancelled.stop_requested()) return fail("cancelled");
                        const auto& [file, folder] = files[i];
                        check(*file, cancelled);
                        if (--unread[folder] > 0) return {};
                        const std::lock_guard hold(guard);
                        ++read;
                        report();
                        return {};
                      }),
         "each file keeps what was found");
}

void sort_and_unite(std::vector<std::string>& paths) {
  std::ranges::sort(paths);
  paths.erase(std::unique(paths.begin(), paths.end()), paths.end());
}

CommunityScanEntry result_of(ScannedFolder folder) {
  auto& entry = folder.entry;
  if (folder.unreadable) {
    entry.required_files.clear();
    entry.missing_required_files.clear();
    return entry;
  }
  if (!folder.files) return entry;
  for (auto& file : *folder.files) {
    if (file.state == ManagedFile::missing) entry.missing_required_files.push_back(file.path);
    if (file.state == ManagedFile::corrupt || file.state == ManagedFile::repeated)
      entry.corrupt_managed_files.push_back(file.path);
    if (file.state != ManagedFile::repeated) entry.checked_managed_files.push_back(std::move(file.path));
  }
  for (auto* paths : {&entry.missing_required_files, &entry.corrupt_managed_files, &entry.checked_managed_files})
    sort_and_unite(*paths);
  return entry;
}

/// Keeps the known state where there was nothing to compare.
std::string integrity_state(const CommunityScanEntry* entry, const std::string& known) {
  if (!entry) return "unavailable";
  if (!entry->corrupt_managed_files.empty()) return "repair";
  if (!entry->missing_required_files.empty()) return "incomplete";
  if (!entry->checked_managed_files.empty()) return "current";
  const bool was_compared = entry->has_talvena_install && !entry->required_files.empty();
  return was_compared || known == "unavailable" ? "unknown" : known;
}

Result<void> record_integrity(const fs::path& community, const CommunityScanReport& report) {
  // Foo may stand beside foo: the exact name comes first.
  std::unordered_map<std::string, const CommunityScanEntry*> by_name;
  for (const auto& entry : report.folders) by_name.emplace(entry.name, &entry);
  for (const auto& entry : report.folders) by_name.emplace(to_lower(entry.name), &entry);
  return change_native_registry([&](NativeRegistry& registry) -> Result<bool> {
    bool changed = false;
    const auto target = to_lower(utf8_text(community));
    for (auto& entry : registry.document.entries) {
      if (to_lower(entry.target_path) != target) continue;
      auto found = by_name.find(entry.package_name);
      if (found == by_name.end()) found = by_name.find(to_lower(entry.package_name));
      entry.integrity_state = integrity_state(found == by_name.end() ? nullptr : found->second, entry.integrity_state);
      entry.checked_at = report.scanned_at;
      changed = true;
    }
    return changed;
  });
}

}  // namespace

Result<CommunityScanReport> scan_community_folder(const ScanCommunityRequest& request, std::string operation_id,
                                                  const Application* application) {
  InstallProgressReporter reporter(application, std::move(operation_id), "community", "");
  TRY(const auto selected, resolve_selected_community_folder(request.target_token));
  // Paths through the descriptor stay in this folder: once its disk has gone, they fail with an I/O error, while its
  // mount point would look like a folder without files.
  TRY(const auto opened, OpenFolder::open(selected.folder).or_say("Unable to read Community folder: "));
  const auto community = opened.path();
  TRY(auto items, list_folder(community).or_say("Unable to read Community folder: "));
  std::erase_if(items, [&](const FolderEntry& item) {
    return item.kind != EntryKind::folder && !(item.kind == EntryKind::other && is_folder(community / item.name));
  });
  const auto requested = request.packages.value_or(std::vector<ScanPackageRequest>());
  const RequestedPackages packages(requested);
  std::vector<ScannedFolder> folders(items.size());
  ignore(on_all_cores(items.size(),
                      [&](std::size_t i) {
                        folders[i] = read_folder(community, items[i].name, packages);
                        folders[i].entry.path = utf8_text(selected.folder / items[i].name);
                        return Result<void>();
                      }),
         "each folder says what can't be read");
  check_all(folders, reporter);
  TRY(stop_if_operation_cancelled(reporter));
  std::error_code gone;
  if (!fs::equivalent(selected.folder, community, gone))
    return fail("The selected Community target is not an available folder.");
  CommunityScanReport report{.scanned_at = now_rfc3339(),
                             .target_name = community_folder_name(selected.folder),
                             .message = fmt::format("{} folder(s) detected.", folders.size())};
  const auto is_unread = [](const ManagedFile& file) { return file.state == ManagedFile::unreadable; };
  for (auto& folder : folders) {
    folder.unreadable |= folder.files && std::ranges::any_of(*folder.files, is_unread);
    if (folder.unreadable) report.unreadable_folders.push_back(folder.entry.name);
    report.folders.push_back(result_of(std::move(folder)));
  }
  TRY(record_integrity(selected.folder, report));
  return report;
}

}  // namespace hub
