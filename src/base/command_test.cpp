#include "base/command.hpp"

#include <gtest/gtest.h>

namespace hub {
namespace {

Result<std::vector<std::string>> set_saved_addon(const std::string& addon_id, bool enabled) {
  if (addon_id.empty()) return fail("Saved add-on identity is invalid.");
  return enabled ? std::vector{addon_id} : std::vector<std::string>();
}

Result<void> stop(const std::optional<std::string>& id, const Application& application) {
  application.emit("stopped", id.value_or("none"));
  return {};
}

TEST(Command, RunsWithTheArgumentsThatItsRowNames) {
  const Command save{.name = "save",
                     .read = reads(set_saved_addon, Argument<std::string>{"addonId"}, Argument<bool>{"enabled"})};
  const Command stopping{.name = "stop", .read = reads(stop, Argument<std::optional<std::string>>{"id"})};
  std::string events;
  const Application application{
      .emit = [&](std::string_view event, const std::string& payload) { events.append(event).append(payload); },
      .exit = {}};
  const auto call = [&](const Command& command, std::string_view arguments) -> std::string {
    auto work = command.read(command.name, *parse_json(arguments));
    if (!work) return work.error().message;
    const auto answer = work->run(application);
    return answer ? *answer : answer.error().message;
  };
  EXPECT_EQ(call(save, R"({"addonId":"a","enabled":true})"), R"(["a"])");
  EXPECT_EQ(call(save, R"({"addonId":"","enabled":true})"), "Saved add-on identity is invalid.");
  EXPECT_EQ(call(save, R"({"enabled":"true"})"),
            "invalid args `addonId` for command `save`: command save missing required key addonId");
  EXPECT_EQ(call(save, R"({"addonId":"a","enabled":"true"})"),
            "invalid args `enabled` for command `save`: invalid type: string \"true\", expected a boolean");
  EXPECT_EQ(call(stopping, R"({"id":null})"), "null");
  EXPECT_EQ(call(stopping, "7"), "null");
  EXPECT_EQ(events, "stoppednonestoppednone");
}

TEST(Command, ChoosesTheErrorCodeFromTheFirstMatchingRule) {
  for (const auto& [message, code] : std::initializer_list<std::pair<std::string_view, std::string_view>>{
           {"Operation cancelled by user.", "operation_cancelled"},
           {"Another operation is already running for this package and target.", "operation_locked"},
           {"This add-on is blocked.", "operation_locked"},
           {"The checksum file is locked.", "integrity_mismatch"},
           {"The signature came over https.", "trust_refused"},
           {"MANIFEST.JSON is missing.", "simulator_manifest_invalid"},
           {"The archive was restored.", "archive_rejected"},
           {" creator_catalog_not_committed", "native_operation_failed"},
           {"L’opération a été interrompue.", "native_operation_failed"},
           {"", "native_operation_failed"}}) {
    const auto error = classify_operation_error(std::string(message));
    EXPECT_EQ(error.code, code) << message;
    EXPECT_EQ(error.message, message);
  }
  EXPECT_EQ(write_record(classify_operation_error("creator_catalog_not_committed")),
            R"({"code":"creator_catalog_not_committed","message":"Aucun catalogue n’est disponible pour le moment. )"
            R"(Les nouvelles installations sont indisponibles."})");
}

}  // namespace
}  // namespace hub
