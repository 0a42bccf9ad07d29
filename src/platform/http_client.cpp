#include "platform/http_client.hpp"

#include <algorithm>
#include <functional>
#include <mutex>
#include <new>

#include <curl/curl.h>

#include "base/settings.hpp"
#include "base/text.hpp"

namespace hub {
namespace {

using Clock = std::chrono::steady_clock;

constexpr std::size_t max_headers_size = 300 << 10;  // of one response, trailers included

std::unexpected<Failure> http_failed(HttpFailure kind, std::string_view message) {
  return std::unexpected(Failure{.message = std::string(message), .http = kind});
}

template <auto free>
struct Free {
  void operator()(auto* pointer) const { free(pointer); }
};

/// A pool of idle multi handles. Each keeps its connections and the parsed certificate bundle, which cost more than a
/// small request.
class IdleHandles {
 public:
  CURLM* take() {
    const std::lock_guard lock(mutex_);
    if (handles_.empty()) return curl_multi_init();
    auto* const handle = handles_.back();
    handles_.pop_back();
    return handle;
  }
  void give_back(CURLM* handle) {
    const std::lock_guard lock(mutex_);
    if (handles_.size() < 4) handles_.push_back(handle);
    else curl_multi_cleanup(handle);
  }

 private:
  std::mutex mutex_;
  std::vector<CURLM*> handles_;
};

IdleHandles& idle_handles() {
  static auto& handles = *new IdleHandles;
  return handles;
}

/// Wakes curl_multi_poll(), from any thread.
struct WakeUp {
  CURLM* multi;
  void operator()() const { curl_multi_wakeup(multi); }
};

HttpFailure kind_of(CURLcode result, bool was_connected) {
  switch (result) {
    case CURLE_OPERATION_TIMEDOUT:
      return HttpFailure::timed_out;
    case CURLE_PEER_FAILED_VERIFICATION:
    case CURLE_SSL_CACERT_BADFILE:
      return HttpFailure::certificate;
    case CURLE_PARTIAL_FILE:
    case CURLE_GOT_NOTHING:
    case CURLE_SEND_ERROR:
    case CURLE_RECV_ERROR:
      return was_connected ? HttpFailure::cut_short : HttpFailure::unreachable;
    default:
      return was_connected ? HttpFailure::other : HttpFailure::unreachable;
  }
}

}  // namespace

struct HttpResponse::State {
  explicit State(HttpRequest asked) : request(std::move(asked)) {}
  ~State() {
    on_cancel.reset();
    if (!multi) return;
    curl_multi_remove_handle(multi, transfer.get());
    idle_handles().give_back(multi);
  }

  HttpRequest request;
  CURLM* multi = nullptr;
  std::unique_ptr<curl_slist, Free<curl_slist_free_all>> headers;
  std::unique_ptr<CURL, Free<curl_easy_cleanup>> transfer;
  std::optional<std::stop_callback<WakeUp>> on_cancel;
  char error[CURL_ERROR_SIZE] = "";

  Clock::time_point end = Clock::time_point::max();  // of the whole call
  bool has_head = false;
  std::size_t headers_size = 0;
  std::optional<CURLcode> result;
  std::string arrived, given;  // of the body: what the network brought, and what the caller is reading

  void add_header(const std::string& line) {
    auto* const all = curl_slist_append(headers.get(), line.c_str());
    if (!all) throw std::bad_alloc();
    if (!headers) headers.reset(all);
  }

  void start() {
    static const bool library_started = curl_global_init(CURL_GLOBAL_DEFAULT) == CURLE_OK;
    multi = library_started ? idle_handles().take() : nullptr;
    transfer.reset(multi ? curl_easy_init() : nullptr);
    if (!transfer) throw std::bad_alloc();
    on_cancel.emplace(request.cancelled, WakeUp{multi});

    // libcurl would add these two by default.
    add_header("Expect:");
    add_header("Content-Type:");
    for (const auto& [name, value] : request.headers) add_header(name + ": " + value);

    bool accepted = true;
    const auto set = [&](CURLoption option, auto value) {
      accepted &= curl_easy_setopt(transfer.get(), option, value) == CURLE_OK;
    };
    set(CURLOPT_URL, request.url.text().c_str());
    set(CURLOPT_PROTOCOLS_STR, "https");
    set(CURLOPT_HTTP_VERSION, static_cast<long>(CURL_HTTP_VERSION_1_1));
    set(CURLOPT_SSLVERSION, static_cast<long>(CURL_SSLVERSION_TLSv1_2));
    set(CURLOPT_USERAGENT, std::string(settings::user_agent).c_str());
    set(CURLOPT_HTTPHEADER, headers.get());
    set(CURLOPT_SUPPRESS_CONNECT_HEADERS, 1L);
    if (!request.body.empty() || request.method == "POST") {
      set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(request.body.size()));
      set(CURLOPT_POSTFIELDS, request.body.c_str());
    }
    set(CURLOPT_CUSTOMREQUEST, std::string(request.method).c_str());

    // A request on a reused connection that the server has just closed is retried, which is safe only for GET.
    set(CURLOPT_FRESH_CONNECT, request.method == "GET" ? 0L : 1L);
    // After a change of network an old connection is silently dead, and would block until the timeout.
    set(CURLOPT_MAXAGE_CONN, 3L);
    set(CURLOPT_CONNECTTIMEOUT_MS, static_cast<long>(request.limits.connect.count()));
    set(CURLOPT_NOSIGNAL, 1L);
    set(CURLOPT_QUICK_EXIT, 1L);  // else a cancelled call waits for the DNS resolver
    set(CURLOPT_BUFFERSIZE, 256L * 1024);
    set(CURLOPT_ERRORBUFFER, error);
    set(CURLOPT_HEADERFUNCTION, &take_header);
    set(CURLOPT_HEADERDATA, this);
    set(CURLOPT_WRITEFUNCTION, &take_body);
    set(CURLOPT_WRITEDATA, this);
    if (!accepted || curl_multi_add_handle(multi, transfer.get()) != CURLM_OK) throw std::bad_alloc();
  }

  /// Drives the transfer until `done`, the end of the response, a timeout or a cancellation. Nothing is read from the
  /// socket between calls, so the server gets back-pressure.
  Result<void> work_until(std::function<bool()> done, std::chrono::milliseconds limit) {
    const auto deadline = std::min(Clock::now() + limit, end);
    while (!done() && !result) {
      if (request.cancelled.stop_requested()) return http_failed(HttpFailure::cancelled, "The request was cancelled.");
      const auto left = std::chrono::ceil<std::chrono::milliseconds>(deadline - Clock::now()).count();
      if (left <= 0) return http_failed(HttpFailure::timed_out, "The server did not answer in time.");
      int running = 0, more = 0;
      curl_multi_perform(multi, &running);
      if (const auto* message = curl_multi_info_read(multi, &more)) result = message->data.result;
      else if (!done()) curl_multi_poll(multi, nullptr, 0, static_cast<int>(std::min(left, 60'000L)), nullptr);
    }
    return {};
  }

  Result<void> check_result() const {
    if (!result || *result == CURLE_OK) return {};
    curl_off_t connected = 0;  // the time at which the request could be sent
    curl_easy_getinfo(transfer.get(), CURLINFO_PRETRANSFER_TIME_T, &connected);
    return http_failed(kind_of(*result, connected > 0), *error ? error : curl_easy_strerror(*result));
  }

  static std::size_t take_header(const char* line, std::size_t, std::size_t size, State* state) {
    const bool is_last = std::string_view(line, size) == "\r\n" || std::string_view(line, size) == "\n";
    long status = 0;
    curl_easy_getinfo(state->transfer.get(), CURLINFO_RESPONSE_CODE, &status);
    if (is_last && status >= 200) state->has_head = true;
    state->headers_size += size;
    return state->headers_size > max_headers_size ? 0 : size;  // libcurl keeps every header, and 0 ends the transfer
  }

  static std::size_t take_body(const char* bytes, std::size_t, std::size_t size, State* state) {
    state->arrived.append(bytes, size);
    return size;
  }
};

HttpResponse::HttpResponse(std::unique_ptr<State> state) : state_(std::move(state)) {}
HttpResponse::HttpResponse(HttpResponse&&) noexcept = default;
HttpResponse& HttpResponse::operator=(HttpResponse&&) noexcept = default;
HttpResponse::~HttpResponse() = default;

int HttpResponse::status() const {
  long status = 0;
  curl_easy_getinfo(state_->transfer.get(), CURLINFO_RESPONSE_CODE, &status);
  return static_cast<int>(status);
}

std::optional<std::string_view> HttpResponse::header(std::string_view name) const {
  const std::string text(name);
  curl_header* found = nullptr;
  const auto find = [&](std::size_t index) {
    return curl_easy_header(state_->transfer.get(), text.c_str(), index, CURLH_HEADER, -1, &found) == CURLHE_OK;
  };
  if (!find(0) || !find(found->amount - 1)) return {};
  return found->value;
}

std::optional<std::uint64_t> HttpResponse::content_length() const {
  curl_off_t length = -1;
  curl_easy_getinfo(state_->transfer.get(), CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &length);
  if (length < 0) return {};
  return static_cast<std::uint64_t>(length);
}

Result<std::string_view> HttpResponse::read() {
  auto& state = *state_;
  state.given.clear();
  TRY(state.work_until([&] { return !state.arrived.empty(); }, state.request.limits.read));
  if (state.arrived.empty()) TRY(state.check_result());
  std::swap(state.given, state.arrived);
  return state.given;
}

Result<std::optional<std::string>> HttpResponse::read_all(std::size_t max_size) {
  std::string body;
  while (true) {
    TRY(const auto bytes, read());
    if (bytes.empty()) return body;
    if (bytes.size() > max_size - body.size()) return std::nullopt;
    body += bytes;
  }
}

Result<HttpResponse> send_request(HttpRequest request) {
  for (const auto& header : request.headers)
    if (has_control_character(header.name) || has_control_character(header.value))
      return http_failed(HttpFailure::other, "A header of the request holds a control character.");
  HttpResponse response(std::make_unique<HttpResponse::State>(std::move(request)));
  auto& state = *response.state_;
  if (const auto whole = state.request.limits.whole) state.end = Clock::now() + *whole;
  state.start();
  TRY(state.work_until([&] { return state.has_head; }, state.request.limits.head));
  if (!state.has_head) TRY(state.check_result());
  return response;
}

std::string_view describe_http_failure(HttpFailure kind) {
  switch (kind) {
    case HttpFailure::unreachable:
    case HttpFailure::timed_out:
      return "network unavailable";
    case HttpFailure::certificate:
      return "network unavailable (untrusted certificate)";
    default:
      return "request failed";
  }
}

}  // namespace hub
