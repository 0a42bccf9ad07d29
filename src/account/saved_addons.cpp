#include "account/saved_addons.hpp"

#include <algorithm>
#include <set>

#include "base/settings.hpp"
#include "base/uuid.hpp"

namespace hub {

struct SavedAddonsWire {
  std::string schema_version;
  std::vector<std::string> addon_ids;
};
BOOST_DESCRIBE_STRUCT(SavedAddonsWire, (), (schema_version, addon_ids))

namespace {

Result<void> validate_saved_addon_ids(const std::vector<std::string>& ids) {
  if (ids.size() > 500 || !std::ranges::all_of(ids, is_canonical_uuid_text))
    return fail("Invalid saved add-on identities.");
  return {};
}

AccountRequest request_for(const Url& origin, const std::vector<std::string>& ids, SavedAddonsMode mode) {
  if (mode == SavedAddonsMode::query) {
    const Json body = Json::Object{{"addonIds", Json::Array(ids.begin(), ids.end())}};
    return {.method = "POST", .url = account_endpoint_url(origin, "saved-addons/query"), .body = write_record(body)};
  }
  const Json body = Json::Object{{"addonId", ids.front()}, {"enabled", mode == SavedAddonsMode::add}};
  return {.method = "PUT", .url = account_endpoint_url(origin, "saved-addons"), .body = write_record(body)};
}

}  // namespace

Result<std::vector<std::string>> send_saved_addons_request(const std::vector<std::string>& ids, SavedAddonsMode mode) {
  TRY(validate_saved_addon_ids(ids));
  if (mode != SavedAddonsMode::query && ids.size() != 1) return fail("Choose one public add-on.");
  TRY(const auto session, refresh_hub_account_session());
  TRY(const auto origin, parse_approved_account_origin(session.metadata.base_url, "Saved add-on origin"));
  if (origin.host != settings::staging_host) return fail("Saved add-ons are available on staging only.");
  return exchange_saved_addons(origin, session, ids, mode);
}

Result<std::vector<std::string>> exchange_saved_addons(const Url& origin, const AccountSession& session,
                                                       const std::vector<std::string>& ids, SavedAddonsMode mode) {
  constexpr ExchangeTexts texts{.unanswered = "Saved add-ons are unavailable offline.",
                                .special = {409, "Your saved list has reached its limit. Remove an item on Talvena."},
                                .refused = "Saved add-ons are temporarily unavailable. Try again."};
  TRY(auto data, request_account_record<Json>(session, request_for(origin, ids, mode), texts));
  TRY(ensure_account_unchanged(session.metadata));

  auto answer = read_record<SavedAddonsWire>(std::move(data));
  if (!answer || answer->schema_version != "hub-saved-addons-1") return fail("Invalid saved add-on response.");
  TRY(validate_saved_addon_ids(answer->addon_ids));
  std::set<std::string> unanswered(ids.begin(), ids.end());
  for (const auto& id : answer->addon_ids)
    if (unanswered.erase(id) == 0) return fail("Saved add-on response does not match the request.");
  return std::move(answer->addon_ids);
}

}  // namespace hub
