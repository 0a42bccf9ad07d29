#pragma once
// The publication envelope: one version of one add-on, signed with everything that an install needs to know.

#include "catalog/index.hpp"
#include "catalog/publication.hpp"

namespace hub {

struct VerifiedPublication {
  CompactPublicationDescriptor descriptor;
  std::string package_sha256;
  std::uint64_t package_byte_size = 0;
  std::string canonical_manifest_sha256;
  std::string public_url;
  InstallationContract contract;
};

/// Checks that the envelope is well-formed, agrees with its descriptor in the index, and is signed by the maker.
Result<VerifiedPublication> verify_publication_envelope(const Json& document,
                                                        const CompactPublicationDescriptor& descriptor);

}  // namespace hub
