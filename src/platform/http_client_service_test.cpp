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

HttpRequest ask(std::string_view host, std::string_view path = "/test", HttpLimits limits = {}) {
  return {.url = {.scheme = "https", .host = std::string(host), .port = 443, .path = std::string(path)},
          .limits = limits};
}

struct Outcome {
  std::optional<HttpFailure> failure;
  std::size_t received = 0;
};

Outcome fetch(HttpRequest request) {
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
  return outcome;
}

/// Sets how the host behaves, then sends it a request.
std::optional<HttpFailure> failure_with_host(std::string_view behaviour, HttpLimits limits = {}) {
  control("PUT", fmt::format("/hosts/{}", settings::reviews_host), behaviour);
  return fetch(ask(settings::reviews_host, "/test", limits)).failure;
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
    HttpLimits limits;
  };
  const Case cases[] = {
      {R"("bytes": 5000)", {}, 5000},
      {R"("bytes": 5000, "contentLength": null)", {}, 5000},
      {R"("bytes": 5000, "contentLength": 5001)", HttpFailure::cut_short, 5000},
      {R"("bytes": 5000, "cutAfter": 1000)", HttpFailure::cut_short, 1000},
      {R"("bytes": 5000, "cutAfter": 1000, "contentLength": null)", HttpFailure::cut_short, 1000},
      {R"("bytes": 5000, "contentLength": null, "trailers": 20)", {}, 5000},
      {R"("bytes": 5000, "contentLength": null, "trailers": 100)", HttpFailure::other, 5000},
      {R"("bytes": 5000, "headDelay": 30000)", HttpFailure::timed_out, 0, {.head = 500ms}},
      {R"("bytes": 5000, "chunkSize": 1000, "chunkDelay": 30000)", HttpFailure::timed_out, 1000, {.read = 2s}},
      {R"("bytes": 5000, "chunkSize": 250, "chunkDelay": 200)", {}, 5000, {.read = 3s}},  // slow, but never silent
  };
  for (const auto& [answer, failure, received, limits] : cases) {
    control("POST", "/switches", fmt::format(R"({{"path": "/test", {}}})", answer));
    const auto outcome = fetch(ask(settings::api_host, "/test", limits));
    EXPECT_EQ(outcome.failure, failure) << answer;
    EXPECT_EQ(outcome.received, received) << answer;
  }
  EXPECT_EQ(fetch(ask(settings::api_host, "/test", {.whole = 500ms})).failure, HttpFailure::timed_out);
}

TEST_F(HttpClient, VerifiesCertificatesAndReportsUnreachableHosts) {
  EXPECT_EQ(failure_with_host(R"({"certificate": "other-host"})"), HttpFailure::certificate);
  EXPECT_EQ(failure_with_host(R"({"certificate": "unknown-authority"})"), HttpFailure::certificate);
  EXPECT_EQ(failure_with_host(R"({"certificate": "valid", "connect": "refused"})"), HttpFailure::unreachable);
  EXPECT_EQ(failure_with_host(R"({"connect": "silent"})", {.connect = 500ms}), HttpFailure::timed_out);
  EXPECT_EQ(failure_with_host(R"({"connect": "open"})"), std::nullopt);
  EXPECT_EQ(fetch(ask("elsewhere.example")).failure, HttpFailure::unreachable);
}

TEST_F(HttpClient, DoesNotReuseALongIdleConnection) {
  EXPECT_EQ(failure_with_host(R"({"connect": "open"})"), std::nullopt);
  EXPECT_EQ(failure_with_host(R"({"connect": "refused"})"), std::nullopt);  // over the connection that is still open
  std::this_thread::sleep_for(4100ms);
  EXPECT_EQ(failure_with_host(R"({"connect": "refused"})"), HttpFailure::unreachable);
  EXPECT_EQ(failure_with_host(R"({"connect": "open"})"), std::nullopt);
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

TEST_F(HttpClient, StopsWaitingWhenCancelled) {
  control("PUT", fmt::format("/hosts/{}", settings::staging_host), R"({"connect": "silent"})");
  control("POST", "/switches", R"({"path": "/head", "headDelay": 30000})");
  control("POST", "/switches", R"({"path": "/body", "bytes": 5000, "chunkSize": 1000, "chunkDelay": 30000})");
  for (auto request :
       {ask(settings::staging_host), ask(settings::api_host, "/head"), ask(settings::api_host, "/body")}) {
    std::stop_source source;
    request.cancelled = source.get_token();
    const auto start = Clock::now();
    const std::jthread canceller([&] {
      std::this_thread::sleep_for(300ms);
      source.request_stop();
    });
    EXPECT_EQ(fetch(request).failure, HttpFailure::cancelled) << request.url.text();
    EXPECT_LT(Clock::now() - start, 10s) << request.url.text();  // sooner than any limit or delay ends the wait
  }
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
