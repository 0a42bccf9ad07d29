#include "packages/extraction.hpp"

#include <zlib.h>

#include <thread>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "packages/simulator_layout.hpp"
#include "support/catalog_examples.hpp"
#include "support/package_examples.hpp"
#include "support/sandbox.hpp"

namespace hub {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr auto target = "msfs-2024-community";

std::vector<std::string> files_below(const fs::path& folder) {
  std::vector<std::string> files;
  for (const auto& entry : fs::recursive_directory_iterator(folder))
    if (!entry.is_directory()) files.push_back(entry.path().lexically_relative(folder));
  std::ranges::sort(files);
  return files;
}

std::string content_of(const fs::path& file) { return read_file(file, 1 << 30).value(); }

/// Unpacks a package into a folder of its own, with a neighbour that nobody may touch.
struct Unpacking {
  TemporaryFolder folder;
  fs::path staging = folder / "staging";
  std::vector<std::string> events = {};
  Application application{.emit = [this](std::string_view, std::string payload) { events.push_back(payload); }};
  InstallProgressReporter reporter{&application, "test-operation", "addon", "package"};

  Unpacking() { fs::create_directory(staging); }

  Result<ExtractedPackage> run(const TestPackage& package, const std::string& archive) {
    const auto signed_here = package.authorization();
    const auto file = folder / "package.zip";
    put_file(file, archive);
    TRY(auto opened, open_package(file, package.identity, signed_here));
    return extract_validated_package(opened, staging, package.identity.package_name, signed_here, target, reporter);
  }
};

/// Irregular enough not to look like a ZIP bomb.
const std::string picture = [] {
  std::string bytes;
  for (int i = 0; bytes.size() < 300000; ++i) bytes += fmt::format("{:06}", i);
  return bytes;
}();

TestPackage scenery() {
  TestPackage package;
  package.add("example-scenery/manifest.json", "{}");
  package.add("example-scenery/layout.json", "[]");
  package.add("example-scenery/scenery/runway.dds", picture);
  package.add("example-scenery/scenery/empty.txt", "");
  return package;
}

constexpr auto mapped_installation = R"({"profile": "tvpkg-2", "targets": ["msfs-2024-community"], "packageMappings": [
  {"source": "for-2024", "target": "msfs-2024-community", "destination": "example-scenery"},
  {"source": "extra", "target": "msfs-2024-community", "destination": "example-extra"}],
  "requiredFiles": [{"phase": "installed", "target": "msfs-2024-community", "path": "example-scenery/manifest.json"},
                    {"phase": "installed", "target": "msfs-2024-community", "path": "example-extra/manifest.json"}],
  "dependencies": [], "conflicts": []})";

TEST(Extraction, WritesExactlyWhatWasSigned) {
  Unpacking unpacking;
  auto package = scenery();
  package.entries.back().packed.clear();  // some archivers omit the final deflate block of an empty file
  package.entries.insert(package.entries.begin(), TestEntry{"example-scenery/", ""});
  const auto extracted = unpacking.run(package, package.archive()).value();
  EXPECT_THAT(files_below(unpacking.staging),
              ElementsAre("layout.json", "manifest.json", "scenery/empty.txt", "scenery/runway.dds"));
  EXPECT_EQ(content_of(unpacking.staging / "scenery/runway.dds"), picture);
  ASSERT_EQ(extracted.inventory.size(), 4u);
  EXPECT_TRUE(std::ranges::is_sorted(extracted.inventory, {}, &ManagedFileInventoryEntry::path));
  EXPECT_EQ(extracted.inventory[3],
            (ManagedFileInventoryEntry{"example-scenery/scenery/runway.dds", package.listed[2].sha256, 300000}));
}

TEST(Extraction, OneScanServesEveryPackageOfAnArchive) {
  Unpacking unpacking;
  TestPackage package{.installation = mapped_installation};
  for (const std::string folder : {"for-2024", "extra"}) {
    package.add(folder + "/manifest.json", folder);
    package.add(folder + "/layout.json", "{}");
  }
  package.add("for-2024/html_ui/panel.js", "// reviewed", "script");
  package.add("for-2024/panel/gauge.wasm", std::string("\0asm\1\0\0\0", 8), "webassembly");
  ASSERT_TRUE(unpacking.run(package, package.archive()));
  EXPECT_THAT(files_below(unpacking.staging),
              ElementsAre("html_ui/panel.js", "layout.json", "manifest.json", "panel/gauge.wasm"));

  const auto signed_here = package.authorization();
  auto opened = open_package(unpacking.folder / "package.zip", package.identity, signed_here).value();
  ASSERT_TRUE(validate_signed_package_archive(opened, "example-scenery", signed_here, target));
  const auto* sources = opened.sources->data();
  const auto plan = validate_signed_package_archive(opened, "example-extra", signed_here, target).value();
  EXPECT_EQ(opened.sources->data(), sources);
  EXPECT_EQ(plan.size(), 2);
}

std::string packed_zeros(std::uint64_t size) {
  const std::string block(1 << 20, '\0');
  std::string once(64 << 10, '\0'), packed;
  z_stream stream{};
  deflateInit2(&stream, 9, Z_DEFLATED, -MAX_WBITS, 8, Z_DEFAULT_STRATEGY);
  stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(block.data()));
  stream.avail_in = static_cast<uInt>(block.size());
  stream.next_out = reinterpret_cast<Bytef*>(once.data());
  stream.avail_out = static_cast<uInt>(once.size());
  deflate(&stream, Z_FULL_FLUSH);  // what follows does not look back, so the piece can be repeated
  once.resize(once.size() - stream.avail_out);
  deflateEnd(&stream);
  for (std::uint64_t i = 0; i < size / block.size(); ++i) packed += once;
  return packed + std::string("\x03\0", 2);
}

enum class Found { at_once, while_writing };

struct Hostile {
  const char* name;
  std::function<void(TestPackage&)> spoil;
  std::string refusal;
  Found found = Found::at_once;
};

std::function<void(TestPackage&)> entry_named(std::string name) {
  return [=](TestPackage& package) { package.add(name, "harmless"); };
}

const std::vector<Hostile>& hostile_packages() {
  static const std::vector<Hostile> all = {
      {"parent folder", entry_named("example-scenery/../../evil.txt"),
       "Unsafe package metadata path: example-scenery/../../evil.txt."},
      {"absolute path", entry_named("/etc/evil.txt"), "Unsafe package metadata path: /etc/evil.txt."},
      {"drive", entry_named("C:/evil.txt"), "Unsafe package metadata path: C:/evil.txt."},
      {"backslash", entry_named("example-scenery\\..\\evil.txt"),
       "Unsafe package metadata path: example-scenery\\..\\evil.txt."},
      {"device name", entry_named("example-scenery/nul.txt"), "Unsafe package metadata path: example-scenery/nul.txt."},
      {"trailing dot", entry_named("example-scenery/evil."), "Unsafe package metadata path: example-scenery/evil.."},
      {"outside the package folder", [](auto& p) { p.entries.push_back({"other/evil.txt", "harmless"}); },
       "Signed tvpkg-1 payload entry is outside its declared root folder: other/evil.txt."},
      {"equal but for case", [](auto& p) { p.entries.push_back({"example-scenery/MANIFEST.json", "{}"}); },
       "ZIP contains duplicate or case/Unicode-colliding path: MANIFEST.json."},
      {"equal but for the spelling of an accent",
       [](auto& p) {
         p.add("example-scenery/b\xC3\xA2timent.bgl", "one");
         p.entries.push_back({"example-scenery/ba\xCC\x82timent.bgl", "two"});
       },
       "ZIP contains duplicate or case/Unicode-colliding path: b\xC3\xA2timent.bgl."},
      {"duplicate", [](auto& p) { p.entries.push_back(p.entries.front()); },
       "ZIP contains duplicate or case/Unicode-colliding path: manifest.json."},
      {"a file named like a folder", entry_named("example-scenery/SCENERY"),
       "ZIP contains duplicate or case/Unicode-colliding path: SCENERY."},
      {"link",
       [](auto& p) {
         p.add("example-scenery/passwords", "/etc/passwd");
         p.entries.back().attributes = 0xA1FFu << 16;
       },
       "ZIP links are not allowed: example-scenery/passwords."},
      {"encrypted entry", [](auto& p) { p.entries.back().flags |= 1; },
       "Unable to inspect package metadata entry: Password required to read it"},
      {"bzip2", [](auto& p) { p.entries.back().method = 12; },
       "Unable to inspect package metadata entry: Compression method not supported"},
      {"second manifest", [](auto& p) { p.entries.push_back({std::string(canonical_manifest_name), "{}"}); },
       "Package contains more than one canonical manifest metadata entry."},
      {"unknown metadata", [](auto& p) { p.entries.push_back({"_talvena/run.json", "{}"}); },
       "Unsupported reserved Talvena metadata entry: _talvena/run.json."},
      {"program", entry_named("example-scenery/setup.exe"),
       "ZIP entry type is not allowed by the tvpkg-1 content policy: setup.exe."},
      {"hidden program", [](auto& p) { p.add("example-scenery/readme.txt", "MZ\x90 program"); },
       "ZIP entry contains a forbidden executable or script signature: readme.txt."},
      {"hidden script", [](auto& p) { p.add("example-scenery/readme.txt", "#!/bin/sh"); },
       "ZIP entry contains a forbidden executable or script signature: readme.txt."},
      {"hidden program in a bundle",
       [](auto& p) {
         p = {.installation = mapped_installation};
         p.add("extra/readme.txt", "MZ\x90 program");
       },
       "ZIP entry contains a forbidden executable or script signature: extra/readme.txt."},
      {"hidden program for a recipe",
       [](auto& p) {
         p = {.installation = std::string(examples::recipe_v1_installation)};
         p.add("Scenery/readme.txt", "MZ\x90 program");
       },
       "ZIP entry contains a forbidden executable or script signature: Scenery/readme.txt."},
      {"10 MB that would become 10 GB",
       [](auto& p) {
         const std::uint64_t size = 10ull << 30;
         p.entries.push_back(
             {.name = "example-scenery/bomb.dds", .content = "", .packed = packed_zeros(size), .size = size});
         p.listed.push_back({p.entries.back().name, sha256_lower_hex(""), size});
       },
       "ZIP entry exceeds the 500:1 compression ratio limit: bomb.dds."},
      {"the same, said to be 10 MB",
       [](auto& p) {
         const std::uint64_t size = 10 << 20;
         p.entries.push_back(
             {.name = "example-scenery/bomb.dds", .content = "", .packed = packed_zeros(10ull << 30), .size = size});
         p.listed.push_back({p.entries.back().name, sha256_lower_hex(""), size});
       },
       "ZIP entry exceeds its declared or allowed size: bomb.dds.", Found::while_writing},
      {"more than declared", [](auto& p) { p.listed[2].size = p.entries[2].size = 299999; },
       "ZIP entry exceeds its declared or allowed size: scenery/runway.dds.", Found::while_writing},
      {"less than declared", [](auto& p) { p.listed[2].size = p.entries[2].size = 300001; },
       "ZIP entry size does not match its declaration: scenery/runway.dds.", Found::while_writing},
      {"stored, more than declared",
       [](auto& p) {
         p.add("example-scenery/stored.txt", "");
         p.entries.back() = {
             .name = "example-scenery/stored.txt", .content = "0123456789", .deflated = false, .size = 9};
         p.listed.back().size = 9;
       },
       "ZIP entry exceeds its declared or allowed size: stored.txt.", Found::while_writing},
      {"damaged",
       [](auto& p) {
         p.add("example-scenery/damaged.txt", "0123456789");
         p.entries.back().packed = "\xFF\xFF\xFF\xFF";
       },
       "Unable to inspect ZIP entry content: Its compressed data is damaged"},
      {"manifest lists too much",
       [](auto& p) { p.listed.push_back({"example-scenery/more.txt", sha256_lower_hex(""), 0}); },
       "Canonical manifest inventories a file absent from the package: more.txt."},
      {"manifest lists too little", [](auto& p) { p.listed.pop_back(); },
       "Canonical manifest does not inventory package file: scenery/empty.txt."},
      {"wrong digest in the last file",
       [](auto& p) {
         p.add("example-scenery/zebra.txt", "as signed");
         p.entries.back() = {"example-scenery/zebra.txt", "as forged"};
       },
       "Canonical manifest file SHA-256 mismatch: zebra.txt.", Found::while_writing},
  };
  return all;
}

TEST(Extraction, RefusesHostilePackages) {
  for (const auto& hostile : hostile_packages()) {
    SCOPED_TRACE(hostile.name);
    Unpacking unpacking;
    auto package = scenery();
    hostile.spoil(package);
    const auto extracted = unpacking.run(package, package.archive());
    ASSERT_FALSE(extracted);
    EXPECT_EQ(extracted.error().message, hostile.refusal);
    if (hostile.found == Found::at_once) {
      EXPECT_THAT(files_below(unpacking.staging), IsEmpty());
    }
    fs::remove_all(unpacking.staging);
    EXPECT_THAT(files_below(unpacking.folder.path()), ElementsAre("package.zip"));
  }
}

TEST(Extraction, RefusesOverlappingEntries) {
  const auto honest = make_zip({{.name = "bytes.bin", .content = picture, .deflated = false}});
  const auto start = honest.rfind("PK\1\2"), end = honest.rfind("PK\5\6");
  const auto entry = honest.substr(start, end - start);
  const TemporaryFolder folder;
  put_file(folder / "package.zip", honest.substr(0, start) + entry + entry + "PK\5\6" + little(0, 4) + little(2, 2) +
                                       little(2, 2) + little(2 * entry.size(), 4) + little(start, 4) + little(0, 2));
  EXPECT_EQ(open_package(folder / "package.zip", {}, {}).error().message,
            "Unable to read package ZIP: Its entries overlap");
}

TEST(Extraction, RefusesAForgedManifest) {
  Unpacking unpacking;
  auto package = scenery(), forged = scenery();
  forged.add("example-scenery/more.txt", "harmless");
  const auto extracted = unpacking.run(package, forged.archive());
  EXPECT_THAT(extracted.error().message, testing::StartsWith("Canonical manifest SHA-256 mismatch. Expected "));
}

TEST(Extraction, ReportsAFullDisk) {
  Unpacking unpacking;
  const auto package = scenery();
  const auto archive = package.archive();
  set_change_hook([&](std::string_view what, const fs::path& path) {
    return what == "write" && path.filename() == "runway.dds" ? ENOSPC : 0;
  });
  const auto extracted = unpacking.run(package, archive);
  set_change_hook(nullptr);
  ASSERT_FALSE(extracted);
  EXPECT_EQ(extracted.error().message, "Unable to write package file: No space left on device (os error 28)");
}

TEST(Extraction, AFolderSpelledInTwoWaysGetsItsFirstSpelling) {
  Unpacking unpacking;
  TestPackage package;
  package.add("example-scenery/manifest.json", R"({"package_version": "1.2.0", "title": "T", "creator": "C",
    "content_type": "SCENERY", "minimum_game_version": "1"})");
  std::string layout;
  for (const std::string path : {"Scenery/Été/a", "scenery/éTÉ/b", "SCENERY/World/C"}) {
    package.add("example-scenery/" + path, "x");
    layout += fmt::format(R"({}{{"path": "{}", "size": 1}})", layout.empty() ? "" : ",", path);
  }
  package.add("example-scenery/layout.json", R"({"content": [)" + layout + "]}");
  const auto extracted = unpacking.run(package, package.archive()).value();
  const auto files = files_below(unpacking.staging);
  ASSERT_THAT(files, ElementsAre("Scenery/World/C", "Scenery/Été/a", "Scenery/Été/b", "layout.json", "manifest.json"));
  for (std::size_t i = 0; i < files.size(); ++i) EXPECT_EQ(extracted.inventory[i].path, "example-scenery/" + files[i]);
  EXPECT_TRUE(validate_msfs_package_layout(unpacking.staging, "1.2.0", extracted.signed_inventory()));
}

TEST(Extraction, RefusesTooManyEntriesWhenOpeningWhateverTheEndRecordSays) {
  const auto one = make_zip({{"a", ""}});
  const auto start = one.rfind("PK\1\2");
  std::string directory;
  for (std::size_t i = 0; i <= max_package_entries; ++i) directory += one.substr(start, 47);
  const auto count = little(max_package_entries + 1, 2);  // modulo 65,536, as some packers write it
  const TemporaryFolder folder;
  put_file(folder / "package.zip", one.substr(0, start) + directory + "PK\5\6" + little(0, 4) + count + count +
                                       little(directory.size(), 4) + little(start, 4) + little(0, 2));
  const auto opened = open_package(folder / "package.zip", {}, {});
  EXPECT_EQ(opened ? "" : opened.error().message, "ZIP contains too many entries (maximum 200000).");
}

TEST(Extraction, StopsWhenItIsCancelled) {
  Unpacking unpacking;
  auto package = scenery();
  for (int i = 0; i < 1000; ++i) package.add(fmt::format("example-scenery/{}.txt", i), "text");
  const auto archive = package.archive();
  std::atomic<unsigned> written = 0;
  set_change_hook([&](std::string_view what, const fs::path& path) {
    if (what == "write" && path.extension() == ".txt" && ++written >= 100)
      ignore(cancel_install_operation("test-operation"), "its id is not empty");
    return 0;
  });
  const auto extracted = unpacking.run(package, archive);
  set_change_hook(nullptr);
  forget_cancelled_operation("test-operation");
  ASSERT_FALSE(extracted);
  EXPECT_EQ(extracted.error().message, "Operation cancelled by user.");
  EXPECT_LT(written, 100 + std::thread::hardware_concurrency());  // each thread ends the file that it began
  EXPECT_THAT(unpacking.events.back(), testing::HasSubstr(R"("stage":"cancelled","progress":100)"));
}

}  // namespace
}  // namespace hub
