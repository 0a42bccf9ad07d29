#include "downloads/package_download.hpp"

#include <algorithm>

#include "account/api_client.hpp"
#include "downloads/transfer_slots.hpp"
#include "operations/download_controls.hpp"
#include "platform/http_status.hpp"
#include "platform/jobs.hpp"
#include "reviewer_channel/tickets.hpp"

namespace hub {
namespace {

using namespace std::chrono_literals;

constexpr int max_attempts = 3, max_redirects = 3;
constexpr auto retry_delay = 600ms;  // times the number of the failed attempt
constexpr std::string_view longest_retry_after = "30";
constexpr std::string_view zip_signature = "PK\x03\x04";
constexpr HttpLimits download_limits{.connect = 30s, .head = 30s, .read = 30s};

/// A plain Failure, as TRY passes it on, ends the download.
struct AttemptFailure : Failure {
  AttemptFailure(Failure cause, ResponseVerdict::Action next_action = ResponseVerdict::give_up)
      : Failure(std::move(cause)), next(next_action) {}
  ResponseVerdict::Action next;
  std::chrono::seconds retry_after{};
};
template <class T>
using Attempt = std::expected<T, AttemptFailure>;

std::unexpected<AttemptFailure> retryable(std::string message) {
  return std::unexpected(AttemptFailure({std::move(message)}, ResponseVerdict::retry));
}

Result<void> wait_before_retry(std::chrono::milliseconds duration, InstallProgressReporter& reporter) {
  sleep_until(std::chrono::steady_clock::now() + duration, reporter.stop_token());
  return stop_if_operation_cancelled(reporter);
}

/// A Location header as an absolute URL (RFC 3986, section 5.2); parsing it removes the dot segments.
std::string resolve_location(const Url& base, std::string_view location) {
  const auto first = location.find_first_of(":/?#");
  if (first != location.npos && location[first] == ':') return std::string(location);
  if (location.starts_with("//")) return fmt::format("{}:{}", base.scheme, location);
  const auto kept = location.starts_with('/')   ? 0
                    : location.starts_with('?') ? base.path.size()
                                                : base.path.rfind('/') + 1;
  return fmt::format("{}{}{}", base.origin(), base.path.substr(0, kept), location);
}

Result<Url> follow_private_redirect(const Url& from, const HttpResponse& response) {
  const auto location = redirect_location(response);
  if (!location) return fail("Package redirect has no valid Location.");
  const auto target = resolve_location(from, *location);
  if (!parse_url(target)) return fail("Package redirect URL is invalid.");
  return check_private_candidate_url(target);
}

Result<HttpResponse> request_bytes(Url url, std::uint64_t offset, std::stop_token interrupted) {
  HttpRequest request{.url = std::move(url), .limits = download_limits, .cancelled = interrupted};
  if (offset) request.headers.push_back({"Range", fmt::format("bytes={}-", offset)});
  return send_request(std::move(request));
}

/// Stopped by whichever comes first, a cancellation or a pause.
class Interruption {
 public:
  Interruption(std::stop_token cancelled, std::stop_token paused)
      : on_cancel_(cancelled, Stop{source_}), on_pause_(paused, Stop{source_}) {}
  std::stop_token token() const { return source_.get_token(); }

 private:
  struct Stop {
    std::stop_source source;
    void operator()() { source.request_stop(); }
  };
  std::stop_source source_;
  std::stop_callback<Stop> on_cancel_, on_pause_;
};

class RunningDownload {
 public:
  RunningDownload(const PackageDownload& download, Url url, InstallProgressReporter& reporter)
      : download_(download), url_(std::move(url)), reporter_(reporter) {}

  Result<std::uint64_t> run() {
    if (is_complete()) return report_complete();
    ignore(take_slot(), "the first attempt asks again");
    TRY(const auto control, register_download_control(reporter_.operation_id()));
    for (int attempt = 1;;) {
      if (is_download_paused(reporter_.operation_id())) slot_.reset();
      TRY(check_cancelled_or_wait_while_paused(reporter_));
      if (is_complete()) return report_complete();

      const Interruption interruption(reporter_.stop_token(), control.pause_token());
      const auto size = run_attempt(attempt, interruption.token());
      if (size) return *size;
      if (interruption.token().stop_requested()) continue;

      const auto& failure = size.error();
      if (failure.next == ResponseVerdict::wait_for_server) {
        report_queued(reporter_, partial_size());
        slot_.reset();
        TRY(wait_before_retry(failure.retry_after, reporter_));
      } else if (failure.next == ResponseVerdict::retry && attempt < max_attempts) {
        report(16, "Retry telechargement", partial_size());
        TRY(wait_before_retry(attempt++ * retry_delay, reporter_));
      } else {
        return std::unexpected<Failure>(failure);
      }
    }
  }

 private:
  Result<void> take_slot() {
    if (slot_ || download_.private_ticket) return {};
    TRY(auto slot, acquire_account_download_slot(reporter_));
    slot_.emplace(std::move(slot));
    return {};
  }

  Attempt<std::uint64_t> run_attempt(int attempt, std::stop_token interrupted) {
    if (const auto taken = take_slot(); !taken) return retryable(taken.error().message);
    auto offset = partial_size();
    if (offset > transfer_limit) {
      discard_partial();
      return fail("Partial download exceeds the Hub transfer limit.");
    }
    report(14,
           offset         ? fmt::format("Reprise telechargement ({}/{})", attempt, max_attempts)
           : attempt == 1 ? "Connexion au serveur"
                          : fmt::format("Nouvelle tentative ({}/{})", attempt, max_attempts),
           offset);
    const bool is_private = download_.private_ticket;
    TRY(auto response, is_private ? request_private(offset, interrupted) : request_public(offset, interrupted));

    const auto total = download_.identity.byte_size;
    const auto verdict = judge_package_response(
        {response.status(), response.content_length(), response.header("Content-Range").value_or("")}, offset, total,
        is_private);
    if (verdict.action != ResponseVerdict::receive) {
      if (verdict.discards_partial) discard_partial();
      AttemptFailure failure({verdict.failure}, verdict.action);
      failure.retry_after = parse_retry_after_seconds(response.header("Retry-After").value_or(longest_retry_after));
      return std::unexpected(failure);
    }
    const auto length = response.content_length();
    PacedResponseReader reader{.response = std::move(response),
                               .interrupted = interrupted,
                               .pacing = {.rate = slot_ ? slot_->policy.download_policy.max_bytes_per_second : 0},
                               .history = download_.history};
    if (offset == 0 || verdict.discards_partial) {
      const auto beginning = reader.peek();
      if (!beginning)
        return retryable(fmt::format("Unable to read {}: {}", download_.texts.label, beginning.error().message));
      // A captive portal or a maintenance page may answer 200 without a length.
      if (!beginning->starts_with(zip_signature))
        return retryable("Another page answered for the package: the package connection was interrupted.");
    }
    if (verdict.discards_partial) {
      discard_partial();
      offset = 0;
      report(16, "Serveur sans reprise, redemarrage", 0, length);
    }

    const auto size =
        stream_transfer_to_file(std::move(reader), {download_.file, offset, total, download_.texts}, reporter_);
    if (!size) return retryable(size.error().message);
    return *size;
  }

  Attempt<HttpResponse> request_public(std::uint64_t offset, std::stop_token interrupted) {
    const auto& [sha256, byte_size] = download_.identity;
    auto ticket = request_download_ticket(url_, sha256, byte_size, slot_->policy, interrupted);
    if (!ticket) {
      slot_.reset();  // the policy may be outdated: the user can link or leave an account meanwhile
      return retryable(ticket.error().message);
    }
    auto response = request_bytes(std::move(ticket->url), offset, interrupted);
    if (!response) return retryable("Public package download failed before a response was received.");
    return *std::move(response);
  }

  Attempt<HttpResponse> request_private(std::uint64_t offset, std::stop_token interrupted) {
    TRY(auto url, renew_reviewer_download_ticket(*download_.private_ticket, interrupted));
    for (int followed = 0;; ++followed) {
      auto response = request_bytes(url, offset, interrupted);
      if (!response) return retryable("Private reviewer download failed before a response was received.");
      if (response->status() / 100 != 3) return *std::move(response);
      if (followed == max_redirects) return retryable("Package download exceeded the trusted redirect limit.");
      auto next = follow_private_redirect(url, *response);
      if (!next) return retryable(next.error().message);
      url = *std::move(next);
    }
  }

  std::uint64_t partial_size() const { return regular_file_size(download_.file); }

  /// After a crash or a cancellation during the verification. A range request would be answered with 416, which would
  /// cost the whole file.
  bool is_complete() const {
    const auto size = partial_size();
    return size > 0 && size == download_.identity.byte_size;
  }

  std::uint64_t report_complete() {
    const auto size = download_.identity.byte_size;
    report(58, download_.texts.ended, size, size);
    return size;
  }

  void discard_partial() const { ignore(remove_file(download_.file), "if it stays, the digest decides about it"); }

  void report(std::uint64_t progress, std::string message, std::uint64_t bytes,
              std::optional<std::uint64_t> total = {}) {
    emit_install_progress(reporter_, {.stage = "download",
                                      .progress = progress,
                                      .message = std::move(message),
                                      .bytes_processed = bytes,
                                      .total_bytes = total,
                                      .cache_hit = false});
  }

  const PackageDownload& download_;
  const Url url_;
  InstallProgressReporter& reporter_;
  std::optional<AccountDownloadSlot> slot_;
};

}  // namespace

Result<std::uint64_t> download_package_archive(const PackageDownload& download, InstallProgressReporter& reporter) {
  TRY(auto url, download.private_ticket ? check_private_candidate_url(download.url)
                                        : parse_production_https_url(download.url, "package download"));
  return RunningDownload(download, std::move(url), reporter).run();
}

ResponseVerdict judge_package_response(const ResponseHead& head, std::uint64_t offset, std::uint64_t signed_size,
                                       bool is_private) {
  using enum ResponseVerdict::Action;
  const int status = head.status;
  if (status / 100 == 3) return {retry, "The public package server returned an unexpected redirect."};
  if (status == 416 && offset) return {retry, "Remote package refused partial resume; restarting download.", true};
  if (!is_private && (status == 401 || status == 403))
    return {give_up, fmt::format("Public package authorization was refused: HTTP {}.", status)};
  if (!is_private && status == 429) return {wait_for_server};
  if (status / 100 != 2)
    return {retry, fmt::format("Package download returned an error: {} {}.", status, http_reason_phrase(status))};

  const bool resumes = offset && status == 206;
  if (resumes && !head.content_range.starts_with(fmt::format("bytes {}-", offset)))
    return {retry, "Remote package returned an invalid resume range.", true};
  // Before the file is given up: a 200 of another size is some error page, and no reason to lose what has arrived.
  if (const auto size = head.content_length.value_or(0) + (resumes ? offset : 0);
      head.content_length && size != signed_size)
    return {retry, is_private ? fmt::format("Private candidate size mismatch. Expected {}, got {}.", signed_size, size)
                              : "The public package response does not match its signed size."};
  if (signed_size > transfer_limit)
    return {retry, fmt::format("Package download exceeds the {} byte transfer limit.", transfer_limit), true};
  return {.action = receive, .discards_partial = offset && !resumes};
}

std::chrono::seconds parse_retry_after_seconds(std::string_view header) {
  if (header.starts_with('+')) header.remove_prefix(1);
  return std::chrono::seconds(std::clamp<std::uint64_t>(parse_decimal(header).value_or(1), 1, 30));
}

}  // namespace hub
