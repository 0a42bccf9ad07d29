#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "support/package_examples.hpp"

namespace hub {
namespace {

struct Refusal {
  std::string from, to;  // what of the manifest's text changes
  std::string message;
};

void expect_refusals(const TestPackage& package, const std::vector<Refusal>& refusals) {
  const auto good = package.manifest();
  const auto authorization = package.authorization();
  const auto read = parse_canonical_manifest(good, package.identity, authorization);
  ASSERT_TRUE(read) << read.error().message;
  for (const auto& [from, to, message] : refusals) {
    auto text = good;
    ASSERT_NE(text.find(from), text.npos) << from;
    text.replace(text.find(from), from.size(), to);
    const auto refused = parse_canonical_manifest(text, package.identity, authorization);
    EXPECT_EQ(refused ? "accepted" : refused.error().message, message);
  }
}

TEST(CanonicalManifest, MustAgreeWithThePublication) {
  TestPackage package;
  package.add("example-scenery/manifest.json", "{}");
  package.add("example-scenery/b\xC3\xA2timent.bgl", "BGL");
  expect_refusals(package,
                  {{"{", "[", "Canonical manifest JSON is invalid: syntax error at line 1 column 17"},
                   {"manifest-1", "manifest-3", "Unsupported canonical manifest schema: canonical-package-manifest-3."},
                   {"manifest-1", "manifest-2", "Canonical manifest schema does not match its installation profile."},
                   {"10000000", "20000000", "Canonical manifest add-on identity does not match publication."},
                   {"1.2.0", "1.2.1", "Canonical manifest version does not match publication."},
                   {R"("version": "1.2.0")", R"("version": " 1.2.0")",
                    "Canonical manifest package identity.version must be a non-empty trimmed string."},
                   {"tvpkg-1", "install-recipe-1",
                    "Canonical manifest installation profile does not match the signed publication."},
                   {R"("rootFolder": "example-scenery")", R"("rootFolder": "other")",
                    "Canonical manifest root folder does not match the signed package name."},
                   {"msfs-2024-community", "msfs-2020-community",
                    "Canonical manifest installation.targets does not exactly match the signed publication."},
                   {R"("dependencies": [])", R"("dependencies": {})",
                    "Canonical manifest installation.dependencies must be an array."},
                   {R"("path": "example-scenery/manifest.json")", R"("path": "other/manifest.json")",
                    "Canonical manifest file is outside the declared root folder: other/manifest.json."},
                   {R"("path": "example-scenery/manifest.json")", R"("path": "example-scenery")",
                    "Canonical manifest file is outside the declared root folder: example-scenery."},
                   {R"("path": "example-scenery/manifest.json")", R"("path": "example-scenery/../x")",
                    "Canonical manifest contains unsafe path: example-scenery/../x."},
                   {R"("path": "example-scenery/manifest.json")", R"("path": "example-scenery/_talvena/x")",
                    "Canonical manifest must inventory payload files only, not reserved metadata."},
                   {R"("path": "example-scenery/manifest.json")", "\"path\": \"example-scenery/BA\xCC\x82TIMENT.bgl\"",
                    "Canonical manifest contains a duplicate or case/Unicode-colliding path: b\xC3\xA2timent.bgl."},
                   {R"("path": "example-scenery/manifest.json")", R"("path": "example-scenery/run.ps1")",
                    "ZIP entry type is not allowed by the tvpkg-1 content policy: run.ps1."},
                   {R"("executionAllowed": false)", R"("executionAllowed": true)",
                    "Canonical manifest permits active content, which tvpkg-1 refuses: manifest.json."},
                   {R"("byteSize": 2)", R"("byteSize": 2.0)",
                    "Canonical manifest file byteSize must be a non-negative integer: manifest.json."},
                   {R"("sha256": ")", R"("sha256": "g)", "Invalid SHA-256 value."},
                   {R"("files": )", R"("documentation": null, "files": )",
                    "Creator documentation is supported only by package profiles v2."}});
}

TEST(CanonicalManifest, RefersToARecipeByItsIdentityOnly) {
  TestPackage package{.installation = R"({"profile": "install-recipe-1", "rootFolder": "example-scenery",
    "targets": ["msfs-2024-community"], "recipeId": "10000000-0000-4000-8000-000000000020", "recipeRevision": 1,
    "recipeSha256": "d1243318e0d6594dd26c5273098e1ef48a9f12e5085278bd361ee1d52c37ff11", "requiredFiles": [],
    "operations": [{"operation": "copy-tree", "source": "common", "target": "msfs-2024-community",
                    "destination": "example-scenery"}], "dependencies": [], "conflicts": []})"};
  package.add("common/manifest.json", "{}");
  constexpr auto unsupported = "Canonical install-recipe-1 installation reference contains unsupported fields.",
                 another = "Canonical manifest recipe identity or SHA-256 does not match the signed publication.";
  expect_refusals(package, {{R"("recipeRevision": 1)", R"("recipeRevision": 2)", another},
                            {R"("recipeRevision": 1)", R"("recipeRevision": null)", another},
                            {R"("recipeRevision": 1, )", "", unsupported},
                            {R"("recipeRevision": 1)", R"("recipeRevision": 1, "note": 1)", unsupported}});
  package.identity.package_name = "other";
  EXPECT_EQ(parse_canonical_manifest(package.manifest(), package.identity, package.authorization()).error().message,
            "Canonical install-recipe-1 package root does not match the signed recipe.");
}

TEST(CanonicalManifest, DocumentsLieOutsideThePackages) {
  const std::string source = "sources/10000000-0000-4000-8000-000000000030/";
  TestPackage package{.installation = R"({"profile": "tvpkg-2", "targets": ["msfs-2024-community"], "packageMappings": [
    {"source": "sources/10000000-0000-4000-8000-000000000030/package", "sourceId": "10000000-0000-4000-8000-000000000030",
     "target": "msfs-2024-community", "destination": "example-scenery"}],
    "requiredFiles": [], "dependencies": [], "conflicts": []})"};
  package.add(source + "package/readme.pdf", "%PDF");
  package.add(source + "html_ui/panel.js", "// reviewed", "script");
  package.add(source + "manual.pdf", "%PDF");
  package.add(source + "changes.txt", "1.2.0");
  const auto document = [&](std::string_view id, std::string_view file, std::string_view path) {
    return fmt::format(R"({{"id": "{}", "sourceId": "10000000-0000-4000-8000-000000000030", "source": "{}{}",
      "path": "{}", "role": "manual", "title": "Title"}})",
                       id, source, file, path);
  };
  package.documentation =
      fmt::format(R"({{"schemaVersion": "hub-documentation-1", "files": [{}, {}]}})",
                  document("manual", "manual.pdf", "manual.pdf"), document("changes", "changes.txt", "changes.txt"));
  const auto manifest = parse_canonical_manifest(package.manifest(), package.identity, package.authorization()).value();
  EXPECT_EQ(manifest.documentation->front().path, "changes.txt");
  EXPECT_EQ(manifest.documentation->front().sha256, sha256_lower_hex("1.2.0"));

  const std::string
      misplaced = "Canonical documentation source must be unique, source-bound and outside every MSFS package mapping.",
      unsupported = "Canonical documentation destination is unsupported, duplicated or does not match its source type.";
  const auto place = R"("source": ")" + source;
  expect_refusals(
      package,
      {{R"("id": "changes")", R"("id": "MANUAL")", "Canonical documentation file id is invalid or duplicated."},
       {R"("manual", "sourceId": "10000000-0000)", R"("manual", "sourceId": "10000000-000A)",
        "Canonical documentation sourceId must be lowercase canonical UUID."},
       {place + "manual.pdf", place + "package/readme.pdf", misplaced},
       {place + "changes.txt", place + "MANUAL.pdf", misplaced},
       {place + "manual.pdf", R"("source": "manual.pdf)", misplaced},
       {place + "manual.pdf", place + "absent.pdf",
        "Canonical documentation source is absent from files[]: " + source + "absent.pdf."},
       {R"("path": "manual.pdf")", R"("path": "manual.txt")", unsupported},
       {R"("path": "manual.pdf")", R"("path": "../manual.pdf")",
        "Canonical documentation destination path is unsafe or non-canonical."},
       {R"("path": "changes.txt")", R"("path": "manual.pdf")", unsupported},
       {R"("role": "manual")", R"("role": "Manual")", "Canonical documentation role is unsupported."},
       {R"("title": "Title")", R"("title": "Title", "note": 1)",
        "Canonical documentation file contains unsupported fields."},
       {R"("contentClass": "script", "reviewDisposition": "exception-approved")", R"("contentClass": "script")",
        "Reviewed file delivery requires an explicit non-executing canonical approval."},
       {R"(, "contentClass": "script", "reviewDisposition": "exception-approved")", "",
        "Creator html_ui script lacks its canonical non-executing review declaration."}});
}

}  // namespace
}  // namespace hub
