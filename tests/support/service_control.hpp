#pragma once
// Tells the local service how to behave, and asks it what it saw. Needs to run inside `service/with`.

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <string>
#include <string_view>

#include <fmt/core.h>
#include <gtest/gtest.h>

#include "base/json.hpp"
#include "support/sandbox.hpp"

namespace hub {

/// Uses curl: the control API is plain HTTP, which the Hub's client refuses.
inline Json control(std::string_view method, std::string_view path, std::string_view body = "{}") {
  const TemporaryFolder folder;
  std::ofstream(folder / "body") << body;
  const auto command = fmt::format("curl -sS --fail-with-body -X {} {}{} --data-binary @{}", method,
                                   std::getenv("TALVENA_SERVICE_CONTROL"), path, (folder / "body").string());
  std::string answer;
  auto* const output = popen(command.c_str(), "r");
  for (int c; (c = std::fgetc(output)) != EOF;) answer += static_cast<char>(c);
  EXPECT_EQ(pclose(output), 0) << command << answer;
  return parse_json(answer).value_or(Json());
}

/// Adds a switch for a path; `members` are its other members, such as R"("status":503,"times":1)".
inline void change_answers(std::string_view path, std::string_view members) {
  control("POST", "/switches", fmt::format(R"({{"path":"{}",{}}})", path, members));
}

/// The log's entries for one path, oldest first.
inline Json::Array requests_to(std::string_view path) {
  auto log = *control("GET", "/log").if_array();
  std::erase_if(log, [&](const Json& entry) { return !entry.find("path") || *entry.find("path") != Json(path); });
  return log;
}

}  // namespace hub
