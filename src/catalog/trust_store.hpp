#pragma once
// What this process has verified, kept in memory, and the one question that every install asks of it: may this exact
// package go into this simulator's folder, and what exactly was signed for it?

#include <chrono>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/record.hpp"
#include "catalog/envelope.hpp"
#include "catalog/index.hpp"
#include "catalog/publication.hpp"

namespace hub {

/// What the page may know about a verified index. Install requests name its trustId.
struct CatalogTrustProof {
  std::string trust_id;
  std::string mode;
  std::string key_id;
  std::uint64_t addon_binding_count = 0;
  std::string catalog_id;
  std::uint64_t sequence = 0;
  std::vector<std::string> revoked_publication_ids;
};
BOOST_DESCRIBE_STRUCT(CatalogTrustProof, (),
                      (trust_id, mode, key_id, addon_binding_count, catalog_id, sequence, revoked_publication_ids))

struct CatalogTrustRecord {
  using Clock = std::chrono::steady_clock;

  std::string trust_id;
  std::shared_ptr<const CompactIndex> index;
  Clock::time_point verified;
  std::vector<std::shared_ptr<const VerifiedPublication>> publications;

  /// Recent enough to install from.
  bool is_fresh(Clock::time_point now) const { return now - verified <= std::chrono::minutes(10); }
};

/// An index has one trust id for each address, however often it is verified; each time makes its record fresh again.
CatalogTrustProof record_catalog_trust(const std::string& address, std::shared_ptr<const CompactIndex> index);
Result<CatalogTrustRecord> find_catalog_trust(std::string_view trust_id);
/// Whether this Hub is new enough for the publication.
Result<void> check_hub_version(const CompactPublicationDescriptor& descriptor);
void record_verified_publication(std::string_view trust_id, std::shared_ptr<const VerifiedPublication> publication);

struct CatalogInstallQuery {
  std::string catalog_trust_id, addon_id, version, package_profile, package_name, package_sha256, logical_target;
  std::optional<std::string> download_url, simulator_id;
};

/// The install gate. No network access.
Result<SignedInstallAuthorization> authorize_catalog_install(const CatalogTrustRecord& record,
                                                             const CatalogInstallQuery& query,
                                                             CatalogTrustRecord::Clock::time_point now);

/// Checked right before the files move: nothing that affects them may have changed since.
Result<void> check_signed_installation_unchanged(const SignedInstallAuthorization& prepared,
                                                 const SignedInstallAuthorization& now);

struct PrerequisiteQuery {
  std::string catalog_trust_id, publication_id, addon_id, addon_version_id, simulator_id, logical_target;
};

/// The dependencies of a verified publication.
Result<std::vector<SignedDependency>> resolve_prerequisite_publication(const PrerequisiteQuery& query);
/// The same for a given record and time.
Result<std::vector<SignedDependency>> resolve_by_record(const CatalogTrustRecord& record,
                                                        const PrerequisiteQuery& query,
                                                        CatalogTrustRecord::Clock::time_point now);

}  // namespace hub
