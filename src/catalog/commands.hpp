#pragma once
// The commands of this layer, and what the page sends to read the signed catalogue.

#include "base/command.hpp"

namespace hub {

struct FetchCreatorCatalogRequest {
  std::string catalog_url;
  static constexpr RecordRules rules = request_rules;
};
BOOST_DESCRIBE_STRUCT(FetchCreatorCatalogRequest, (), (catalog_url))

struct FetchCreatorPublicationRequest {
  std::string catalog_trust_id;
  std::string publication_id;
  static constexpr RecordRules rules = closed_request_rules;
};
BOOST_DESCRIBE_STRUCT(FetchCreatorPublicationRequest, (), (catalog_trust_id, publication_id))

struct VerifyCatalogRequest {
  std::string catalog_json;
  std::string catalog_url;
  static constexpr RecordRules rules = request_rules;
};
BOOST_DESCRIBE_STRUCT(VerifyCatalogRequest, (), (catalog_json, catalog_url))

std::vector<Command> catalog_commands();

}  // namespace hub
