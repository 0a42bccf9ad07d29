#pragma once
// Packages for tests: an archive as a maker would publish it, with what was signed. A test spoils one thing of it.

#include <functional>

#include <libdeflate.h>

#include "base/record.hpp"
#include "packages/canonical_manifest.hpp"

namespace hub {

/// An entry, and what its archive says about it.
struct TestEntry {
  std::string name, content;
  bool deflated = true;
  std::uint16_t method = deflated ? 8 : 0, flags = 0x800;
  std::uint32_t attributes = 0;
  std::string packed = deflated ? deflate(content) : content;
  std::uint64_t size = content.size();
  std::uint32_t checksum = libdeflate_crc32(0, content.data(), content.size());

  static std::string deflate(std::string_view bytes) {
    const std::unique_ptr<libdeflate_compressor, decltype(&libdeflate_free_compressor)> packer(
        libdeflate_alloc_compressor(6), &libdeflate_free_compressor);
    std::string packed(libdeflate_deflate_compress_bound(packer.get(), bytes.size()), '\0');
    packed.resize(libdeflate_deflate_compress(packer.get(), bytes.data(), bytes.size(), packed.data(), packed.size()));
    return packed;
  }
};

inline std::string little(std::uint64_t number, int bytes) {
  std::string text;
  for (; bytes--; number >>= 8) text += static_cast<char>(number & 0xFF);
  return text;
}

inline std::string make_zip(const std::vector<TestEntry>& entries) {
  std::string archive, directory;
  for (const auto& entry : entries) {
    const bool large = entry.size > 0xFFFFFFFE;
    const auto extra =
        large ? little(1, 2) + little(16, 2) + little(entry.size, 8) + little(entry.packed.size(), 8) : "";
    const auto common = little(45, 2) + little(entry.flags, 2) + little(entry.method, 2) + little(0x21'0000, 4) +
                        little(entry.checksum, 4) + little(large ? 0xFFFFFFFF : entry.packed.size(), 4) +
                        little(large ? 0xFFFFFFFF : entry.size, 4) + little(entry.name.size(), 2) +
                        little(extra.size(), 2);
    directory += "PK\1\2" + little(3 << 8 | 45, 2) + common + little(0, 6) + little(entry.attributes, 4) +
                 little(archive.size(), 4) + entry.name + extra;
    archive += "PK\3\4" + common + entry.name + extra + entry.packed;
  }
  const auto count = entries.size();
  const auto sizes = little(directory.size(), 4) + little(archive.size(), 4);
  if (count < 0xFFFF)
    return archive + directory + "PK\5\6" + little(0, 4) + little(count, 2) + little(count, 2) + sizes + little(0, 2);
  const auto large_end = "PK\6\6" + little(44, 8) + little(45, 2) + little(45, 2) + little(0, 8) + little(count, 8) +
                         little(count, 8) + little(directory.size(), 8) + little(archive.size(), 8);
  const auto locator = "PK\6\7" + little(0, 4) + little(archive.size() + directory.size(), 8) + little(1, 4);
  return archive + directory + large_end + locator + "PK\5\6" + little(0, 4) + little(0xFFFFFFFF, 4) + sizes +
         little(0, 2);
}

/// A file as the signed manifest lists it, which need not be as the archive holds it.
struct ListedFile {
  std::string path, sha256;
  std::uint64_t size = 0;
  std::string review = {};  // "script" or "webassembly"
};

struct TestPackage {
  std::string installation =
      R"({"profile": "tvpkg-1", "rootFolder": "example-scenery", "targets": ["msfs-2024-community"],
    "requiredFiles": ["manifest.json", "layout.json"], "dependencies": [], "conflicts": []})";
  std::vector<TestEntry> entries;
  std::vector<ListedFile> listed;
  std::string documentation;
  PackageIdentity identity{"example-scenery", "10000000-0000-4000-8000-000000000001", "1.2.0"};

  /// An entry that the manifest lists truly.
  void add(std::string path, std::string content, std::string review = {}) {
    listed.push_back({path, sha256_lower_hex(content), content.size(), std::move(review)});
    entries.push_back({std::move(path), std::move(content)});
  }

  std::string manifest() const {
    const auto signed_installation = parse_json(installation).value();
    const auto profile = *signed_installation.find("profile")->if_text();
    std::string files, own = installation;
    for (const auto& file : listed) {
      files += fmt::format(R"({}{{"path": {}, "sha256": "{}", "byteSize": {}, "executionAllowed": false)",
                           files.empty() ? "" : ",", write_record(file.path), file.sha256, file.size);
      if (!file.review.empty())
        files += fmt::format(R"(, "contentClass": "{}", "reviewDisposition": "exception-approved")", file.review);
      files += '}';
    }
    if (const auto* id = signed_installation.find("recipeId")) {
      own = fmt::format(R"({{"profile": "{}", "recipeId": {}, "recipeRevision": 1, "recipeSha256": {}}})", profile,
                        write_record(*id), write_record(*signed_installation.find("recipeSha256")));
    }
    return fmt::format(R"({{"schemaVersion": "canonical-package-manifest-{}", "packageIdentity": {{"addonId": "{}",
      "version": "{}"}}, "installation": {}, "files": [{}]{}}})",
                       profile.back(), identity.addon_id, identity.version, own, files,
                       documentation.empty() ? "" : R"(, "documentation": )" + documentation);
  }

  std::string archive() const {
    auto all = entries;
    all.insert(all.begin(), TestEntry{std::string(canonical_manifest_name), manifest()});
    return make_zip(all);
  }

  SignedInstallAuthorization authorization() const {
    return {.canonical_manifest_sha256 = sha256_lower_hex(manifest()),
            .contract = read_installation_contract(parse_json(installation).value()).value()};
  }
};

}  // namespace hub
