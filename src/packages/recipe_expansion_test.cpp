#include "packages/recipe_expansion.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace hub {
namespace {

using testing::ElementsAre;

constexpr auto target = "msfs-2024-community";

/// Archive files with one byte each; the number tells which one was copied.
struct Sources {
  CanonicalManifestFiles listed;
  SourceInventory inventory;

  explicit Sources(std::vector<std::string> paths) {
    std::ranges::sort(paths);
    for (auto& path : paths) {
      const auto digest = sha256(path);
      const auto& [key, file] = *listed.emplace(std::move(path), CanonicalManifestFile{digest, 1}).first;
      inventory.push_back({key, inventory.size(), 1, 1, &file});
    }
  }
};

std::vector<std::string> described(const Result<ExtractionPlan>& plan) {
  if (!plan) return {plan.error().message};
  std::vector<std::string> files;
  for (const auto& file : *plan) files.push_back(fmt::format("{} {}", file.path, file.entry_index));
  return files;
}

TEST(RecipeExpansion, CopiesFilesAndFolders) {
  const Sources sources({"Assets/a.bin", "Assets/b/c.bin", "AssetsExtra/d.bin", "manifest.json"});
  InstallationContract recipe{.root_folder = "Package",
                              .operations = {{"copy-tree", "Assets", target, "Package", {}},
                                             {"copy-file", "manifest.json", target, "Package/manifest.json", {}},
                                             {"copy-file", "manifest.json", target, "Package/Again.json", {}},
                                             {"copy-tree", "AssetsExtra", "msfs-2020-community", "Package", {}}}};
  const auto expand = [&] { return described(expand_recipe1(recipe, target, sources.inventory)); };
  EXPECT_THAT(expand(), ElementsAre("Again.json 3", "a.bin 0", "b/c.bin 1", "manifest.json 3"));

  const auto good = recipe.operations;
  const std::pair<RecipeOperation, std::string> refused[] = {
      {{"copy-file", "Assets", target, "Package/x", {}}, "install-recipe-1 copy-file source is absent: Assets."},
      {{"copy-tree", "Asset", target, "Package/x", {}}, "install-recipe-1 copy-tree source has no files: Asset."},
      {{"copy-file", "manifest.json", target, "Other/x", {}}, "install-recipe-1 destination is unsafe: ."},
      {{"copy-file", "manifest.json", target, "Package/_talvena/x", {}},
       "install-recipe-1 destination is not canonical or uses reserved metadata: _talvena/x."},
      {{"copy-file", "manifest.json", target, "Package/A.BIN", {}},
       "Expanded install-recipe-1 contains a duplicate or case/Unicode-colliding destination: A.BIN."},
      {{"copy-file", "manifest.json", target, "Package/x.exe", {}},
       "ZIP entry type is not allowed by the tvpkg-1 content policy: x.exe."},
      {{"copy-file", "manifest.json", target, "Package/x", sha256_lower_hex("other")},
       "install-recipe-1 sourceSha256 mismatch: manifest.json."}};
  for (const auto& [operation, message] : refused) {
    recipe.operations = good;
    recipe.operations.push_back(operation);
    EXPECT_THAT(expand(), ElementsAre(message));
  }
}

TEST(RecipeExpansion, AFewOperationsCannotFillTheDisk) {
  std::vector<std::string> paths;
  for (int i = 0; i < 1001; ++i) paths.push_back(fmt::format("Assets/{}.bin", i));
  const Sources sources(paths);
  InstallationContract recipe{.root_folder = "Package"};
  for (int i = 0; i < 20000; ++i)
    recipe.operations.push_back({"copy-tree", "Assets", target, fmt::format("Package/{}", i), {}});
  EXPECT_THAT(described(expand_recipe1(recipe, target, sources.inventory)),
              ElementsAre("Expanded install-recipe-1 contains too many files (maximum 200000)."));
}

TEST(RecipeExpansion, RequiredSourcesAreThoseThatTheOperationsCopy) {
  const Sources sources({"one/a/b.txt", "two/a/b.txt", "three/a/b.txt", "c.txt"});
  const InstallationContract recipe{.operations = {{"copy-tree", "two", target, "Package", {}},
                                                   {"copy-tree", "one", target, "Package", {}},
                                                   {"copy-tree", "one/a", target, "Package/a", {}},
                                                   {"copy-file", "c.txt", target, "Package/c.txt", {}},
                                                   {"copy-file", "d.txt", target, "Package/d.txt", {}},
                                                   {"copy-tree", "three", "msfs-2020-community", "Package", {}}}};
  const auto check = [&](std::string path, std::optional<std::string> sha256 = {}) {
    auto one = recipe;
    one.source_required_files = {{std::move(path), std::move(sha256)}};
    const auto done = check_recipe1_required_sources(one, target, sources.inventory);
    return done ? "" : done.error().message;
  };
  const std::string absent = "install-recipe-1 required source is absent for msfs-2024-community: ";
  EXPECT_EQ(check("a/b.txt"), "");
  EXPECT_EQ(check("b.txt", sha256_lower_hex("one/a/b.txt")), "");
  EXPECT_EQ(check("c.txt", sha256_lower_hex("c.txt")), "");
  EXPECT_EQ(check("one/a/b.txt"), absent + "one/a/b.txt.");
  EXPECT_EQ(check("d.txt"), absent + "d.txt.");
  EXPECT_EQ(check("a/b.txt", sha256_lower_hex("one/a/b.txt")),
            "install-recipe-1 required source SHA-256 mismatch for msfs-2024-community: two/a/b.txt.");
}

TEST(RecipeExpansion, AMappingTakesItsOwnOperations) {
  const Sources sources({"one/layout.json", "one/manifest.json", "one/modules/a.wasm", "two/manifest.json"});
  const auto expand = [&](std::string profile, std::vector<RecipeOperation> operations) {
    return described(expand_mapping({.profile = std::move(profile), .operations = std::move(operations)},
                                    {{}, "one", target, "Package"}, sources.inventory));
  };
  EXPECT_THAT(expand("tvpkg-2", {}), ElementsAre("layout.json 0", "manifest.json 1", "modules/a.wasm 2"));
  EXPECT_THAT(expand("install-recipe-2", {{"copy-tree", "one", target, "Package", {}},
                                          {"copy-tree", "two", "msfs-2020-community", "Package", {}},
                                          {"copy-tree", "two", target, "Other", {}},
                                          {"copy-tree", "two", target, "Package", {}, "another source"}}),
              ElementsAre("layout.json 0", "manifest.json 1", "modules/a.wasm 2"));
  EXPECT_THAT(expand("install-recipe-2", {}),
              ElementsAre("install-recipe-2 has no operation for mapped package Package on msfs-2024-community."));
  EXPECT_THAT(expand("install-recipe-2", {{"copy-file", "one/modules/a.wasm", target, "Package/a.wasm", {}}}),
              ElementsAre("Creator simulator WASM requires an approved source and destination path."));
  EXPECT_THAT(expand("install-recipe-2", {{"copy-file", "one/manifest.json", target, "Package/manifest.json", {}}}),
              ElementsAre("Mapped MSFS package Package requires manifest.json and layout.json."));
}

TEST(RecipeExpansion, RequiredFilesMustBeThereAsSigned) {
  using Both = std::pair<std::string, std::string>;
  const auto digest = sha256_lower_hex("{}");
  const ManagedFileInventory inventory = {{"Package/manifest.json", digest, 2}};
  const auto check = [&](std::string path, std::string sha256) {
    const auto requiring = [&](std::string listed) {
      return InstallationContract{.installed_required_files = {{std::move(listed), target, sha256}}};
    };
    const auto mapped = check_profile_v2_installed_requirements("Package", requiring(path), target, inventory);
    const auto copied =
        check_recipe1_installed_requirements("Package", requiring(path.substr(path.find('/') + 1)), target, inventory);
    return Both(mapped ? "" : mapped.error().message, copied ? "" : copied.error().message);
  };
  EXPECT_EQ(check("Package/manifest.json", digest), Both("", ""));
  EXPECT_EQ(check("Other/manifest.json", digest).first, "") << "another package's";
  EXPECT_EQ(check("Package/layout.json", digest),
            Both("Profile v2 installed requirement is missing for msfs-2024-community: Package/layout.json.",
                 "install-recipe-1 installed requirement is missing for msfs-2024-community: layout.json."));
  EXPECT_EQ(check("Package/manifest.json", "0"),
            Both("Profile v2 installed requirement SHA-256 mismatch for msfs-2024-community: Package/manifest.json.",
                 "install-recipe-1 installed requirement SHA-256 mismatch for msfs-2024-community: manifest.json."));
}

}  // namespace
}  // namespace hub
