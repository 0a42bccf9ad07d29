#include "catalog/commands.hpp"

#include "catalog/requests.hpp"

namespace hub {

std::vector<Command> catalog_commands() {
  return {
      {.name = "fetch_creator_catalog_index",
       .holds_off_update = true,
       .coded_errors = true,
       .read = reads(not_built_yet, request_as<FetchCreatorCatalogRequest>)},
      {.name = "fetch_creator_publication",
       .holds_off_update = true,
       .coded_errors = true,
       .read = reads(not_built_yet, request_as<FetchCreatorPublicationRequest>)},
      {.name = "fetch_creator_catalog",
       .coded_errors = true,
       .read = reads(not_built_yet, request_as<FetchCreatorCatalogRequest>)},
      {.name = "verify_catalog_document",
       .in_order = true,
       .coded_errors = true,
       .read = reads(not_built_yet, request_as<VerifyCatalogRequest>)},
  };
}

}  // namespace hub
