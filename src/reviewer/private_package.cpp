#include "reviewer/private_package.hpp"

#include <algorithm>

#include "base/digest.hpp"
#include "bundles/bundle_operation.hpp"
#include "candidates/private_cache.hpp"
#include "downloads/cache_folders.hpp"
#include "downloads/package_cache.hpp"
#include "downloads/package_download.hpp"
#include "packages/canonical_manifest.hpp"

namespace hub {
namespace {

bool is_promised(const HashedFile& found, const HubReviewerDownloadTicket& ticket) {
  return found.sha256 == ticket.sha256 && found.size == ticket.byte_size;
}

Result<const ZipEntry*> find_manifest_entry(const ZipArchive& archive) {
  const ZipEntry* found = nullptr;
  for (const auto& entry : archive.entries()) {
    if (entry.name != canonical_manifest_name) continue;
    if (found || entry.link || entry.unreadable_reason)
      return fail("Private candidate canonical manifest entry is invalid.");
    found = &entry;
  }
  if (!found) return fail("Private candidate canonical manifest is missing.");
  return found;
}

Result<std::string> read_manifest_text(const ZipArchive& archive, std::uint64_t size) {
  constexpr std::string_view unable = "Unable to read private candidate manifest: ";
  TRY(const auto* const entry, find_manifest_entry(archive));
  if (entry->size != size) return fail("Private candidate manifest size does not match its ticket.");
  ZipReader reader(archive);
  TRY(reader.open(*entry).or_say(unable));
  std::string text;
  while (text.size() <= size) {
    TRY(const auto piece, reader.next().or_say(unable));
    if (piece.empty()) break;
    text += piece;
  }
  if (text.size() != size) return fail("Private candidate manifest was truncated.");
  return text;
}

Result<Json> open_private_candidate_package(const fs::path& file, const HubReviewerDownloadTicket& ticket) {
  TRY(auto opened, FileReader::open(file).or_say("Unable to open private candidate package: "));
  TRY(const auto archive, ZipArchive::open(std::move(opened)).or_say("Unable to read private candidate package: "));
  TRY(const auto text, read_manifest_text(archive, ticket.manifest_byte_size));
  if (sha256_lower_hex(text) != ticket.manifest_sha256)
    return fail("Private candidate manifest SHA-256 does not match its ticket.");
  if (!is_valid_utf8(text)) return fail("Private candidate manifest is not UTF-8 JSON.");
  return parse_bounded_json(text, max_candidate_manifest_size, "Private candidate manifest");
}

/// The archive's digest has been checked.
Result<PrivateCandidatePackage> open_verified_candidate(const fs::path& file, const ReviewerPhase& phase) {
  const auto& ticket = phase.ticket;
  TRY(const auto manifest, open_private_candidate_package(file, ticket));
  TRY(auto contract, verify_private_candidate_contract(manifest, {.candidate_id = ticket.candidate_id,
                                                                  .manifest_artifact_id = ticket.manifest_artifact_id,
                                                                  .submission_id = ticket.submission_id,
                                                                  .revision_id = ticket.revision_id,
                                                                  .addon_id = ticket.addon.id,
                                                                  .addon_version_id = ticket.addon.version_id,
                                                                  .version = ticket.addon.version,
                                                                  .profile = ticket.profile,
                                                                  .byte_size = ticket.byte_size,
                                                                  .manifest_sha256 = ticket.manifest_sha256,
                                                                  .simulator_id = phase.target.simulator_id,
                                                                  .logical_target = phase.target.logical_target}));
  auto names = package_names_for(contract.authorization.contract, phase.target.logical_target);
  return PrivateCandidatePackage{std::move(contract), sorted_package_names(std::move(names))};
}

/// A damaged archive is removed.
Result<bool> is_cached(const fs::path& archive, const ReviewerPhase& phase) {
  if (!is_file(archive)) return false;
  TRY(const auto found, hash_package_archive(archive, phase.reporter,
                                             {"cache", 12, 58, "Verification du telechargement disponible", true}));
  if (!is_promised(found, phase.ticket)) {
    TRY(remove_file(archive).or_say("Unable to clear invalid private reviewer cache: "));
    return false;
  }
  emit_install_progress(phase.reporter, {.stage = "cache",
                                         .progress = 58,
                                         .message = "Telechargement deja disponible",
                                         .bytes_processed = found.size,
                                         .total_bytes = found.size,
                                         .cache_hit = true});
  return true;
}

Result<void> download_and_verify(const fs::path& partial, const ReviewerPhase& phase) {
  const auto& ticket = phase.ticket;
  TRY(create_folders(partial.parent_path()).or_say("Unable to create private reviewer cache: "));
  TRY(make_room_for_download(partial, ticket.byte_size, phase.target.folder));
  TRY(download_package_archive(
      {.url = ticket.download_url,
       .identity = {ticket.sha256, ticket.byte_size},
       .file = partial,
       .texts = {"private reviewer candidate", "Lecture du candidat prive", "Candidat prive recu"},
       .private_ticket = &ticket},
      phase.reporter));
  TRY(const auto found,
      hash_package_archive(partial, phase.reporter, {"verify", 58, 62, "Verification du telechargement"}));
  if (is_promised(found, ticket)) return {};
  ignore(remove_file(partial), "if it stays, it fails this check again");
  return fail("Private candidate bytes do not match the device-auth ticket.");
}

}  // namespace

Result<PrivateCandidatePackage> fetch_private_candidate_package(const ReviewerPhase& phase) {
  TRY(const auto archive, private_archive_path(phase.ticket.candidate_id, phase.ticket.sha256));
  TRY(const bool cached, is_cached(archive, phase));
  if (cached) return open_verified_candidate(archive, phase);
  const auto partial = with_extension(archive, ".download");
  TRY(download_and_verify(partial, phase));
  TRY(auto candidate, open_verified_candidate(partial, phase));
  // Neither flushed nor hashed again: every install hashes it before it reads it.
  TRY(move_no_replace_unflushed(partial, archive).or_say("Unable to seal private reviewer cache: "));
  return candidate;
}

}  // namespace hub
