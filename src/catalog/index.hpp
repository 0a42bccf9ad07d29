#pragma once
// The compact index: which publications exist, and which are revoked. Signed as a whole.

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.hpp"

namespace hub {

struct CompactPublicationDescriptor {
  std::string publication_id, addon_id, addon_version_id, version;
  std::string envelope_sha256;
  std::uint64_t envelope_byte_size = 0;
  std::string package_profile, minimum_hub_version;
  std::vector<std::string_view> targets;  // logical targets, in static storage
  bool revoked = false;
};

struct CompactIndex {
  std::string catalog_id;
  std::uint64_t sequence = 0;
  std::vector<CompactPublicationDescriptor> publications;
  std::vector<std::string> revoked_publication_ids;
  std::string signed_payload_sha256;

  const CompactPublicationDescriptor* find(std::string_view publication_id) const;
  /// The unrevoked publication of this version. Fails with the revocation message if there is only a revoked one, else
  /// with `none`.
  Result<const CompactPublicationDescriptor*> find_installable(std::string_view addon_id, std::string_view version,
                                                               std::string_view none) const;
};

/// Checks the structure by the same rules as the page, then the signature.
Result<CompactIndex> verify_compact_index(const Json& document);

/// The logical targets that a `compatibility` object names.
Result<std::vector<std::string_view>> read_compatibility(const Json& payload);

}  // namespace hub
