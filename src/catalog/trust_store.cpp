#include "catalog/trust_store.hpp"

#include <algorithm>
#include <list>
#include <mutex>

#include "base/digest.hpp"
#include "base/settings.hpp"
#include "base/url.hpp"
#include "catalog/versions.hpp"
#include "simulators/logical_target.hpp"

namespace hub {
namespace {

constexpr std::size_t max_records = 8, max_publications = 64;
constexpr std::string_view missing = "Catalog trust proof is missing; refresh the catalog before installing.",
                           expired = "Catalog trust proof has expired; refresh the catalog before installing.",
                           not_installable = "Addon is not installable in the verified catalog.";

struct TrustStore {
  std::mutex mutex;
  std::list<CatalogTrustRecord> records;  // most recently verified first

  auto find(std::string_view trust_id) { return std::ranges::find(records, trust_id, &CatalogTrustRecord::trust_id); }
};

TrustStore& trust_store() {
  static auto& store = *new TrustStore;
  return store;
}

bool is_same_address(std::string_view a, std::string_view b) {
  const auto left = parse_url(a), right = parse_url(b);
  return left && right && left->text() == right->text();
}

/// Whether the request names exactly the package that was signed. The page names the folder of the first mapping,
/// whatever the target.
bool matches(const VerifiedPublication& publication, const CatalogInstallQuery& query) {
  const auto& contract = publication.contract;
  const auto digest = normalize_sha256_value(query.package_sha256);
  const bool known_name = contract.mappings.empty()
                              ? query.package_name == contract.root_folder
                              : std::ranges::find(contract.mappings, query.package_name,
                                                  &PackageMapping::destination) != contract.mappings.end();
  return known_name && query.package_profile == contract.profile && digest && *digest == publication.package_sha256 &&
         (!query.download_url || is_same_address(*query.download_url, publication.public_url));
}

}  // namespace

Result<void> check_hub_version(const CompactPublicationDescriptor& descriptor) {
  if (compare_hub_versions(settings::version, descriptor.minimum_hub_version) >= 0) return {};
  return fail("This package requires Talvena Hub {} or newer.", descriptor.minimum_hub_version);
}

CatalogTrustProof record_catalog_trust(const std::string& address, std::shared_ptr<const CompactIndex> index) {
  CatalogTrustProof proof{
      .trust_id = "creator-catalog-" + sha256_lower_hex(address + '\0' + index->signed_payload_sha256),
      .mode = "signed",
      .key_id = std::string(settings::catalog_key_id),
      .addon_binding_count = index->publications.size() - index->revoked_publication_ids.size(),
      .catalog_id = index->catalog_id,
      .sequence = index->sequence,
      .revoked_publication_ids = index->revoked_publication_ids};

  auto& store = trust_store();
  const std::lock_guard lock(store.mutex);
  if (const auto known = store.find(proof.trust_id); known != store.records.end())
    store.records.splice(store.records.begin(), store.records, known);
  else store.records.push_front({.trust_id = proof.trust_id, .index = std::move(index)});
  store.records.front().verified = CatalogTrustRecord::Clock::now();
  if (store.records.size() > max_records) store.records.pop_back();
  return proof;
}

Result<CatalogTrustRecord> find_catalog_trust(std::string_view trust_id) {
  auto& store = trust_store();
  const std::lock_guard lock(store.mutex);
  const auto found = store.find(trust_id);
  if (found == store.records.end()) return fail(missing);
  return *found;
}

void record_verified_publication(std::string_view trust_id, std::shared_ptr<const VerifiedPublication> publication) {
  auto& store = trust_store();
  const std::lock_guard lock(store.mutex);
  const auto record = store.find(trust_id);
  if (record == store.records.end()) return;
  auto& publications = record->publications;
  std::erase_if(publications, [&](const auto& known) {
    return known->descriptor.publication_id == publication->descriptor.publication_id;
  });
  if (publications.size() == max_publications) publications.erase(publications.begin());
  publications.push_back(std::move(publication));
}

Result<SignedInstallAuthorization> authorize_catalog_install(const CatalogTrustRecord& record,
                                                             const CatalogInstallQuery& query,
                                                             CatalogTrustRecord::Clock::time_point now) {
  if (!record.is_fresh(now)) return fail(expired);
  TRY(const auto descriptor, record.index->find_installable(query.addon_id, query.version, not_installable));
  const auto found = std::ranges::find_if(record.publications, [&](const auto& publication) {
    return publication->descriptor.publication_id == descriptor->publication_id;
  });
  if (found == record.publications.end()) return fail(not_installable);
  const VerifiedPublication& publication = **found;
  if (!matches(publication, query)) return fail("Install request does not match the native verified catalog binding.");
  const auto simulator = query.simulator_id.value_or(std::string(simulator_of_logical_target(query.logical_target)));
  if (!is_signed_for(publication.contract, query.logical_target, simulator))
    return fail("Package is not signed for the selected simulator target.");
  TRY(check_hub_version(*descriptor));

  return SignedInstallAuthorization{.catalog_sequence = record.index->sequence,
                                    .package_byte_size = publication.package_byte_size,
                                    .publication_id = descriptor->publication_id,
                                    .addon_version_id = descriptor->addon_version_id,
                                    .catalog_id = record.index->catalog_id,
                                    .canonical_manifest_sha256 = publication.canonical_manifest_sha256,
                                    .contract = publication.contract};
}

Result<void> check_signed_installation_unchanged(const SignedInstallAuthorization& prepared,
                                                 const SignedInstallAuthorization& now) {
  // Not the sequence: every new publication raises it.
  const auto compared_fields = [](const SignedInstallAuthorization& signed_for) {
    return std::tie(signed_for.publication_id, signed_for.addon_version_id, signed_for.catalog_id,
                    signed_for.canonical_manifest_sha256, signed_for.package_byte_size, signed_for.contract.as_signed);
  };
  if (compared_fields(prepared) == compared_fields(now)) return {};
  return fail("The signed installation changed during preparation; refresh the catalog and retry.");
}

Result<std::vector<SignedDependency>> resolve_prerequisite_publication(const PrerequisiteQuery& query) {
  const auto record = find_catalog_trust(query.catalog_trust_id);
  if (!record) return fail("Catalog trust proof is missing or expired.");
  return resolve_by_record(*record, query, CatalogTrustRecord::Clock::now());
}

Result<std::vector<SignedDependency>> resolve_by_record(const CatalogTrustRecord& record,
                                                        const PrerequisiteQuery& query,
                                                        CatalogTrustRecord::Clock::time_point now) {
  if (!record.is_fresh(now)) return fail(expired);
  const auto* descriptor = record.index->find(query.publication_id);
  if (descriptor && descriptor->revoked) return fail("Queued publication is not currently authorized.");
  const auto found = std::ranges::find_if(record.publications, [&](const auto& publication) {
    const auto& known = publication->descriptor;
    return known.publication_id == query.publication_id && known.addon_id == query.addon_id &&
           known.addon_version_id == query.addon_version_id;
  });
  if (found == record.publications.end()) return fail("Queued publication identity is not currently verified.");
  TRY(check_hub_version((*found)->descriptor));
  if (!is_signed_for((*found)->contract, query.logical_target, query.simulator_id))
    return fail("Prerequisite inspection target does not match the signed publication.");
  return (*found)->contract.dependencies;
}

}  // namespace hub
