#include "hub_update/update_cache.hpp"

#include <algorithm>

#include "base/uuid.hpp"
#include "hub_update/hub_version.hpp"
#include "operations/activity_gate.hpp"
#include "platform/user_folders.hpp"

namespace hub {
namespace {

constinit std::mutex update_cache;

enum class Kind { installer, partial_download, helper_copy };

/// Holds no descriptor: a large cache would exhaust them. Its folder is pinned again for the removal.
struct SignedUpdateCacheEntry {
  fs::path path;
  Kind kind;
  std::uint64_t size_bytes;
  Instant modified;
};
using Entries = std::vector<SignedUpdateCacheEntry>;

/// What stands between the two; empty when the name has another form.
std::string_view between(std::string_view prefix, std::string_view name, std::string_view suffix) {
  if (!name.starts_with(prefix)) return {};
  name.remove_prefix(prefix.size());
  return name.ends_with(suffix) ? name.substr(0, name.size() - suffix.size()) : "";
}

Result<void> add_file(Entries& entries, const LockedCacheDirectory& folder, const fs::path& name, Kind kind) {
  const bool helper = kind == Kind::helper_copy;
  TRY(const auto status,
      inspect_cache_entry(folder / name, helper ? "Unable to inspect update helper" : "Unable to inspect update file"));
  if (!status) return {};
  if (status->kind != EntryKind::file)
    return fail("{}", helper ? "Unsafe update helper cache file." : "Unsafe artifact in the signed update cache.");
  entries.push_back({folder.path() / name, kind, status->size, status->modified});
  return {};
}

Result<void> add_release(Entries& entries, const fs::path& path) {
  TRY(const auto release, open_locked_cache_directory(path));
  TRY(const auto names, list_cache_directory(release, {"Unable to inspect cached update release",
                                                       "Unable to inspect cached update artifact"}));
  for (const auto& name : names) {
    if (parse_hub_version(between(installer_prefix, name.native(), installer_suffix))) {
      TRY(add_file(entries, release, name, Kind::installer));
    } else if (parse_uuid(between("", name.native(), ".download"))) {
      TRY(add_file(entries, release, name, Kind::partial_download));
    } else if (parse_uuid(between(handoff_prefix, name.native(), ""))) {
      TRY(const auto handoff, open_locked_cache_directory(path / name));
      if (is_present(handoff / update_helper_name))
        TRY(add_file(entries, handoff, update_helper_name, Kind::helper_copy));
    }
  }
  return {};
}

/// Empty when there is no cache; none is created.
Result<Entries> list_signed_update_cache_entries(const fs::path& root) {
  Entries entries;
  if (!is_present(root)) return entries;
  TRY(const auto folder, open_locked_cache_directory(root));
  TRY(const auto names, list_cache_directory(folder, {"Unable to inspect signed update cache",
                                                      "Unable to inspect signed update cache entry"}));
  for (const auto& name : names)
    if (is_sha256_hex(name.native())) TRY(add_release(entries, root / name));
  return entries;
}

SignedUpdateCacheSummary summarize(const Entries& entries) {
  SignedUpdateCacheSummary summary;
  for (const auto& entry : entries) {
    summary.total_bytes += entry.size_bytes;
    if (entry.kind == Kind::installer) ++summary.installer_count;
    if (entry.kind == Kind::partial_download) {
      ++summary.partial_download_count;
      summary.partial_download_bytes += entry.size_bytes;
    }
  }
  return summary;
}

Result<bool> remove_entry(const SignedUpdateCacheEntry& entry) {
  TRY(const auto folder, open_locked_cache_directory(entry.path.parent_path()));
  return remove_disposable_cache_file(folder, entry.path.filename());
}

bool is_expired(const SignedUpdateCacheEntry& entry, Instant current) {
  return current - entry.modified >= std::chrono::days(entry.kind == Kind::installer ? 7 : 1);
}

}  // namespace

Result<FileReader> open_update_file_no_follow(const fs::path& path) {
  if (const auto status = inspect(path)) TRY(require_single_link_regular_file(status));
  auto file = FileReader::open(path, /*link_refused=*/true);
  if (!file || !file->keep_writers_out())
    return fail("Le fichier de mise à jour est indisponible ou utilisé par un autre programme.");
  TRY(require_single_link_regular_file(file->status()));
  return file;
}

Result<std::unique_lock<std::mutex>> lock_signed_update_cache() {
  std::unique_lock lock(update_cache, std::try_to_lock);
  if (!lock) return fail("Une mise à jour du Hub utilise actuellement ce cache. Réessayez à la fin de l’opération.");
  return lock;
}

Result<SignedUpdateCacheSummary> summarize_signed_update_cache() {
  TRY(const auto root, signed_update_cache_root());
  TRY(const auto entries, list_signed_update_cache_entries(root));
  auto summary = summarize(entries);
  summary.path = root;
  summary.exists = is_present(root);
  return summary;
}

Result<void> prune_signed_update_cache(const fs::path& root, Instant current, const fs::path& keep_path) {
  TRY(const auto entries, list_signed_update_cache_entries(root));
  Entries remaining;
  for (const auto& entry : entries) {
    TRY(const bool removed,
        entry.path != keep_path && is_expired(entry, current) ? remove_entry(entry) : Result<bool>(false));
    if (!removed) remaining.push_back(entry);
  }
  std::ranges::stable_sort(remaining, {}, &SignedUpdateCacheEntry::modified);
  auto left = summarize(remaining);
  for (const auto& entry : remaining) {
    if (left.total_bytes <= max_update_cache_bytes && left.installer_count <= max_cached_installers) break;
    if (entry.kind != Kind::installer || entry.path == keep_path) continue;
    TRY(const bool removed, remove_entry(entry));
    if (!removed) continue;
    --left.installer_count;
    left.total_bytes -= entry.size_bytes;
  }
  return {};
}

Result<void> clear_signed_update_cache(bool partial_only) {
  TRY(const auto lock, lock_signed_update_cache());
  TRY(const auto root, signed_update_cache_root());
  TRY(const auto entries, list_signed_update_cache_entries(root));
  for (const auto& entry : entries) {
    if (partial_only && entry.kind != Kind::partial_download) continue;
    if (!remove_entry(entry).value_or(false))
      return fail("Un fichier de mise à jour est encore utilisé. Réessayez lorsque la mise à jour est terminée.");
  }
  return {};
}

Result<void> maintain_signed_update_cache() {
  TRY(const auto activity, OperationActivity::begin());
  TRY(const auto lock, lock_signed_update_cache());
  TRY(const auto root, signed_update_cache_root());
  return prune_signed_update_cache(root, now());
}

}  // namespace hub
