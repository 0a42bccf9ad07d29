#include "account/download_policy.hpp"

#include <algorithm>
#include <array>

#include "account/fields.hpp"
#include "account/session.hpp"
#include "base/digest.hpp"
#include "base/one_of.hpp"
#include "base/settings.hpp"
#include "base/text.hpp"
#include "base/uuid.hpp"

namespace hub {
namespace {

using namespace std::chrono;

constexpr std::string_view objects_route = "/api/v2/creator/objects/";
constexpr std::string_view invalid_ticket = "Talvena returned an invalid public download ticket.";
constexpr std::uint64_t max_ticket_lifetime = 120;

/// packages/UUID/UUID/SHA256.tvpkg
Result<std::string> object_path_of(const Url& signed_url, std::string_view sha256) {
  if (!signed_url.path.starts_with(objects_route) || signed_url.path == objects_route)
    return fail("The signed package has no supported download broker route.");
  auto path = signed_url.path.substr(objects_route.size());
  const fs::path segments(path);
  const auto version = segments.parent_path().filename().string();
  const auto addon = segments.parent_path().parent_path().filename().string();
  if (signed_url.query || signed_url.fragment || !parse_uuid(addon) || !parse_uuid(version) ||
      path != fmt::format("packages/{}/{}/{}.tvpkg", addon, version, sha256))
    return fail("The signed package download identity is invalid.");
  return path;
}

bool is_ticket_address(const Url& url, std::string_view object_path) {
  return url.scheme == "https" && url.host == settings::packages_host && url.port == 443 && url.user.empty() &&
         url.password.empty() && !url.fragment && url.query && url.path == fmt::format("/{}", object_path);
}

bool is_ticket_signature(std::string_view text) {
  constexpr std::string_view prefix = "HS256HUB2-";
  return text.starts_with(prefix) && decode_base64url(text.substr(prefix.size())).value_or("").size() == 32;
}

/// The ticket's expiry in Unix seconds; nothing unless its query is exactly that of this package and this policy.
std::optional<std::uint64_t> read_ticket_query(std::string_view query, std::string_view sha256, std::uint64_t size,
                                               const PolicyResponse& response) {
  auto parameters = parse_query(query);
  if (!parameters || parameters->size() != 8) return {};
  auto& given = *parameters;
  const auto& policy = response.download_policy;
  const bool fits = is_ticket_signature(given["signature"]) && given["sha256"] == sha256 &&
                    parse_decimal(given["bytes"]) == size && given["subject"] == response.download_subject &&
                    given["tier"] == policy.tier &&
                    parse_decimal(given["maxBytesPerSecond"]) == policy.max_bytes_per_second &&
                    parse_decimal(given["maxConcurrentDownloads"]) == policy.max_concurrent_downloads;
  return fits ? parse_decimal(given["expires"]) : std::nullopt;
}

Result<HttpResponse> send_download_request(const DownloadAccountContext& context, AccountRequest request,
                                           const ExchangeTexts& texts) {
  return context.session ? send_account_request(*context.session, std::move(request), texts)
                         : send_account_request(std::move(request), texts);
}

Result<void> ensure_context_unchanged(const DownloadAccountContext& context) {
  return ensure_account_unchanged(context.session ? std::optional(context.session->metadata) : std::nullopt);
}

}  // namespace

Result<PolicyResponse> fetch_download_policy(std::stop_token cancelled) {
  constexpr ExchangeTexts texts{.unanswered = "Download policy unavailable",
                                .refused = "download policy",
                                .invalid = "Talvena returned an invalid download policy response."};
  TRY(const auto context, resolve_download_account_context(cancelled));
  const auto url = account_endpoint_url(context.origin, "download-policy");
  TRY(auto response, send_download_request(context, {.url = url, .cancelled = cancelled}, texts));
  TRY(auto policy, read_account_record<PolicyResponse>(response, texts));
  TRY(validate_download_policy(policy));
  if (context.session && policy.download_policy.tier == "guest")
    return fail("Talvena did not confirm the connected download account.");
  TRY(ensure_context_unchanged(context));
  return policy;
}

Result<void> validate_download_policy(const PolicyResponse& policy) {
  const std::array<DownloadPolicy, 3> tiers{{{"guest", 1'500'000, 1}, {"member", 3'000'000, 1}, {"korva", 0, 0}}};
  if (!is_one_of(policy.download_policy, tiers)) return fail("Talvena returned an invalid download policy.");
  const auto& subject = policy.download_subject;
  const bool subject_fits = policy.download_policy.tier == "guest"
                                ? subject == "guest"
                                : subject.starts_with("m-") && is_sha256_hex(ascii_lower(subject.substr(2)));
  if (policy.schema_version != "hub-download-policy-1" || !subject_fits)
    return fail("Talvena returned an invalid download identity.");
  return {};
}

Result<PublicDownloadTicket> request_download_ticket(const Url& signed_url, std::string_view sha256, std::uint64_t size,
                                                     const PolicyResponse& policy, std::stop_token cancelled) {
  TRY(const auto object_path, object_path_of(signed_url, sha256));
  TRY(const auto context, resolve_download_account_context(cancelled));
  const auto broker = context.origin.with_path(fmt::format("/hub-broker{}{}", objects_route, object_path));
  TRY(auto response, send_download_request(context, {.url = broker, .cancelled = cancelled},
                                           {.unanswered = "Download ticket unavailable"}));
  if (response.status() == 401)
    return is_web_page(response) ? fail("Talvena download broker returned a web page.") : fail_authorization_expired();
  if (response.status() != 307) return fail("Talvena download broker returned HTTP {}.", response.status());
  const auto location = redirect_location(response);
  if (!location) return fail("Talvena download broker returned no ticket.");
  TRY(const auto current, check_server_clock_skew(response.header("Date"), now()));
  TRY(auto ticket, parse_public_download_ticket(*location, object_path, sha256, size, policy, current));
  TRY(ensure_context_unchanged(context));
  return ticket;
}

Result<PublicDownloadTicket> parse_public_download_ticket(std::string_view text, std::string_view object_path,
                                                          std::string_view sha256, std::uint64_t size,
                                                          const PolicyResponse& policy, Instant current) {
  TRY(validate_download_policy(policy));
  const auto url = parse_url(text);
  const auto expires =
      url && is_ticket_address(*url, object_path) ? read_ticket_query(*url->query, sha256, size, policy) : std::nullopt;
  if (!expires) return fail("{}", invalid_ticket);
  const auto unix_seconds = unix_milliseconds(std::max(current, Instant())) / 1000;
  if (*expires <= unix_seconds) return fail("hub-download-ticket-expired: {} The ticket has expired.", invalid_ticket);
  if (*expires > unix_seconds + max_ticket_lifetime)
    return fail("hub-download-ticket-ttl-invalid: {} Its lifetime exceeds the permitted 120 seconds.", invalid_ticket);
  return PublicDownloadTicket{*url};
}

Result<Instant> check_server_clock_skew(std::optional<std::string_view> date, Instant local) {
  if (!date) return local;
  const auto server = parse_http_date(*date);
  if (!server) return fail("hub-download-ticket-invalid-date: Talvena returned an invalid download ticket date.");
  if (std::min(*server, local) < Instant() || abs(*server - floor<seconds>(local)) > clock_tolerance)
    return fail(
        "hub-clock-out-of-sync: Windows time differs from Talvena by more than five minutes. Synchronize the Windows "
        "clock and retry.");
  return *server;
}

}  // namespace hub
