#include "catalog/catalog_state.hpp"

#include <gtest/gtest.h>

#include "support/sandbox.hpp"

namespace hub {
namespace {

class CatalogState : public testing::Test {
 protected:
  static std::string refusal(std::uint64_t sequence, std::string_view digest) {
    const auto accepted = accept_catalog_sequence("talvena", sequence, digest);
    return accepted ? "" : accepted.error().message;
  }

  TemporaryFolder folder;
  ScopedVariable variable{"TALVENA_HUB_CREATOR_SECURITY_STATE_DIR", folder.path().c_str()};
  const fs::path file = folder / "catalog-state.json";
};

TEST_F(CatalogState, RefusesALowerSequence) {
  EXPECT_EQ(refusal(42, "a"), "");
  EXPECT_EQ(refusal(42, "a"), "");
  EXPECT_EQ(refusal(41, "b"), "Catalog trust sequence went back from 42 to 41; the older catalog was refused.");
  EXPECT_EQ(refusal(42, "b"), "Catalog trust sequence 42 was reused for another catalog.");
  EXPECT_TRUE(accept_catalog_sequence("another", 1, "c"));
  EXPECT_EQ(refusal(43, "b"), "");
  EXPECT_EQ(refusal(42, "a"), "Catalog trust sequence went back from 43 to 42; the older catalog was refused.");
}

TEST_F(CatalogState, RefusesADamagedRecord) {
  const auto unreadable = fmt::format("Unable to read the catalog trust state \"{}\": ", file.native());
  ASSERT_EQ(refusal(42, "a"), "");
  put_file(file, "{}");
  EXPECT_EQ(refusal(43, "b"), unreadable + "missing field `schemaVersion`");
  put_file(file, R"({"schemaVersion": "talvena-hub-catalog-state-2", "catalogs": []})");
  EXPECT_EQ(refusal(43, "b"), unreadable + "unknown schema talvena-hub-catalog-state-2");
  fs::remove(file);
  fs::create_symlink("elsewhere", file);
  EXPECT_EQ(refusal(43, "b"), unreadable + "it is not a regular file");
}

TEST_F(CatalogState, KeepsTheHighestOfTwoProcesses) {
  const auto accept_every_second = [](std::uint64_t first) {
    const auto process = fork();
    if (process != 0) return process;
    bool good = true;
    for (auto sequence = first; sequence <= 200; sequence += 2) {
      const auto accepted = accept_catalog_sequence("talvena", sequence, std::to_string(sequence));
      good &= accepted || accepted.error().message.contains("went back");
    }
    std::_Exit(good ? 0 : 1);
  };
  const auto odd = accept_every_second(1), even = accept_every_second(2);
  for (const auto process : {odd, even}) {
    int status = -1;
    waitpid(process, &status, 0);
    EXPECT_EQ(status, 0);
  }
  EXPECT_EQ(refusal(200, "200"), "");
  EXPECT_NE(refusal(199, "199"), "");
}

}  // namespace
}  // namespace hub
