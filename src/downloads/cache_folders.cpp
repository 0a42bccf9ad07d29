#include "downloads/cache_folders.hpp"

#include "base/path_rules.hpp"
#include "operations/managed_folder.hpp"

namespace hub {
namespace {

Result<void> count_files(const fs::path& folder, FilesByExtension& files) {
  TRY(const auto entries, list_folder(folder));
  for (const auto& entry : entries) {
    const auto path = folder / entry.name;
    const auto status = inspect(path);
    if (!status && is_not_found(status.error())) continue;
    TRY(status);
    if (status->kind == EntryKind::folder) TRY(count_files(path, files));
    if (status->kind != EntryKind::file) continue;
    auto& tally = files[path.extension()];
    ++tally.count;
    tally.bytes += status->size;
  }
  return {};
}

}  // namespace

std::mutex& cache_cleaning_lock() {
  static constinit std::mutex lock;
  return lock;
}

Result<std::vector<fs::path>> list_package_folders(const fs::path& cache, const ListingTexts& texts,
                                                   std::string_view uninspectable) {
  std::vector<fs::path> folders;
  TRY(const auto exists, inspect_cache_entry(cache, "Le cache de téléchargements ne peut pas être inspecté."));
  if (!exists) return folders;
  TRY(const auto root, open_locked_cache_directory(cache));
  TRY(const auto names, list_cache_directory(root, texts));
  for (const auto& name : names) {
    if (name.native().starts_with('.') || !is_valid_utf8(name.native()) || !validate_package_name(name.native()))
      continue;
    TRY(const auto status, inspect_cache_entry(root / name, uninspectable));
    if (status && status->kind == EntryKind::folder) folders.push_back(cache / name);
  }
  return folders;
}

Result<FilesByExtension> count_cache_files(const fs::path& cache, std::string_view label) {
  FilesByExtension files;
  if (!is_present(cache)) return files;
  TRY(require_real_directory(cache, label));
  TRY(count_files(cache, files));
  return files;
}

Result<void> remove_cache_metadata(const LockedCacheDirectory& folder, const fs::path& name) {
  const auto metadata = with_extension(name, ".json");
  if (const auto status = inspect(folder / metadata); status && status->kind == EntryKind::file)
    TRY(remove_disposable_cache_file(folder, metadata));
  return {};
}

}  // namespace hub
