#include "platform/http_client.hpp"

#include <sys/resource.h>

#include <thread>

#include <gtest/gtest.h>

#include "base/settings.hpp"
#include "support/service_control.hpp"

namespace hub {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

HttpRequest ask(std::string_view host, std::string_view path = "/test") {
  return {.url = {.scheme = "https", .host = std::string(host), .port = 443, .path = std::string(path)},
          .limits = {.connect = 5s, .head = 5s, .read = 3s}};
}

struct Outcome {
  std::optional<HttpFailure> failure;
  std::size_t received = 0;
  Clock::duration time;
};

Outcome fetch(HttpRequest request) {
  const auto start = Clock::now();
  Outcome outcome;
  const auto fail_with = [&](const Failure& failure) { outcome.failure = failure.http; };
  if (auto response = send_request(std::move(request)); !response) fail_with(response.error());
  else
    while (true) {
      const auto bytes = response->read();
      if (!bytes) fail_with(bytes.error());
      if (!bytes || bytes->empty()) break;
      outcome.received += bytes->size();
    }
  outcome.time = Clock::now() - start;
  return outcome;
}

class HttpClient : public testing::Test {
 protected:
  void TearDown() override {
    control("DELETE", "/switches");
    for (const auto host : {settings::reviews_host, settings::staging_host})
      control("PUT", fmt::format("/hosts/{}", host), R"({"certificate": "valid", "connect": "open"})");
  }
};

TEST_F(HttpClient, TellsFailuresApart) {
  struct Case {
    std::string_view answer;
    std::optional<HttpFailure> failure;
    std::size_t received;
  };
  const Case cases[] = {
      {R"("bytes": 5000)", {}, 5000},
      {R"("bytes": 5000, "contentLength": null)", {}, 5000},
      {R"("bytes": 5000, "contentLength": 5001)", HttpFailure::cut_short, 5000},
      {R"("bytes": 5000, "cutAfter": 1000)", HttpFailure::cut_short, 1000},
      {R"("bytes": 5000, "cutAfter": 1000, "contentLength": null)", HttpFailure::cut_short, 1000},
      {R"("bytes": 5000, "headDelay": 30000)", HttpFailure::timed_out, 0},
      {R"("bytes": 5000, "chunkSize": 1000, "chunkDelay": 30000)", HttpFailure::timed_out, 1000},
      {R"("bytes": 5000, "chunkSize": 150, "chunkDelay": 100)", {}, 5000},  // slow, but never silent
  };
  for (const auto& [answer, failure, received] : cases) {
    control("POST", "/switches", fmt::format(R"({{"path": "/test", {}}})", answer));
    const auto outcome = fetch(ask(settings::api_host));
    EXPECT_EQ(outcome.failure, failure) << answer;
    EXPECT_EQ(outcome.received, received) << answer;
    EXPECT_LT(outcome.time, 20s) << answer;
  }
  auto short_limit = ask(settings::api_host);
  short_limit.limits.whole = 500ms;
  EXPECT_EQ(fetch(std::move(short_limit)).failure, HttpFailure::timed_out);
}

TEST_F(HttpClient, VerifiesCertificatesAndReportsUnreachableHosts) {
  const auto behave = [](std::string_view how) {
    control("PUT", fmt::format("/hosts/{}", settings::reviews_host), how);
    return fetch(ask(settings::reviews_host)).failure;
  };
  EXPECT_EQ(behave(R"({"certificate": "other-host"})"), HttpFailure::certificate);
  EXPECT_EQ(behave(R"({"certificate": "unknown-authority"})"), HttpFailure::certificate);
  EXPECT_EQ(behave(R"({"certificate": "valid", "connect": "refused"})"), HttpFailure::unreachable);
  EXPECT_EQ(behave(R"({"connect": "silent"})"), HttpFailure::timed_out);
  EXPECT_EQ(behave(R"({"connect": "open"})"), std::nullopt);
  EXPECT_EQ(fetch(ask("elsewhere.example")).failure, HttpFailure::unreachable);
}

TEST_F(HttpClient, DoesNotReuseALongIdleConnection) {
  const auto behave = [](std::string_view how) {
    control("PUT", fmt::format("/hosts/{}", settings::reviews_host), how);
    return fetch(ask(settings::reviews_host)).failure;
  };
  EXPECT_EQ(behave(R"({"connect": "open"})"), std::nullopt);
  EXPECT_EQ(behave(R"({"connect": "refused"})"), std::nullopt);  // over the connection that is still open
  std::this_thread::sleep_for(4100ms);
  EXPECT_EQ(behave(R"({"connect": "refused"})"), HttpFailure::unreachable);
  EXPECT_EQ(behave(R"({"connect": "open"})"), std::nullopt);
}

TEST_F(HttpClient, HandsRedirectsAndHeadersBack) {
  control("POST", "/switches", R"({"path": "/test", "redirect": "https://www.talvena.example.com/other"})");
  control("DELETE", "/log");
  auto request = ask(settings::api_host);
  request.method = "POST";
  request.headers = {{"Content-Type", "application/json"}, {"X-One", "1"}};
  request.body = R"({"a":1})";
  const auto response = send_request(std::move(request)).value();
  EXPECT_EQ(response.status(), 302);
  EXPECT_EQ(response.header("location"), "https://www.talvena.example.com/other");
  EXPECT_FALSE(response.header("X-None"));

  const auto log = control("GET", "/log");
  ASSERT_EQ(log.if_array()->size(), 1u);
  const auto& seen = log.if_array()->front();
  EXPECT_EQ(*seen.find("method"), Json("POST"));
  const auto& headers = *seen.find("headers");
  EXPECT_EQ(*headers.find("user-agent"), Json(settings::user_agent));
  EXPECT_EQ(*headers.find("content-type"), Json("application/json"));
  EXPECT_EQ(*headers.find("content-length"), Json("7"));
  EXPECT_FALSE(headers.find("accept-encoding"));

  auto forged = ask(settings::api_host);
  forged.headers = {{"X-One", "1\r\nX-Two: 2"}};
  EXPECT_FALSE(send_request(std::move(forged)));
}

TEST_F(HttpClient, StopsReadingAtTheSizeLimit) {
  control("POST", "/switches", R"({"path": "/test", "bytes": 100000, "contentLength": null})");
  EXPECT_EQ(send_request(ask(settings::api_host))->read_all(100000).value()->size(), 100000u);
  EXPECT_EQ(send_request(ask(settings::api_host))->read_all(99999).value(), std::nullopt);
}

TEST_F(HttpClient, EndsAtOnceWhenCancelled) {
  control("PUT", fmt::format("/hosts/{}", settings::staging_host), R"({"connect": "silent"})");
  control("POST", "/switches", R"({"path": "/head", "headDelay": 30000})");
  control("POST", "/switches", R"({"path": "/body", "bytes": 5000, "chunkSize": 1000, "chunkDelay": 30000})");
  const auto time_to_end = [](HttpRequest request) {
    std::stop_source source;
    request.cancelled = source.get_token();
    request.limits = {};
    Clock::time_point cancelled;
    std::jthread canceller([&] {
      std::this_thread::sleep_for(300ms);
      cancelled = Clock::now();
      source.request_stop();
    });
    EXPECT_EQ(fetch(std::move(request)).failure, HttpFailure::cancelled);
    const auto ended = Clock::now();
    canceller.join();
    return ended - cancelled;
  };
  for (const auto& request :
       {ask(settings::staging_host), ask(settings::api_host, "/head"), ask(settings::api_host, "/body")})
    EXPECT_LT(time_to_end(request), 5s);  // far below the timeouts, so only the cancellation can have ended it
}

TEST_F(HttpClient, KeepsNoBodyInMemory) {
#ifdef __SANITIZE_ADDRESS__
  GTEST_SKIP() << "The sanitizer itself keeps memory that was given back.";
#endif
  const auto peak = [] {
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    return usage.ru_maxrss;  // in KiB
  };
  control("POST", "/switches", R"({"path": "/test", "bytes": 20000000, "times": 1})");
  control("POST", "/switches", R"({"path": "/big", "bytes": 500000000})");
  fetch(ask(settings::packages_host));
  const auto before = peak();
  EXPECT_EQ(fetch(ask(settings::packages_host, "/big")).received, 500000000u);
  EXPECT_LT(peak() - before, 16 * 1024);
}

}  // namespace
}  // namespace hub
