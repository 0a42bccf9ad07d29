#include "operations/support_log.hpp"

#include <gmock/gmock.h>

#include <sstream>

#include "operations/operation_history.hpp"
#include "support/sandbox.hpp"

namespace hub {
namespace {

/// A record whose line has exactly this size: {"a":"xxx"} and its end.
Json record_for(std::size_t line) { return Json::Object{{"a", std::string(line - 9, 'x')}}; }

TEST(SupportLog, ALineThatWouldNotFitStartsANewGeneration) {
  const TemporaryFolder data(memory_folder());
  const auto log = data / "log.jsonl";
  const auto size = [&](std::string_view name) { return inspect(data / name)->size; };
  put_file(log, std::string(262'000, 'c'));
  put_file(data / "log.jsonl.1", std::string(300'000, '1'));
  EXPECT_TRUE(append_support_log_line(log, {}, record_for(144)));
  EXPECT_EQ(size("log.jsonl"), 262'144u);
  EXPECT_FALSE(is_present(data / "log.jsonl.1")) << "larger than any generation of ours";
  EXPECT_TRUE(append_support_log_line(log, {}, record_for(20)));
  EXPECT_EQ(size("log.jsonl") + size("log.jsonl.1"), 262'164u);
  EXPECT_TRUE(append_support_log_line(log, {}, record_for(4096)));
  EXPECT_EQ(append_support_log_line(data / "new/log", {}, record_for(4097)).error().message,
            "Support diagnostic exceeds the size limit.");
  EXPECT_FALSE(is_present(data / "new"));
}

TEST(SupportLog, OldNamesGoAndFoldersStopIt) {
  const TemporaryFolder data(memory_folder());
  const auto log = data / "log.jsonl";
  put_file(data / "old.jsonl");
  put_file(data / "old.jsonl.1");
  EXPECT_TRUE(append_support_log_line(log, "old.jsonl", record_for(20)));
  EXPECT_THAT(everything_in(data.path()), testing::SizeIs(2));
  EXPECT_EQ(append_support_log_line(log, "logs/old.jsonl", record_for(20)).error().message,
            "Invalid legacy support log name.");
  EXPECT_EQ(append_support_log_line(log, "log.jsonl", record_for(20)).error().message,
            "Legacy support log must be separate.");
  fs::create_directory(data / "other.lock");
  EXPECT_EQ(append_support_log_line(data / "other", {}, record_for(20)).error().message,
            "Support log must be a regular file.");
}

TEST(SupportLog, TwoProcessesNeverMixTheirLines) {
  const TemporaryFolder data(memory_folder());
  const auto log = data / "log.jsonl";
  constexpr std::uint64_t lines = 5000;
  const auto write_all = [&](const char* name) {
    bool good = true;
    for (std::uint64_t i = 0; i < lines; ++i)
      good &= append_support_log_line(log, {}, Json::Object{{"writer", name}, {"line", i}}).has_value();
    return good;
  };
  const pid_t other = fork();
  if (other == 0) _exit(write_all("other") ? 0 : 1);
  EXPECT_TRUE(write_all("this"));
  int status = 1;
  waitpid(other, &status, 0);
  EXPECT_EQ(status, 0);

  std::map<std::string, std::uint64_t> next;
  std::uint64_t whole = 0;
  for (const char* const generation : {".2", ".1", ""}) {
    std::istringstream text(read_file(data / ("log.jsonl" + std::string(generation)), 262'144).value_or(""));
    for (std::string line; std::getline(text, line); ++whole) {
      const auto record = parse_json(line);
      ASSERT_TRUE(record) << line;
      auto& expected =
          next.try_emplace(*record->find("writer")->if_text(), *record->find("line")->if_unsigned()).first->second;
      EXPECT_EQ(*record->find("line")->if_unsigned(), expected++);
    }
  }
  EXPECT_THAT(next, testing::UnorderedElementsAre(testing::Pair("this", lines), testing::Pair("other", lines)));
  EXPECT_EQ(whole, 2 * lines);
}

TEST(OperationHistory, OnlyKnownWordsReachTheFile) {
  const TemporaryFolder data(memory_folder());
  const DurableOperationJournal journal{
      .operation_id = "secret", .operation_kind = "Install", .package_name = "secret", .stage = "deployed"};
  ASSERT_TRUE(append_operation_history(data.path(), journal, "recovered"));
  const auto line = read_file(data / "history-v2.jsonl", 4096).value();
  EXPECT_THAT(line,
              testing::StartsWith(R"({"operationIdSha256":"2bb80d537b1da3e38bd30361aa855686bde0eacd7162fef6a25fe97)"
                                  R"(bf527a25b","operationKind":"unknown","outcome":"recovered","recordedAt":")"));
  EXPECT_THAT(line, testing::EndsWith(R"("schemaVersion":"talvena-operation-history-2","stage":"deployed"})"
                                      "\n"));
}

}  // namespace
}  // namespace hub
