#include "operations/pinned_folder.hpp"

#include <algorithm>
#include <cerrno>

#include "base/one_of.hpp"
#include "platform/state_file.hpp"

namespace hub {
namespace {

Result<void> require_direct_child(const fs::path& name) {
  if (name.has_filename() && name.filename() == name && name != "." && name != "..") return {};
  return fail("Disposable cache file must be a direct child of its locked directory.");
}

Result<OpenFolder> open_component(const fs::path& path) {
  if (const auto status = inspect(path); !status && is_not_found(status.error()))
    if (const auto created = create_folder(path); !created && created.error().system_code != EEXIST)
      return std::unexpected(Failure{"Unable to create Hub update cache", created.error().system_code});
  auto folder = OpenFolder::open(path);
  if (folder) return folder;
  if (is_one_of(folder.error().system_code, {ELOOP, ENOTDIR}))
    return fail("Hub update cache must be a real directory, not a link or reparse point.");
  return std::unexpected(Failure{"Unable to lock the Hub update directory.", folder.error().system_code});
}

}  // namespace

Result<LockedCacheDirectory> open_locked_cache_directory(const fs::path& path) {
  if (!path.is_absolute()) return fail("Hub update cache must be absolute.");
  TRY(auto folder, OpenFolder::open(path.root_path()));
  for (const auto& component : path.relative_path()) {
    if (component.empty()) continue;  // a separator at the end
    if (component == "." || component == "..") return fail("Invalid update cache component.");
    TRY(folder, open_component(folder.path() / component));
  }
  return LockedCacheDirectory(path, std::move(folder));
}

Result<std::vector<fs::path>> list_cache_directory(const LockedCacheDirectory& folder, const ListingTexts& texts) {
  auto reader = FolderReader::open(folder / ".");
  if (!reader) return fail("{}", texts.folder);
  std::vector<fs::path> names;
  while (true) {
    const auto entry = reader->next();
    if (!entry) return fail("{}", texts.entry);
    if (!*entry) break;
    names.emplace_back((*entry)->name);
  }
  std::ranges::sort(names);
  return names;
}

Result<std::optional<EntryStatus>> inspect_cache_entry(const fs::path& path, std::string_view text) {
  const auto status = inspect(path);
  if (status) return *status;
  if (is_not_found(status.error())) return std::nullopt;
  return fail("{}", text);
}

Result<void> require_single_link_regular_file(const Result<EntryStatus>& status) {
  if (!status) return fail("Unable to inspect Hub installer");
  if (status->kind != EntryKind::file) return fail("Hub installer must be a regular file.");
  if (status->hard_links != 1) return fail("Linked Hub installers are refused.");
  return {};
}

Result<void> refresh_verified_cache_file(const LockedCacheDirectory& folder, const fs::path& name) {
  TRY(require_direct_child(name));
  TRY(const auto status, inspect(folder / name).or_say("Unable to refresh a verified cache file safely: "));
  TRY(require_single_link_regular_file(status));
  return set_modified(folder / name, now()).or_say("Unable to refresh verified cache retention: ");
}

Result<bool> remove_disposable_cache_file(const LockedCacheDirectory& folder, const fs::path& name) {
  TRY(require_direct_child(name));
  if (const auto status = inspect(folder / name)) TRY(require_single_link_regular_file(status));
  auto file = FileReader::open(folder / name, /*link_refused=*/true);
  if (!file) {
    if (is_one_of(file.error().system_code, {ENOENT, EACCES, EPERM})) return false;
    return reworded(file.error(), "Unable to open a disposable cache file safely: ");
  }
  if (file->is_open_elsewhere()) return false;
  const auto removed = remove_file(folder / name);
  if (!removed && !is_one_of(removed.error().system_code, {ENOENT, EACCES, EPERM, EBUSY}))
    return reworded(removed.error(), "Unable to remove a disposable cache file safely: ");
  return removed.has_value();
}

}  // namespace hub
