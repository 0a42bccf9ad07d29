#pragma once
// The one signed document that names the newest Hub and its installer. Nothing is cached: every step of an update
// fetches and verifies it again, and trusts nothing else.

#include "base/record.hpp"
#include "base/time.hpp"
#include "platform/http_client.hpp"

namespace hub {

inline constexpr RecordRules update_record_rules{.closed = true, .array_form = true};

struct Installer {
  std::string file_name, download_url;
  std::uint64_t size_bytes = 0;
  std::string sha256;
  static constexpr RecordRules rules = update_record_rules;
};
BOOST_DESCRIBE_STRUCT(Installer, (), (file_name, download_url, size_bytes, sha256))

struct Release {
  std::string app_id, channel, version, platform, published_at, expires_at;
  Installer installer;
  static constexpr RecordRules rules = update_record_rules;
};
BOOST_DESCRIBE_STRUCT(Release, (), (app_id, channel, version, platform, published_at, expires_at, installer))

inline constexpr HttpLimits update_http_limits{.head = std::chrono::seconds(120), .read = std::chrono::seconds(120)};

/// Only plain HTTPS addresses on the maker's web host, spelled in their normal form.
Result<Url> check_pinned_release_origin(std::string_view text);

/// The publication's release, which must be newer than the running Hub.
Result<Release> fetch_newer_hub_release(std::stop_token cancelled = {});

/// The command: describes the published release, newer or not.
Result<Json> check_verified_hub_update();

}  // namespace hub
