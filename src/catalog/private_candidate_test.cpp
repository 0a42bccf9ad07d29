#include "catalog/private_candidate.hpp"

#include <functional>

#include <gtest/gtest.h>

#include "support/catalog_examples.hpp"

namespace hub {
namespace {

const PrivateCandidateIdentity ticket{.candidate_id = "candidate",
                                      .manifest_artifact_id = "artifact",
                                      .submission_id = "submission",
                                      .revision_id = "revision",
                                      .addon_id = "addon",
                                      .addon_version_id = "addon-version",
                                      .version = "1.0",
                                      .profile = "install-recipe-2",
                                      .byte_size = 1000,
                                      .manifest_sha256 = "digest",
                                      .simulator_id = "msfs-2024",
                                      .logical_target = "msfs-2024-community2024"};

Json manifest(std::string_view recipe_revision = "1") {
  return parse_json(fmt::format(R"({{
    "schemaVersion": "release-candidate-manifest-2", "candidateId": "candidate", "manifestArtifactId": "artifact",
    "submissionId": "submission", "revisionId": "revision",
    "packageIdentity": {{"addonId": "addon", "addonVersionId": "addon-version", "version": "1.0", "author": "Author"}},
    "installation": {{"profile": "install-recipe-2", "recipeId": "10000000-0000-4000-8000-000000000021",
      "recipeRevision": {}, "recipeSha256": "ddea764d0c816b644dbba05bec188ac42de1a4e0af2d6a103ae92761ea861de3"}},
    "installRecipe": {}}})",
                                recipe_revision, examples::recipe_v2_installation))
      .value();
}

TEST(PrivateCandidate, IsInstalledAsItsTicketSays) {
  const auto contract = verify_private_candidate_contract(manifest(), ticket).value();
  EXPECT_EQ(contract.root_folder, "example-aircraft-2024");
  EXPECT_EQ(contract.author, "Author");
  EXPECT_EQ(contract.authorization.catalog_id, "review-candidate:candidate");
  EXPECT_EQ(contract.authorization.package_byte_size, 1000u);
  EXPECT_EQ(contract.authorization.contract.mappings.size(), 2u);
  EXPECT_FALSE(contract.authorization.publication_id);
  EXPECT_FALSE(contract.authorization.catalog_sequence);
}

TEST(PrivateCandidate, RefusesAnotherManifest) {
  const std::string package = "Private candidate package identity does not match its ticket.";
  const std::pair<std::function<void(PrivateCandidateIdentity&)>, std::string> cases[] = {
      {[](auto& other) { other.candidate_id = "x"; }, "Private candidate manifest identity does not match its ticket."},
      {[](auto& other) { other.version = "1.1"; }, package},
      {[](auto& other) { other.profile = "tvpkg-2"; }, package},
      {[](auto& other) { other.revision_id = "x"; }, "Private candidate revision does not match its ticket."},
      {[](auto& other) { other.simulator_id = "msfs-2020"; },
       "Private candidate is not compatible with the selected logical target."},
      {[](auto& other) { other.byte_size = 0; }, "Private candidate package size is invalid."},
  };
  for (const auto& [change, refusal] : cases) {
    auto other = ticket;
    change(other);
    EXPECT_EQ(verify_private_candidate_contract(manifest(), other).error().message, refusal);
  }
  EXPECT_EQ(verify_private_candidate_contract(manifest("2"), ticket).error().message, package);
  EXPECT_EQ(verify_private_candidate_contract({}, ticket).error().message,
            "Private candidate manifest must be an object.");
}

}  // namespace
}  // namespace hub
