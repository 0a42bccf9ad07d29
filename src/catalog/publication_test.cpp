#include "catalog/publication.hpp"

#include <gtest/gtest.h>

#include "support/catalog_examples.hpp"

namespace hub {
namespace {

/// The example with one of its texts replaced wherever it stands.
Json changed(std::string_view example, std::string_view from, std::string_view to) {
  std::string text(example);
  std::size_t changes = 0;
  for (auto at = text.find(from); at != text.npos; at = text.find(from, at + to.size()), ++changes)
    text.replace(at, from.size(), to);
  EXPECT_GT(changes, 0u) << from;
  return parse_json(text).value();
}

std::string refusal(const Json& installation) {
  const auto contract = read_installation_contract(installation);
  return contract ? "" : contract.error().message;
}

TEST(Publication, ReadsEveryProfile) {
  const auto plain = *parse_json(examples::publication)->find("signedPayload")->find("installation");
  const auto contract = read_installation_contract(plain).value();
  EXPECT_EQ(contract.root_folder, "example-scenery");
  EXPECT_EQ(contract.required_files, (std::vector<std::string>{"manifest.json", "layout.json"}));
  EXPECT_EQ(contract.dependencies[0].id, "fs-base-aircraft-common");
  EXPECT_EQ(contract.conflicts[0].package_name, "example-scenery-old");

  const auto recipe = read_installation_contract(parse_json(examples::recipe_v1_installation).value()).value();
  EXPECT_EQ(recipe.operations[0].destination, "example-scenery/scenery");
  EXPECT_EQ(recipe.source_required_files.size(), 1u);
  EXPECT_EQ(recipe.installed_required_files[1].path, "layout.json");

  for (const std::string_view profile : {"install-recipe-2", "tvpkg-2"}) {
    const auto mapped =
        read_installation_contract(changed(examples::recipe_v2_installation, "install-recipe-2", profile));
    EXPECT_EQ(mapped.value().mappings[1].destination, "example-aircraft-2024");
  }
}

TEST(Publication, RefusesWhatNoInstallCouldFollow) {
  struct Case {
    std::string_view from, to, refusal;
  };
  const Case v1[] = {
      {"install-recipe-1", "tvpkg-3", "Signed installation is invalid: profile."},
      {R"("targets": ["msfs-2024-community"])", R"("targets": ["msfs-2024-community", "msfs-2024-community2024"])",
       "Signed installation is invalid: targets."},
      {"copy-tree", "copy-all", "Signed install-recipe-1 is invalid: operation."},
      {R"("Scenery")", R"("../Scenery")", "Signed install-recipe-1 is invalid: source."},
      {R"("Scenery")", R"("_Talvena/Scenery")", "Signed install-recipe-1 is invalid: source."},
      {"example-scenery/scenery", "other-scenery/scenery", "Signed install-recipe-1 is invalid: destination."},
      {"example-scenery/manifest.json", "example-scenery", "Signed install-recipe-1 is invalid: destination."},
      {R"("path": "layout.json")", R"("path": "talvena-install.json")", "Signed install-recipe-1 is invalid: path."},
      {"98c710cdee84", "98C710CDEE84", "Signed install-recipe-1 is invalid: sha256."},
      {R"("rootFolder": "example-scenery")", R"("rootFolder": "con")",
       "Signed install-recipe-1 is invalid: rootFolder."},
  };
  for (const auto& [from, to, expected] : v1)
    EXPECT_EQ(refusal(changed(examples::recipe_v1_installation, from, to)), expected) << to;

  const Case v2[] = {
      {R"("destination": "example-aircraft" })", R"("destination": "Community2024" })",
       "Signed package mappings are invalid: destination."},
      {R"("source": "for-2020", "target": "msfs-2020-community")",
       R"("source": "for-2020", "target": "msfs-2024-community")", "Signed installation is invalid: target."},
      {R"("source": "for-2020",)", R"("sourceId": "10000000-0000-4000-8000-000000000001", "source": "for-2020",)",
       "Signed package mappings are invalid: source."},
      {R"("target": "msfs-2024-community2024", "destination": "example-aircraft-2024" })",
       R"("target": "msfs-2020-community", "destination": "EXAMPLE-aircraft" })",
       "Signed package mappings are invalid: destination."},
      {R"("target": "msfs-2024-community2024", "destination": "example-aircraft-2024" })",
       R"("target": "msfs-2020-community", "destination": "other" })",
       "Signed package mappings are invalid: packageMappings."},
  };
  for (const auto& [from, to, expected] : v2)
    EXPECT_EQ(refusal(changed(examples::recipe_v2_installation, from, to)), expected) << to;
}

}  // namespace
}  // namespace hub
