#include "downloads/cache_pruning.hpp"

#include <algorithm>

#include "downloads/cache_folders.hpp"
#include "downloads/transfer_slots.hpp"
#include "platform/user_folders.hpp"

namespace hub {
namespace {

/// Holds no descriptor: a large cache would exhaust them. Its folder is pinned again when its turn comes.
struct CacheEntry {
  fs::path path;
  std::uint64_t counted_bytes;
  Instant modified;
};

bool is_cache_file_name(const fs::path& name) {
  const auto extension = name.extension();
  return is_sha256_hex(ascii_lower(name.stem().native())) &&
         (extension == ".zip" || extension == ".download" || extension == ".json");
}

/// Oldest first, then by path.
Result<std::vector<CacheEntry>> list_cache_entries(const fs::path& cache) {
  TRY(const auto folders,
      list_package_folders(cache,
                           {"Impossible de lire le cache des add-ons.", "Impossible de lire un dossier du cache."},
                           "Impossible de vérifier le cache."));
  std::vector<CacheEntry> entries;
  for (const auto& path : folders) {
    TRY(const auto folder, open_locked_cache_directory(path));
    TRY(const auto names, list_cache_directory(folder, {"Impossible de lire les fichiers du cache.",
                                                        "Impossible de lire un fichier du cache."}));
    for (const auto& name : names) {
      if (!is_cache_file_name(name)) continue;
      TRY(const auto status, inspect_cache_entry(folder / name, "Impossible de vérifier un fichier du cache."));
      if (status && status->kind == EntryKind::file)
        entries.push_back({path / name, name.extension() == ".json" ? 0 : status->size, status->modified});
    }
  }
  std::ranges::stable_sort(entries, {}, &CacheEntry::modified);
  return entries;
}

bool should_remove(const fs::path& file, Instant modified, std::uint64_t total, const PruningRules& rules) {
  const auto age = rules.current - modified;
  if (file.extension() == ".zip") return rules.clear || total > rules.max_bytes || age >= std::chrono::days(7);
  if (file.extension() == ".json" &&
      (is_present(with_extension(file, ".zip")) || is_present(with_extension(file, ".download"))))
    return false;
  return rules.clear || age >= std::chrono::days(1) || file.stem() == rules.given_up;
}

/// Whether the file was removed.
Result<bool> prune_entry(const fs::path& path, std::uint64_t total, const PruningRules& rules) {
  const auto slot = try_acquire_transfer_slot(cache_admission_key(with_extension(path, ".zip")));
  if (!slot) return false;
  TRY(const auto folder, open_locked_cache_directory(path.parent_path()));
  const auto name = path.filename();
  // Inspected again, since a fetch may have used it after the listing.
  TRY(const auto status, inspect_cache_entry(folder / name, "Impossible de vérifier le cache avant nettoyage."));
  if (!status || status->kind != EntryKind::file || !should_remove(folder / name, status->modified, total, rules))
    return false;
  TRY(const bool removed, remove_disposable_cache_file(folder, name));
  if (removed && name.extension() == ".zip" && !is_present(folder / with_extension(name, ".download")))
    TRY(remove_cache_metadata(folder, name));
  return removed;
}

}  // namespace

std::string cache_admission_key(const fs::path& archive) { return "cache:" + to_lower(utf8_text(archive)); }

Result<void> prune_package_cache(const fs::path& cache, PruningRules rules) {
  const std::lock_guard cleaning(cache_cleaning_lock());
  TRY(const auto entries, list_cache_entries(cache));
  std::uint64_t total = 0, unused = 0;
  for (const auto& entry : entries) {
    total += entry.counted_bytes;
    if (rules.shortage > 0 && entry.path.extension() == ".zip" &&
        try_acquire_transfer_slot(cache_admission_key(entry.path)))
      unused += entry.counted_bytes;
  }
  if (rules.shortage <= unused) rules.max_bytes = std::min(rules.max_bytes, total - rules.shortage);
  for (const auto& entry : entries) {
    if (!should_remove(entry.path, entry.modified, total, rules)) continue;  // most stay: don't take their slots
    TRY(const bool removed, prune_entry(entry.path, total, rules));
    if (removed) total -= entry.counted_bytes;
  }
  return {};
}

Result<DownloadCacheStatus> get_download_cache_status() {
  TRY(const auto cache, resolve_package_cache_folder());
  TRY(auto files, count_cache_files(cache, "Download cache").or_say("Unable to inspect download cache: "));
  DownloadCacheStatus status{.path = utf8_text(cache),
                             .exists = is_present(cache),
                             .package_count = files[".zip"].count,
                             .total_bytes = files[".zip"].bytes + files[".download"].bytes};
  status.over_limit = status.total_bytes > status.max_bytes;
  status.message = status.exists ? fmt::format("{} cached package archive(s).", status.package_count)
                                 : "Download cache has not been created yet.";
  return status;
}

}  // namespace hub
