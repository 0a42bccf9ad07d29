#pragma once
// Fetches the signed catalogue and its publications. Nothing that fails a check is kept anywhere.

#include <stop_token>

#include "catalog/trust_store.hpp"
#include "simulators/target_selection.hpp"

namespace hub {

struct CreatorCatalogResponse {
  std::string catalog_json;  // byte for byte as received: the page compares its digest
  std::string catalog_url;   // as requested
  CatalogTrustProof trust;
};
BOOST_DESCRIBE_STRUCT(CreatorCatalogResponse, (), (catalog_json, catalog_url, trust))

struct CreatorPublicationResponse {
  std::string publication_json;
  std::string catalog_url;
  CatalogTrustProof trust;  // of the index as it is now
};
BOOST_DESCRIBE_STRUCT(CreatorPublicationResponse, (), (publication_json, catalog_url, trust))

inline constexpr std::string_view retired_access =
    "L’ancien accès au catalogue a été retiré. Actualisez le catalogue du Hub.";

/// Loads the index with a conditional GET (If-None-Match).
Result<CreatorCatalogResponse> load_compact_catalog_index(const std::string& address);

/// Reloads the index of an earlier trust id, then loads the publication that it lists.
Result<CreatorPublicationResponse> load_creator_publication(const std::string& trust_id,
                                                            const std::string& publication_id);

/// Verifies an index that the caller already has. No network access.
Result<CatalogTrustProof> verify_submitted_catalog_document(std::string_view text, const std::string& address);

struct RefreshedInstall {
  std::string catalog_trust_id, download_url;
  SignedInstallAuthorization authorization;
};

/// Reloads the catalogue, then runs the install gate. The result's trust id and URL replace the query's.
/// `cancelled` aborts the requests, which then fail.
Result<RefreshedInstall> refresh_signed_catalog_before_install(CatalogInstallQuery query,
                                                               std::stop_token cancelled = {});

/// The same for adopting an existing folder.
Result<SignedInstallAuthorization> refresh_signed_catalog_for_adoption(CatalogInstallQuery query,
                                                                       std::stop_token cancelled = {});

struct QueuedPublication {
  std::string publication_id, addon_id, addon_version_id;
};

/// Where an item of the install list may go, or the code of the reason why it may not.
struct QueueCatalogDecision {
  std::vector<Destination> destinations;
  std::string reason_code;
};

/// Asks the catalogue on the account's own site.
Result<QueueCatalogDecision> check_queue_item_in_compact_catalog(const std::string& account_base_url,
                                                                 const QueuedPublication& item,
                                                                 const std::vector<Destination>& destinations);

}  // namespace hub
