#pragma once
// A package under review is not signed: the download ticket of the reviewer's device says which manifest it must have.

#include "catalog/publication.hpp"

namespace hub {

/// Begins the catalogue id of every installed version under review, and marks it as private for the page.
inline constexpr std::string_view private_catalog_prefix = "review-candidate:";

/// The ticket's values, the digest of the received manifest, and the reviewer's target.
struct PrivateCandidateIdentity {
  std::string candidate_id, manifest_artifact_id, submission_id, revision_id;
  std::string addon_id, addon_version_id, version, profile;
  std::uint64_t byte_size = 0;
  std::string manifest_sha256;
  std::string simulator_id, logical_target;
};

struct PrivateCandidateContract {
  std::string root_folder;  // in a bundle, the first mapping of the selected target
  std::string author;
  SignedInstallAuthorization authorization;  // names no publication: a private test leaves no trace in histories
};

Result<PrivateCandidateContract> verify_private_candidate_contract(const Json& manifest,
                                                                   const PrivateCandidateIdentity& identity);

}  // namespace hub
