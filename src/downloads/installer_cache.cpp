#include "downloads/installer_cache.hpp"

#include "downloads/cache_folders.hpp"
#include "platform/user_folders.hpp"

namespace hub {
namespace {

constexpr std::string_view entry_unreadable = "Impossible de lire une ancienne mise à jour.";

Result<void> clean_folder(const fs::path& path, bool partial_only) {
  TRY(const auto folder, open_locked_cache_directory(path));
  TRY(const auto names,
      list_cache_directory(folder, {"Impossible de lire les anciens fichiers de mise à jour.", entry_unreadable}));
  for (const auto& name : names) {
    if (name.extension() != ".download" && (partial_only || name.extension() != ".exe")) continue;
    if (const auto status = inspect(folder / name); status && status->kind != EntryKind::file) continue;
    TRY(const bool removed, remove_disposable_cache_file(folder, name));
    if (removed) TRY(remove_cache_metadata(folder, name));
  }
  return {};
}

}  // namespace

Result<InstallerCacheStatus> get_hub_installer_cache_status() {
  TRY(const auto cache, resolve_installer_cache_folder());
  TRY(const auto updates, summarize_signed_update_cache());
  TRY(auto files, count_cache_files(cache, "Installer cache").or_say("Unable to inspect installer cache: "));
  const auto installers = files[".exe"], partials = files[".download"];
  InstallerCacheStatus status{.path = utf8_text(updates.exists ? updates.path : cache),
                              .exists = updates.exists || is_present(cache),
                              .installer_count = updates.installer_count + installers.count,
                              .total_bytes = updates.total_bytes + installers.bytes + partials.bytes,
                              .partial_count = updates.partial_download_count + partials.count,
                              .partial_bytes = updates.partial_download_bytes + partials.bytes};
  status.over_limit = status.installer_count > status.max_installers || status.total_bytes > status.max_bytes;
  status.message = status.exists ? fmt::format("{} cached Hub installer(s).", status.installer_count)
                                 : "Installer cache has not been created yet.";
  return status;
}

Result<void> inspect_and_prune_installer_cache(const fs::path& cache, bool partial_only) {
  const std::lock_guard cleaning(cache_cleaning_lock());
  TRY(const auto folders,
      list_package_folders(cache, {"Impossible de lire les anciennes mises à jour.", entry_unreadable},
                           "Impossible de vérifier une ancienne mise à jour."));
  for (const auto& folder : folders) {
    TRY(clean_folder(folder, partial_only));
    ignore(remove_empty_folder(folder), "it stays while it holds anything");
  }
  if (is_present(cache)) ignore(remove_empty_folder(cache), "it stays while it holds anything");
  return {};
}

}  // namespace hub
