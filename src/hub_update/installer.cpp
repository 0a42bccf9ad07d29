#include "hub_update/installer.hpp"

#include <algorithm>

#include "base/uuid.hpp"
#include "hub_update/update_cache.hpp"
#include "operations/chunk_copy.hpp"
#include "platform/external_open.hpp"
#include "platform/user_folders.hpp"

namespace hub {
namespace {

PreparedHubUpdate describe_prepared_hub_update(const LockedCacheDirectory& folder, const Installer& installer,
                                               bool cache_hit) {
  return {installer.file_name, utf8_text(folder.path() / installer.file_name), installer.sha256, installer.size_bytes,
          cache_hit};
}

enum class Cached { absent, invalid, verified };

/// Fails for a link, a folder or a file that is being written: that is not the Hub's to replace.
Result<Cached> inspect_cached_installer(const LockedCacheDirectory& folder, const Release& release) {
  const auto path = folder / release.installer.file_name;
  if (!is_present(path)) return Cached::absent;
  TRY(const auto file, open_update_file_no_follow(path));
  return verify_open_installer(file, release) ? Cached::verified : Cached::invalid;
}

void report(InstallProgressReporter& reporter, const Installer& installer, std::uint64_t received,
            InstallProgressEvent event) {
  event.bytes_processed = received;
  event.total_bytes = installer.size_bytes;
  event.cache_hit = false;
  emit_install_progress(reporter, std::move(event));
}

Result<HttpResponse> request_installer(const Installer& installer, InstallProgressReporter& reporter) {
  TRY(auto url, check_pinned_release_origin(installer.download_url));
  auto response = send_request({.url = std::move(url),
                                .headers = {{"Accept", "application/octet-stream"}},
                                .limits = update_http_limits,
                                .cancelled = reporter.stop_token()});
  TRY(stop_if_operation_cancelled(reporter));
  if (!response) return fail("Le téléchargement de la mise à jour est indisponible.");
  if (response->status() / 100 != 2) return fail("Hub installer returned HTTP {}.", response->status());
  if (response->content_length().value_or(installer.size_bytes) != installer.size_bytes)
    return fail("Hub installer HTTP size differs from its signed publication.");
  return response;
}

Result<void> download_to(const fs::path& partial, const Installer& installer, InstallProgressReporter& reporter) {
  TRY(auto file, FileWriter::open(partial, Opening::create_new).or_say("Unable to prepare Hub update cache: "));
  TRY(auto response, request_installer(installer, reporter));
  Sha256 digest;
  ChunkCopy copy{
      .read = [&] { return response.read(); },
      .max_size = installer.size_bytes,
      .too_large = "Hub installer exceeds its signed size.",
      .read_failure = [](const Failure&) { return "Le téléchargement de la mise à jour a été interrompu."; },
      .write_failure =
          [](const Failure& failure) {
            return is_disk_full(failure) ? "Espace insuffisant pour préparer la mise à jour."
                                         : "Unable to save the Hub update: " + failure.message;
          },
      .after_chunk =
          [&](std::string_view chunk, std::uint64_t received) {
            digest.add(chunk);
            report(reporter, installer, received,
                   {.stage = "download",
                    .progress = std::max<std::uint64_t>(1, received * 90 / installer.size_bytes),
                    .message = "Téléchargement de la mise à jour du Hub"});
          },
  };
  TRY(const auto size, copy_chunks_to_file(std::move(copy), file, reporter));
  if (size != installer.size_bytes || lower_hex(digest.finish()) != installer.sha256)
    return fail("Le fichier reçu ne correspond pas à la publication signée Talvena.");
  constexpr std::string_view unsaved = "Unable to save the Hub update: ";
  TRY(file.flush().or_say(unsaved));
  TRY(file.close().or_say(unsaved));
  return stop_if_operation_cancelled(reporter);
}

Result<void> download_verified_hub_installer(const LockedCacheDirectory& folder, const Release& release,
                                             InstallProgressReporter& reporter) {
  const auto& installer = release.installer;
  const auto partial = folder / (format_uuid(random_uuid()) + ".download");
  auto saved = download_to(partial, installer, reporter);
  if (saved)
    saved =
        replace_file_write_through(partial, folder / installer.file_name).or_say("Unable to finalize the Hub update: ");
  ignore(remove_file_if_present(partial), "the cache's pruning removes it after a day");
  TRY(std::move(saved));
  TRY(open_verified_cached_installer(folder, release));
  report(reporter, installer, installer.size_bytes,
         {.stage = "done", .progress = 100, .message = "Mise à jour prête à être installée"});
  return {};
}

Result<PreparedHubUpdate> prepare_verified_installer_in_cache(InstallProgressReporter& reporter) {
  TRY(const auto lock, lock_signed_update_cache());
  TRY(const auto release, unless_cancelled(reporter, fetch_newer_hub_release(reporter.stop_token())));
  TRY(const auto folder, open_release_folder(release));
  const auto& name = release.installer.file_name;
  TRY(const auto cached, inspect_cached_installer(folder, release));
  if (cached == Cached::invalid && !remove_file(folder / name))
    return fail("Le fichier de mise à jour invalide ne peut pas être remplacé.");
  TRY(cached == Cached::verified ? refresh_verified_cache_file(folder, name)
                                 : download_verified_hub_installer(folder, release, reporter));
  ignore(prune_signed_update_cache(folder.path().parent_path(), now(), folder.path() / name),
         "an odd entry elsewhere in the cache must not block the update");
  return describe_prepared_hub_update(folder, release.installer, cached == Cached::verified);
}

}  // namespace

Result<PreparedHubUpdate> prepare_verified_hub_update(const PrepareRequest& request, const Application& application) {
  if (!is_ascii_identifier(request.operation_id, "_-", 128)) return fail("Invalid update operation identity.");
  InstallProgressReporter reporter(&application, request.operation_id, "hub-release", "Talvena Hub");
  auto prepared = prepare_verified_installer_in_cache(reporter);
  forget_cancelled_operation(request.operation_id);
  return prepared;
}

Result<std::optional<PreparedHubUpdate>> inspect_verified_hub_update() {
  TRY(const auto release, fetch_newer_hub_release());
  TRY(const auto folder, open_release_folder(release));
  TRY(const auto cached, inspect_cached_installer(folder, release));
  if (cached != Cached::verified) return std::nullopt;
  return describe_prepared_hub_update(folder, release.installer, /*cache_hit=*/true);
}

Result<void> reveal_verified_hub_update() {
  TRY(const auto release, fetch_newer_hub_release());
  TRY(const auto folder, open_release_folder(release));
  TRY(open_verified_cached_installer(folder, release));
  return open_in_explorer(folder.path());
}

Result<LockedCacheDirectory> open_release_folder(const Release& release) {
  TRY(const auto root, signed_update_cache_root());
  return open_locked_cache_directory(root / release.installer.sha256);
}

Result<FileReader> open_verified_cached_installer(const LockedCacheDirectory& folder, const Release& release) {
  TRY(auto file, open_update_file_no_follow(folder / release.installer.file_name));
  TRY(verify_open_installer(file, release));
  return file;
}

Result<void> verify_open_installer(const FileReader& file, const Release& release) {
  TRY(const auto found, sha256_of_open_file(file));
  if (found != HashedFile{release.installer.sha256, release.installer.size_bytes})
    return fail("L’intégrité de la mise à jour n’a pas pu être confirmée. Téléchargez-la à nouveau.");
  return {};
}

Result<HashedFile> sha256_of_open_file(const FileReader& file) {
  return hash_file_with_size(file.path()).or_say("Unable to verify update file: ");
}

}  // namespace hub
