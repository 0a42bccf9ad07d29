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

/// Downloads it unless the cache holds it.
Result<PrivateCandidatePackage> fetch_private_candidate_package(const ReviewerPhase& phase);

}  // namespace hub
