#pragma once
// A blocking HTTPS client. Certificates are always verified against the system's bundle; redirects are not followed and
// content encodings not decoded. Timeouts apply to connecting, to the response headers and to each read, not to the
// whole body: a slow download is not a failed one.

#include <chrono>
#include <cstdint>
#include <memory>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.hpp"
#include "base/url.hpp"

namespace hub {

struct HttpLimits {
  std::chrono::milliseconds connect{15'000};       // DNS, proxy and TLS included
  std::chrono::milliseconds head{60'000};          // from the start to the response headers
  std::chrono::milliseconds read{60'000};          // without a single byte of the body
  std::optional<std::chrono::milliseconds> whole;  // body included, where a rule asks for it
};

struct HttpHeader {
  std::string name, value;
};

struct HttpRequest {
  std::string_view method = "GET";
  Url url;
  std::vector<HttpHeader> headers;  // User-Agent is there already, unless named here
  std::string body;
  HttpLimits limits;
  std::stop_token cancelled;  // aborts the call at any stage
};

/// A response whose headers have arrived and whose body is read on demand.
class HttpResponse {
 public:
  HttpResponse(HttpResponse&&) noexcept;
  HttpResponse& operator=(HttpResponse&&) noexcept;
  ~HttpResponse();

  int status() const;
  /// The last header of that name, letter case ignored.
  std::optional<std::string_view> header(std::string_view name) const;
  std::optional<std::uint64_t> content_length() const;

  /// The next bytes, valid until the next call; empty at the end. A body shorter than its announced length fails.
  Result<std::string_view> read();
  /// The rest of the body; nothing when it is longer than `max_size`.
  Result<std::optional<std::string>> read_all(std::size_t max_size);

 private:
  friend Result<HttpResponse> send_request(HttpRequest);
  struct State;
  explicit HttpResponse(std::unique_ptr<State> state);
  std::unique_ptr<State> state_;
};

/// A failure of this call or of a read names its kind in `Failure::http`.
Result<HttpResponse> send_request(HttpRequest request);

/// For messages about a failed exchange.
std::string_view describe_http_failure(HttpFailure kind);

}  // namespace hub
