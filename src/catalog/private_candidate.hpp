#pragma once
// A package under review is not signed: the download ticket of the reviewer's device says which manifest it must have.

#include "catalog/publication.hpp"

namespace hub {

/// What the ticket promises, the digest of the manifest that came, and where the reviewer wants it.
struct PrivateCandidateIdentity {
  std::string candidate_id, manifest_artifact_id, submission_id, revision_id;
  std::string addon_id, addon_version_id, version, profile;
  std::uint64_t byte_size = 0;
  std::string manifest_sha256;
  std::string simulator_id, logical_target;
};

struct PrivateCandidateContract {
  std::string root_folder;  // of several packages, that of the selected target's first
  std::string author;
  SignedInstallAuthorization authorization;  // names no publication: a private test leaves no trace in histories
};

Result<PrivateCandidateContract> verify_private_candidate_contract(const Json& manifest,
                                                                   const PrivateCandidateIdentity& identity);

}  // namespace hub
