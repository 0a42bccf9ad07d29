#pragma once
// The candidate's archive, in its own part of the package cache. Nothing is signed: the archive and its manifest must
// be exactly what the ticket names. The caller holds the candidate's lock.

#include "catalog/private_candidate.hpp"
#include "reviewer/phase.hpp"

namespace hub {

struct PrivateCandidatePackage {
  PrivateCandidateContract contract;       // its root folder is the primary package
  std::vector<std::string> package_names;  // on the selected target, by lower-cased name
};

Result<fs::path> reviewer_private_cache_path(const HubReviewerDownloadTicket& ticket);

/// Downloads it unless the cache holds it.
Result<PrivateCandidatePackage> fetch_private_candidate_package(const ReviewerPhase& phase);

/// Removes archives and partial downloads older than 48 hours, as far as it can, but none of a candidate under test.
/// While any test's state is unreadable, all stay.
void prune_private_cache();
/// A path outside the private cache is left alone.
Result<void> remove_private_archive(const fs::path& archive);

}  // namespace hub
