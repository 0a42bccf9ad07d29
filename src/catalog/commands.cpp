#include "catalog/commands.hpp"

#include "catalog/client.hpp"

namespace hub {
namespace {

Result<CreatorCatalogResponse> fetch_creator_catalog_index(const FetchCreatorCatalogRequest& request) {
  return load_compact_catalog_index(request.catalog_url);
}

Result<CreatorPublicationResponse> fetch_creator_publication(const FetchCreatorPublicationRequest& request) {
  return load_creator_publication(request.catalog_trust_id, request.publication_id);
}

/// Retired: still recognised, always refused.
Result<void> fetch_creator_catalog(const FetchCreatorCatalogRequest&) { return fail(retired_access); }

Result<CatalogTrustProof> verify_catalog_document(const VerifyCatalogRequest& request) {
  return verify_submitted_catalog_document(request.catalog_json, request.catalog_url);
}

}  // namespace

std::vector<Command> catalog_commands() {
  return {
      {.name = "fetch_creator_catalog_index",
       .holds_off_update = true,
       .coded_errors = true,
       .read = reads(fetch_creator_catalog_index, request_as<FetchCreatorCatalogRequest>)},
      {.name = "fetch_creator_publication",
       .holds_off_update = true,
       .coded_errors = true,
       .read = reads(fetch_creator_publication, request_as<FetchCreatorPublicationRequest>)},
      {.name = "fetch_creator_catalog",
       .coded_errors = true,
       .read = reads(fetch_creator_catalog, request_as<FetchCreatorCatalogRequest>)},
      {.name = "verify_catalog_document",
       .in_order = true,
       .coded_errors = true,
       .read = reads(verify_catalog_document, request_as<VerifyCatalogRequest>)},
  };
}

}  // namespace hub
