#pragma once
// How fast and how much the service lets this PC download, and the short-lived tickets for public packages. Nothing is
// cached, and nothing retried here.

#include <stop_token>

#include "base/record.hpp"
#include "base/time.hpp"
#include "base/url.hpp"

namespace hub {

struct DownloadPolicy {
  std::string tier;
  std::uint64_t max_bytes_per_second = 0;      // 0: no limit
  std::uint64_t max_concurrent_downloads = 0;  // 0: no limit
  bool operator==(const DownloadPolicy&) const = default;
  static constexpr RecordRules rules{.closed = true, .array_form = true};
};
BOOST_DESCRIBE_STRUCT(DownloadPolicy, (), (tier, max_bytes_per_second, max_concurrent_downloads))

struct PolicyResponse {
  std::string schema_version;
  DownloadPolicy download_policy;
  std::string download_subject;  // "guest", or a digest that stands for the user
  bool operator==(const PolicyResponse&) const = default;
  static constexpr RecordRules rules{.closed = true, .array_form = true};
};
BOOST_DESCRIBE_STRUCT(PolicyResponse, (), (schema_version, download_policy, download_subject))

/// The validated policy of the paired account, or of a guest.
Result<PolicyResponse> fetch_download_policy(std::stop_token cancelled = {});
Result<void> validate_download_policy(const PolicyResponse& policy);

struct PublicDownloadTicket {
  Url url;  // its query is a credential: never log it
};

/// A ticket for one attempt to download the package that the catalogue signed.
Result<PublicDownloadTicket> request_download_ticket(const Url& signed_url, std::string_view sha256, std::uint64_t size,
                                                     const PolicyResponse& policy, std::stop_token cancelled = {});

/// Checks the form of the signature only: its value is for the package host to verify.
Result<PublicDownloadTicket> parse_public_download_ticket(std::string_view url, std::string_view object_path,
                                                          std::string_view sha256, std::uint64_t size,
                                                          const PolicyResponse& policy, Instant current);

/// The time by which to judge a ticket: that of the answer's Date header, or the local one without it.
Result<Instant> check_server_clock_skew(std::optional<std::string_view> date, Instant local);

}  // namespace hub
