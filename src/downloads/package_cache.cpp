#include "downloads/package_cache.hpp"

#include <algorithm>

#include "base/digest.hpp"
#include "base/path_rules.hpp"
#include "base/uuid.hpp"
#include "candidates/private_cache.hpp"
#include "downloads/cache_folders.hpp"
#include "downloads/cache_pruning.hpp"
#include "downloads/package_download.hpp"
#include "packages/extraction.hpp"
#include "platform/user_folders.hpp"

namespace hub {

struct PackageCacheMetadata {
  std::string cached_at, download_url, package_name, sha256;
  std::uint64_t size_bytes = 0;
};
BOOST_DESCRIBE_STRUCT(PackageCacheMetadata, (), (cached_at, download_url, package_name, sha256, size_bytes))

namespace {

constexpr std::string_view reviewer_scheme = "reviewer-candidate://";

struct OpenArchive {
  FileReader file;
  std::uint64_t size;
};

Result<OpenArchive> open_archive(const fs::path& path) {
  TRY(auto file, FileReader::open(path).or_say("Unable to read package archive: "));
  TRY(const auto status, file.status().or_say("Unable to inspect package archive: "));
  return OpenArchive{std::move(file), status.size};
}

ChunkReader chunks_of(FileReader file, std::uint64_t offset) {
  return [file = std::move(file), offset,
          buffer = std::string(transfer_chunk_size, '\0')]() mutable -> Result<std::string_view> {
    TRY(const auto size, file.read_at(offset, buffer.data(), buffer.size()));
    offset += size;
    return std::string_view(buffer.data(), size);
  };
}

/// A step at which all `size` bytes are there.
void report_step(InstallProgressReporter& reporter, std::string stage, std::uint64_t progress, std::string message,
                 std::optional<std::uint64_t> size, bool cache_hit = false) {
  emit_install_progress(reporter, {.stage = std::move(stage),
                                   .progress = progress,
                                   .message = std::move(message),
                                   .bytes_processed = size,
                                   .total_bytes = size,
                                   .cache_hit = cache_hit});
}

TransferTexts archive_texts(std::string label) { return {std::move(label), "Lecture archive", "Archive recue"}; }

Result<std::uint64_t> copy_local_archive(const fs::path& source, const fs::path& partial,
                                         InstallProgressReporter& reporter) {
  TRY(auto archive, open_archive(source));
  if (archive.size > transfer_limit) return fail("Transfer exceeds the {} byte limit.", transfer_limit);
  const auto held = regular_file_size(partial);
  const auto offset = held <= archive.size ? held : 0;
  emit_install_progress(reporter, {.stage = "download",
                                   .progress = 16,
                                   .message = offset ? "Reprise copie locale" : "Copie archive locale",
                                   .bytes_processed = offset,
                                   .total_bytes = archive.size,
                                   .cache_hit = false});
  return stream_transfer_to_file(chunks_of(std::move(archive.file), offset),
                                 {partial, offset, archive.size, archive_texts("package archive")}, reporter);
}

Result<std::uint64_t> acquire_package_archive(const PackageFetch& fetch, const std::string& sha256,
                                              const fs::path& partial, InstallProgressReporter& reporter) {
  if (!fetch.source.starts_with("http://") && !fetch.source.starts_with("https://"))
    return copy_local_archive(fetch.source, partial, reporter);
  if (!fetch.expected_size) return fail("The signed package is missing its download size.");
  return download_package_archive({.url = fetch.source,
                                   .identity = {sha256, *fetch.expected_size},
                                   .file = partial,
                                   .texts = archive_texts("package download"),
                                   .history = fetch.history},
                                  reporter);
}

/// Nothing is flushed: an archive that a power cut damages fails its next verification and is fetched again.
Result<void> store_package_in_cache(const PackageFetch& fetch, const HashedFile& verified, const fs::path& partial,
                                    const fs::path& archive) {
  if (inspect(archive)) TRY(remove_file(archive).or_say("Unable to replace cached package: "));
  TRY(move_no_replace_unflushed(partial, archive).or_say("Unable to finalize cached package: "));
  constexpr std::string_view unable = "Unable to write cache metadata: ";
  const PackageCacheMetadata metadata{now_rfc3339(), fetch.source, fetch.package_name, verified.sha256, verified.size};
  TRY(auto file, FileWriter::open(with_extension(archive, ".json"), Opening::replace).or_say(unable));
  return file.write(write_record(metadata, Layout::indented)).or_say(unable);
}

/// The size of the cached archive, or nothing when there is none with this digest. A damaged one is removed.
Result<std::optional<std::uint64_t>> verify_cached_archive(const fs::path& archive, const std::string& sha256,
                                                           InstallProgressReporter& reporter) {
  if (!is_file(archive)) return std::nullopt;
  const HashProgress progress{"cache", 12, 34, "Verification du cache", true};
  emit_install_progress(reporter, {.stage = progress.stage,
                                   .progress = progress.start,
                                   .message = progress.message,
                                   .total_bytes = regular_file_size(archive),
                                   .cache_hit = true});
  TRY(const auto found, hash_package_archive(archive, reporter, progress));
  if (found.sha256 == sha256) return found.size;
  ignore(remove_file(archive), "storing the new archive tries again");
  ignore(remove_file(with_extension(archive, ".json")), "it is written anew");
  report_step(reporter, "cache", 14, "Cache invalide, nouveau telechargement", {});
  return std::nullopt;
}

Result<std::uint64_t> fill_cache_entry(const PackageFetch& fetch, const std::string& sha256, const fs::path& archive,
                                       InstallProgressReporter& reporter) {
  const auto partial = with_extension(archive, ".download");
  TRY(const auto received, acquire_package_archive(fetch, sha256, partial, reporter));
  report_step(reporter, "verify", 60, "Verification SHA-256", received);
  TRY(const auto found, hash_package_archive(partial, reporter, {"verify", 58, 62, "Verification SHA-256"}));
  if (found.sha256 != sha256) {
    ignore(remove_file(partial), "if it stays, it fails this check again");
    return fail("Package checksum mismatch. Expected {}, got {}.", sha256, found.sha256);
  }
  report_step(reporter, "cache", 62, "Finalisation du cache", found.size);
  TRY(stop_if_operation_cancelled(reporter));
  TRY(store_package_in_cache(fetch, found, partial, archive));
  return found.size;
}

void refresh_retention(const fs::path& archive) {
  if (const auto folder = open_locked_cache_directory(archive.parent_path()))
    ignore(refresh_verified_cache_file(*folder, archive.filename()), "at worst it is pruned earlier");
}

Result<CachedPackageArchive> fetch_public_archive(const PackageFetch& fetch, const std::string& sha256,
                                                  InstallProgressReporter& reporter) {
  TRY(const auto package_name, validate_package_name(fetch.package_name));
  TRY(const auto cache, resolve_package_cache_folder());
  const auto archive = cache / package_name / (sha256 + ".zip");
  TRY(auto admission, acquire_transfer_slot(cache_admission_key(archive), 1, reporter));
  TRY(create_folders(archive.parent_path()).or_say("Unable to create package cache folder: "));

  TRY(const auto cached, verify_cached_archive(archive, sha256, reporter));
  if (!fetch.community.empty())
    TRY(make_room_for_download(with_extension(archive, ".download"), cached ? 0 : fetch.expected_size.value_or(0),
                               fetch.community, fetch.min_unpacked_size));
  TRY(const auto size, cached ? Result<std::uint64_t>(*cached) : fill_cache_entry(fetch, sha256, archive, reporter));
  refresh_retention(archive);
  if (cached) {
    report_step(reporter, "cache", 58, "Archive deja en cache", size, true);
  } else {
    ignore(prune_package_cache(cache), "the archive is there all the same");  // its slot protects it
    report_step(reporter, "cache", 64, "Archive mise en cache", size);
  }
  return CachedPackageArchive{sha256, archive, std::move(admission), size, cached.has_value()};
}

/// Only ever served from where the reviewer's test put it, never downloaded.
Result<CachedPackageArchive> fetch_private_archive(std::string_view reference, const std::string& sha256,
                                                   InstallProgressReporter& reporter) {
  const auto slash = reference.find('/');
  if (slash == std::string_view::npos || slash != reference.rfind('/'))
    return fail("Private reviewer cache capability is invalid.");
  const auto candidate_id = reference.substr(0, slash);
  if (!parse_uuid(candidate_id)) return fail("Private reviewer candidate identity is invalid.");
  if (!parse_uuid(reference.substr(slash + 1))) return fail("Private reviewer artifact identity is invalid.");
  TRY(const auto archive, private_archive_path(candidate_id, sha256));

  const auto found =
      hash_package_archive(archive, reporter, {"cache", 12, 58, "Verification du telechargement disponible", true});
  TRY(stop_if_operation_cancelled(reporter));
  if (!found) return fail("The private reviewer candidate is no longer available in its isolated cache.");
  if (found->sha256 != sha256) {
    ignore(remove_file(archive), "if it stays, it fails this check again");
    return fail("Private reviewer cache integrity does not match its ticket.");
  }
  return CachedPackageArchive{.sha256 = sha256, .path = archive, .size_bytes = found->size, .cache_hit = true};
}

}  // namespace

Result<CachedPackageArchive> fetch_package_through_cache(const PackageFetch& fetch, InstallProgressReporter& reporter) {
  TRY(const auto sha256, normalize_sha256_value(fetch.expected_sha256));
  if (!fetch.source.starts_with(reviewer_scheme)) return fetch_public_archive(fetch, sha256, reporter);
  return fetch_private_archive(std::string_view(fetch.source).substr(reviewer_scheme.size()), sha256, reporter);
}

Result<void> make_room_for_download(const fs::path& partial, std::uint64_t size, const fs::path& community,
                                    std::uint64_t min_unpacked_size) {
  const auto folder = partial.parent_path();
  const auto missing = size - std::min(size, regular_file_size(partial));
  const auto unpacked = min_unpacked_size + disk_space_margin;
  TRY(const auto here, inspect(folder).or_say("Unable to inspect package cache: "));
  TRY(const auto there, inspect(community).or_say("Unable to inspect Community folder: "));
  const bool is_same_disk = here.device == there.device;
  const auto needed = missing + (is_same_disk ? unpacked : 0);
  make_room_from_cache(needed, folder);
  if (is_same_disk) return require_disk_space(needed, community);
  TRY(require_disk_space(missing, folder).or_say("Unable to download the package: "));
  return require_disk_space(unpacked, community);
}

void make_room_from_cache(std::uint64_t required, const fs::path& folder) {
  const auto cache = resolve_package_cache_folder();
  const auto available = free_space(folder);
  if (!cache || !available || *available >= required) return;
  const auto here = inspect(*cache), there = inspect(folder);
  if (here && there && here->device == there->device)
    ignore(prune_package_cache(*cache, {.shortage = required - *available}), "whether there is room is checked next");
}

Result<HashedFile> hash_package_archive(const fs::path& file, InstallProgressReporter& reporter,
                                        const HashProgress& progress) {
  constexpr std::uint64_t report_step_bytes = 1 << 20;
  TRY(auto archive, open_archive(file));
  const auto size = archive.size;
  auto read = chunks_of(std::move(archive.file), 0);
  Sha256 sum;
  for (std::uint64_t hashed = 0, next_report = 0;;) {
    TRY(stop_if_operation_cancelled(reporter));
    TRY(const auto chunk, read().or_say("Unable to hash package archive: "));
    if (chunk.empty()) return HashedFile{lower_hex(sum.finish()), size};
    sum.add(chunk);
    hashed += chunk.size();
    if (hashed < next_report && hashed != size) continue;
    next_report = hashed + report_step_bytes;
    emit_install_progress(
        reporter, {.stage = progress.stage,
                   .progress = progress.start + hashed * (progress.end - progress.start) / std::max(size, hashed),
                   .message = progress.message,
                   .bytes_processed = hashed,
                   .total_bytes = size,
                   .cache_hit = progress.cache_hit});
  }
}

}  // namespace hub
