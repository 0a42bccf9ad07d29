#include "catalog/trust_store.hpp"

#include <gtest/gtest.h>

#include "base/digest.hpp"
#include "support/catalog_examples.hpp"

namespace hub {
namespace {

using namespace std::chrono_literals;

const CatalogTrustRecord::Clock::time_point now = CatalogTrustRecord::Clock::now();

/// The example's index, verified, with its one live publication.
CatalogTrustRecord example_record() {
  auto index = verify_compact_index(parse_json(examples::catalog_index).value()).value();
  const auto& descriptor = index.publications[0];
  EXPECT_EQ(descriptor.envelope_sha256, sha256_lower_hex(examples::publication));
  EXPECT_EQ(descriptor.envelope_byte_size, examples::publication.size());
  auto publication = verify_publication_envelope(parse_json(examples::publication).value(), descriptor).value();
  return {.trust_id = "id",
          .index = std::make_shared<CompactIndex>(std::move(index)),
          .verified = now,
          .publications = {std::make_shared<VerifiedPublication>(std::move(publication))}};
}

const CatalogInstallQuery good_query{
    .addon_id = "10000000-0000-4000-8000-000000000001",
    .version = "1.2.0",
    .package_profile = "tvpkg-1",
    .package_name = "example-scenery",
    .package_sha256 = "sha256-89DAC234804050035efbcd648681b1530fa579ffdd1fe4a36a40545c6d4e7244",
    .logical_target = "msfs-2024-community",
    .download_url =
        "https://API.talvena.example.com:443/api/v2/creator/objects/packages/"
        "10000000-0000-4000-8000-000000000001/10000000-0000-4000-8000-000000000003/"
        "89dac234804050035efbcd648681b1530fa579ffdd1fe4a36a40545c6d4e7244.tvpkg",
    .simulator_id = "msfs-2024"};

TEST(TrustStore, AuthorizesExactlyThePackageThatWasSigned) {
  const auto authorization = authorize_catalog_install(example_record(), good_query, now + 10min).value();
  EXPECT_EQ(authorization.catalog_sequence, 42u);
  EXPECT_EQ(authorization.package_byte_size, 1048576u);
  EXPECT_EQ(authorization.publication_id, "10000000-0000-4000-8000-000000000003");
  EXPECT_EQ(authorization.contract.required_files, (std::vector<std::string>{"manifest.json", "layout.json"}));
  EXPECT_EQ(authorization.contract.root_folder, "example-scenery");
}

TEST(TrustStore, RefusesEverythingElse) {
  const std::string none = "Addon is not installable in the verified catalog.",
                    mismatch = "Install request does not match the native verified catalog binding.",
                    target = "Package is not signed for the selected simulator target.";
  struct Case {
    std::function<void(CatalogInstallQuery&, CatalogTrustRecord&)> change;
    std::string refusal;
  };
  const Case cases[] = {
      {[](auto&, auto& record) { record.verified -= 10min + 1s; },
       "Catalog trust proof has expired; refresh the catalog before installing."},
      {[](auto&, auto& record) {
         auto index = *record.index;
         for (auto& publication : index.publications) publication.minimum_hub_version = "99.0.0";
         record.index = std::make_shared<CompactIndex>(std::move(index));
       },
       "This package requires Talvena Hub 99.0.0 or newer."},
      {[](auto& query, auto&) { query.version = "1.1.0"; }, "This Creator publication has been revoked."},
      {[](auto& query, auto&) { query.version = "1.3.0"; }, none},
      {[](auto&, auto& record) { record.publications.clear(); }, none},
      {[](auto& query, auto&) { query.package_profile = "tvpkg-2"; }, mismatch},
      {[](auto& query, auto&) { query.package_name = "Example-scenery"; }, mismatch},
      {[](auto& query, auto&) { query.package_sha256.back() = '5'; }, mismatch},
      {[](auto& query, auto&) { query.download_url->back() = 'G'; }, mismatch},
      {[](auto& query, auto&) { query.logical_target = "msfs-2024-community2024"; }, target},
      {[](auto& query, auto&) { query.simulator_id = "msfs-2020"; }, target},
  };
  for (const auto& [change, refusal] : cases) {
    auto query = good_query;
    auto record = example_record();
    change(query, record);
    const auto authorization = authorize_catalog_install(record, query, now);
    EXPECT_EQ(authorization ? "" : authorization.error().message, refusal);
  }
}

TEST(TrustStore, TellsPrerequisitesOfAVerifiedPublication) {
  const PrerequisiteQuery query{.publication_id = "10000000-0000-4000-8000-000000000003",
                                .addon_id = good_query.addon_id,
                                .addon_version_id = "10000000-0000-4000-8000-000000000002",
                                .simulator_id = "msfs-2024",
                                .logical_target = "msfs-2024-community"};
  EXPECT_EQ(resolve_by_record(example_record(), query, now).value()[0].id, "fs-base-aircraft-common");
  const auto refusal = [&](std::string PrerequisiteQuery::* member, std::string value) {
    auto other = query;
    other.*member = std::move(value);
    return resolve_by_record(example_record(), other, now).error().message;
  };
  EXPECT_EQ(refusal(&PrerequisiteQuery::publication_id, "10000000-0000-4000-8000-000000000013"),
            "Queued publication is not currently authorized.");
  EXPECT_EQ(refusal(&PrerequisiteQuery::addon_id, "other"), "Queued publication identity is not currently verified.");
  EXPECT_EQ(refusal(&PrerequisiteQuery::simulator_id, "msfs-2020"),
            "Prerequisite inspection target does not match the signed publication.");
}

TEST(TrustStore, OnlyTheSequenceMayChangeDuringAnInstall) {
  const auto prepared = authorize_catalog_install(example_record(), good_query, now).value();
  auto later = prepared;
  later.catalog_sequence = 43;
  EXPECT_TRUE(check_signed_installation_unchanged(prepared, later));
  later.canonical_manifest_sha256.back() = 'x';
  EXPECT_FALSE(check_signed_installation_unchanged(prepared, later));
}

}  // namespace
}  // namespace hub
