#include "registry/registry_file.hpp"

#include <gtest/gtest.h>

#include "base/limits.hpp"
#include "support/kill_loop.hpp"

namespace hub {
namespace {

class RegistryFile : public testing::Test {
 protected:
  void put(std::string_view name, std::string_view bytes) { put_file(folder_ / name, bytes); }
  std::string content(std::string_view name) { return read_file(folder_ / name, limits::registry).value(); }

  static std::string document(std::string_view version) {
    NativeRegistry registry = empty_native_registry();
    NativeRegistryEntry entry;
    entry.installation_id = "2432198e-7e23-5e0c-85f9-c43ab7b2b36d";
    entry.version = version;
    registry.document.updated_at.clear();
    registry.document.entries = {entry};
    return write_record(registry.document);
  }
  /// What is read: the version of the one entry, "nothing" or the failure.
  static std::string reading() {
    const auto registry = read_native_registry();
    if (!registry) return registry.error().message;
    return registry->document.entries.empty() ? "nothing" : registry->document.entries[0].version;
  }

  TemporaryFolder folder_;
  ScopedVariable variable_{"TALVENA_HUB_REGISTRY_DIR", folder_.path().c_str()};
};

TEST_F(RegistryFile, IsReadFromItsBackupWhenDamaged) {
  const auto cut = document("new").substr(0, 100);
  const std::string invalid = "Native install registry is invalid: ",
                    broken = invalid + "missing field `schemaVersion`";
  struct Case {
    std::optional<std::string> file, backup;
    std::string answer;
  };
  for (const auto& [file, backup, answer] : std::initializer_list<Case>{
           {{}, {}, "nothing"},
           {{}, document("old"), "old"},
           {{}, "{}", broken},
           {document("new"), "{}", "new"},
           {cut, document("old"), "old"},
           {"{}", {}, broken},
           {"{}", "[]",
            broken + " The backup registry is also unusable: " + invalid +
                "invalid type: sequence, expected struct NativeRegistryDocument"},
           {R"({"schemaVersion":"3","updatedAt":"","entries":[]})",
            {},
            "Unsupported native install registry schema: 3."},
           {R"({"schemaVersion":"3","schemaVersion":"3"})", {}, invalid + "duplicate field `schemaVersion`"},
           {std::string(200'000, '['), document("old"), "old"}}) {
    for (const auto& [name, bytes] : {std::pair("installed.json", file), std::pair("installed.json.bak", backup)}) {
      fs::remove(folder_ / name);
      if (bytes) put(name, *bytes);
    }
    EXPECT_EQ(reading(), answer) << file.value_or("no file");
    if (file) {
      EXPECT_EQ(content("installed.json"), *file);
    }
  }
}

TEST_F(RegistryFile, IsRefusedWhenLargerThanItsWriterAllows) {
  put("installed.json", document("new"));
  fs::resize_file(folder_ / "installed.json", limits::registry + 1);
  EXPECT_EQ(reading(), "Native install registry exceeds the size limit.");
  put("installed.json.bak", document("old"));
  EXPECT_EQ(reading(), "old");
}

TEST_F(RegistryFile, IsNotReplacedByItsBackupWhenItCannotBeOpened) {
  put("installed.json.bak", document("old"));
  fs::create_directory(folder_ / "installed.json");
  EXPECT_TRUE(reading().contains("/installed.json\": ")) << reading();
  fs::remove(folder_ / "installed.json");
  fs::rename(folder_ / "installed.json.bak", folder_ / "aside");
  fs::create_directory(folder_ / "installed.json.bak");
  EXPECT_TRUE(reading().contains("/installed.json.bak\": ")) << reading();
}

TEST_F(RegistryFile, RepairsWhatOlderVersionsWrote) {
  auto old = empty_native_registry().document;
  old.schema_version = "talvena-native-install-registry-1";
  for (const auto& [id, addon, state] :
       std::initializer_list<std::array<std::string, 3>>{{" 2432198E-7E23-5E0C-85F9-C43AB7B2B36D ", "slug", "current"},
                                                         {"abc", "2432198e-7e23-5e0c-85f9-c43ab7b2b36d", "Current"}}) {
    NativeRegistryEntry entry;
    entry.installation_id = id;
    entry.addon_id = addon;
    entry.integrity_state = state;
    entry.creator_publication_id = "publication";
    old.entries.push_back(entry);
  }
  const auto read = parse_native_registry(write_record(old));
  ASSERT_TRUE(read) << read.error().message;
  EXPECT_TRUE(read->needs_rewrite);
  EXPECT_EQ(read->document.schema_version, "talvena-native-install-registry-2");
  const auto& entries = read->document.entries;
  EXPECT_EQ(entries[0], old.entries[0]);
  EXPECT_EQ(entries[1].installation_id, derive_installation_id(old.entries[1].addon_id, "", ""));
  EXPECT_EQ(entries[1].creator_addon_id, old.entries[1].addon_id);
  EXPECT_EQ(entries[1].integrity_state, "unknown");
}

TEST_F(RegistryFile, IsWrittenInOrderWithItsFormerContentAsBackup) {
  auto registry = empty_native_registry();
  for (const auto& [target, package] : std::initializer_list<std::array<std::string, 2>>{
           {"D:/Community", "b"}, {"c:/Community", "B"}, {"D:/Community", "A"}, {"d:/community", "a"}}) {
    NativeRegistryEntry entry;
    entry.target_path = target;
    entry.package_name = package;
    registry.document.entries.push_back(entry);
  }
  ASSERT_TRUE(write_native_registry(registry));
  EXPECT_FALSE(fs::exists(folder_ / "installed.json.bak"));
  const auto first = content("installed.json");
  EXPECT_TRUE(first.starts_with("{\n  \"schemaVersion\": \"talvena-native-install-registry-2\",\n  \"updatedAt\": \""));
  EXPECT_TRUE(first.ends_with("}\n  ]\n}"));

  auto read = read_native_registry();
  ASSERT_TRUE(read);
  std::string order;
  for (const auto& entry : read->document.entries) order += entry.target_path[0] + entry.package_name + " ";
  EXPECT_EQ(order, "cB DA da Db ");
  ASSERT_TRUE(write_native_registry(*std::move(read)));
  EXPECT_EQ(content("installed.json.bak"), first);
}

TEST_F(RegistryFile, KeepsAGoodBackupFromABrokenFile) {
  put("installed.json", "{");
  put("installed.json.bak", document("old"));
  auto read = read_native_registry();
  ASSERT_TRUE(read);
  read->document.entries[0].version = "new";
  ASSERT_TRUE(write_native_registry(*std::move(read)));
  EXPECT_EQ(reading(), "new");
  EXPECT_EQ(content("installed.json.bak"), document("old"));
}

TEST_F(RegistryFile, HoldsTheOldOrTheNewContentWhateverInterruptsAWrite) {
  const auto write = [](std::string_view version) {
    return [version](const fs::path& folder) -> Result<void> {
      setenv("TALVENA_HUB_REGISTRY_DIR", folder.c_str(), 1);
      TRY(auto registry, read_native_registry());
      registry.document.entries.resize(1);
      registry.document.entries[0].version = version;
      return write_native_registry(std::move(registry));
    };
  };
  survive_every_interruption(
      {.prepare = [&](const fs::path& folder) { EXPECT_TRUE(write("old")(folder)); },
       .operation = write("new"),
       .recovery = [](const fs::path&) { return Result<void>(); },
       .check = [](const fs::path&,
                   Ending ending) { EXPECT_EQ(reading(), ending == Ending::succeeded ? "new" : "old"); }});
}

}  // namespace
}  // namespace hub
