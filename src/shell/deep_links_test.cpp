#include "shell/deep_links.hpp"

#include <gmock/gmock.h>

#include "support/sandbox.hpp"

namespace hub {
namespace {

using testing::ElementsAre;

TEST(DeepLinks, AreFoundAmongAllArguments) {
  EXPECT_THAT(collect_deep_link_arguments({"/usr/bin/talvena-hub", " TALVENA-HUB:Install?id=A\u00a0", "--talvena-hub:x",
                                           "talvena-hub", "talvena-hub:", "talvena-hub:"}),
              ElementsAre("TALVENA-HUB:Install?id=A", "talvena-hub:", "talvena-hub:"));
  EXPECT_EQ(opening_link({"hub", "talvena-hub:open"}), "talvena-hub:open");
  EXPECT_EQ(opening_link({"hub", "talvena-hub:open", "--more"}), std::nullopt);
  EXPECT_EQ(opening_link({"hub", "/some/file"}), std::nullopt);
  EXPECT_EQ(opening_link({"talvena-hub:"}), std::nullopt);
}

class DeepLinkLog : public testing::Test {
 protected:
  /// The last line, without its time.
  Json logged() const {
    const auto lines = read_file(data_ / "Talvena Hub/Diagnostics/deep-link-handoffs-v2.jsonl", 1 << 20).value();
    auto record = parse_json(lines.substr(lines.rfind('\n', lines.size() - 2) + 1)).value();
    std::erase_if(*record.if_object(), [](const auto& member) { return member.key == "receivedAt"; });
    return record;
  }
  static Json record(const std::string& text) {
    return parse_json(R"({"schemaVersion":"talvena-deep-link-diagnostics-2",)" + text + "}").value();
  }

  const TemporaryFolder data_;
  const ScopedVariable local_data_{"LOCALAPPDATA", data_.path().c_str()};
};

TEST_F(DeepLinkLog, LogsOnlyTheCountAndTheActionsOfLinks) {
  const std::pair<std::string, std::string> cases[] = {
      {"talvena-hub://install/secret?ackUrl=x", "install"},
      {"talvena-hub:review", "review"},
      {"talvena-hub:", "open"},
      {"talvena-hub:?x=1", "open"},
      {"talvena-hub:/install", "open"},
      {"TALVENA-HUB:install", "open"},
      {"talvena-hub:Install", "unknown"},
      {"talvena-hub:invalide", "unknown"},
  };
  for (const auto& [link, action] : cases) {
    EXPECT_TRUE(record_second_instance_handoff({link}));
    EXPECT_EQ(logged(),
              record(R"("source":"single-instance","urlCount":1,"entriesTruncated":false,"entries":[{"action":")" +
                     action + R"(","severity":"unknown","statusLabel":"unknown"}])"))
        << link;
  }
  EXPECT_TRUE(record_second_instance_handoff(std::vector<std::string>(2000, "talvena-hub:open")));
  EXPECT_EQ(*logged().find("urlCount"), Json(std::uint64_t{1024}));
  EXPECT_EQ(*logged().find("entriesTruncated"), Json(true));
  EXPECT_EQ(logged().find("entries")->if_array()->size(), 8u);
}

TEST_F(DeepLinkLog, LogsOnlyKnownWords) {
  EXPECT_TRUE(record_deep_link_processed({"invalide", "warning", "En attente"}));
  EXPECT_EQ(logged(), record(R"("source":"frontend","urlCount":1,"entriesTruncated":false,
    "entries":[{"action":"invalide","severity":"warning","statusLabel":"En attente"}])"));
  EXPECT_TRUE(record_deep_link_processed({"https://secret", "WARNING", "En attente "}));
  EXPECT_EQ(logged(), record(R"("source":"frontend","urlCount":1,"entriesTruncated":false,
    "entries":[{"action":"unknown","severity":"unknown","statusLabel":"unknown"}])"));
}

}  // namespace
}  // namespace hub
