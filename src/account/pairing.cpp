#include "account/pairing.hpp"

#include <algorithm>

#include "account/api_client.hpp"
#include "account/device_identity.hpp"
#include "account/fields.hpp"
#include "account/tokens.hpp"
#include "base/digest.hpp"
#include "base/one_of.hpp"
#include "base/text.hpp"
#include "base/uuid.hpp"

namespace hub {

struct DeviceAuthorizationWire {
  std::string device_code, user_code, verification_uri;
  std::optional<std::string> verification_uri_complete, expires_at;
  std::optional<std::uint64_t> expires_in, interval_seconds;
  static constexpr RecordRules rules{
      .array_form = true,
      .may_be_missing = {"verification_uri_complete", "expires_at", "expires_in", "interval_seconds"},
      .also = {{{"device_code", "device_code"},
                {"user_code", "user_code"},
                {"verification_uri", "verification_uri"},
                {"verification_uri_complete", "verification_uri_complete"},
                {"expires_at", "expires_at"},
                {"expires_in", "expires_in"},
                {"interval_seconds", "interval"}}}};
};
BOOST_DESCRIBE_STRUCT(DeviceAuthorizationWire, (),
                      (device_code, user_code, verification_uri, verification_uri_complete, expires_at, expires_in,
                       interval_seconds))

namespace {

constexpr ExchangeTexts authorization_texts{.unanswered = "Unable to request a device code",
                                            .expires = false,
                                            .refused = "device authorization",
                                            .invalid = "Device authorization response is invalid: "};
constexpr ExchangeTexts poll_texts{.unanswered = "Unable to poll the device authorization",
                                   .expires = false,
                                   .refused = "device token",
                                   .invalid = "Device token response is invalid: "};

std::string sha256_base64url(std::string_view text) {
  const auto digest = sha256(text);
  return encode_base64url(std::string(digest.begin(), digest.end()));
}

struct PendingDeviceAuthorization {
  std::string origin, code_verifier;
  Instant expires_at;
  bool lost_answer = false;  // to a poll, which may have completed the pairing on the service
  bool has_expired() const { return now() >= expires_at; }
};

/// Keyed by the digest of the device code, so that the code itself is not kept.
class PendingPairings {
 public:
  Result<void> remember(std::string_view device_code, PendingDeviceAuthorization pending) {
    const std::lock_guard lock(mutex_);
    std::erase_if(entries_, [](const auto& entry) { return entry.second.has_expired(); });
    if (entries_.size() >= 32) return fail("Too many device authorizations are pending. Try again shortly.");
    entries_[sha256_base64url(device_code)] = std::move(pending);
    return {};
  }

  std::optional<PendingDeviceAuthorization> find(std::string_view device_code) {
    const std::lock_guard lock(mutex_);
    const auto found = entries_.find(sha256_base64url(device_code));
    return found == entries_.end() ? std::nullopt : std::optional(found->second);
  }

  /// Ends the pairing that find() answered. False when it was cancelled, completed or has expired since.
  Result<bool> take(std::string_view device_code, const PendingDeviceAuthorization& seen) {
    const std::lock_guard lock(mutex_);
    const auto found = entries_.find(sha256_base64url(device_code));
    if (found == entries_.end()) return false;
    if (found->second.origin != seen.origin || found->second.code_verifier != seen.code_verifier)
      return fail("La demande de connexion a changé. Recommencez depuis Talvena Hub.");
    return !entries_.extract(found).mapped().has_expired();
  }

  void note_lost_answer(std::string_view device_code) {
    const std::lock_guard lock(mutex_);
    if (const auto found = entries_.find(sha256_base64url(device_code)); found != entries_.end())
      found->second.lost_answer = true;
  }

  void forget(std::string_view device_code) {
    const std::lock_guard lock(mutex_);
    entries_.erase(sha256_base64url(device_code));
  }

 private:
  std::mutex mutex_;
  std::map<std::string, PendingDeviceAuthorization> entries_;
};

PendingPairings& pending_pairings() {
  static auto& pairings = *new PendingPairings;
  return pairings;
}

struct PairingSite {
  Url url;
  std::string origin;  // the URL without final slashes: it is compared, and stored as the account's `baseUrl`
};

Result<PairingSite> pairing_site(std::string_view base_url) {
  TRY(auto url, parse_approved_account_origin(base_url, account_base_url_label));
  auto origin = url.text();
  origin.erase(origin.find_last_not_of('/') + 1);
  return PairingSite{std::move(url), std::move(origin)};
}

Result<std::string> validate_device_code(std::string_view text) {
  return validate_bounded_text_field(text, "device code", 512);
}

std::string new_code_verifier() { return random_uuid_digits() + random_uuid_digits(); }

Result<DeviceAuthorizationWire> request_device_code(const Url& site, std::string_view hub_version,
                                                    std::string_view code_verifier) {
  TRY(const auto device_name, read_computer_name());
  TRY(const auto version, validate_bounded_text_field(hub_version, "Hub version", 64));
  TRY(const auto key, get_reviewer_device_public_key(LostKey::replace));
  const Json body = Json::Object{{"codeChallenge", sha256_base64url(code_verifier)},
                                 {"codeChallengeMethod", "S256"},
                                 {"deviceKeyId", key.key_id},
                                 {"deviceName", device_name},
                                 {"devicePublicId", format_uuid(random_uuid())},
                                 {"devicePublicKeySpki", key.public_key_spki},
                                 {"deviceSignatureAlgorithm", key.signature_algorithm},
                                 {"hubVersion", version},
                                 {"platform", "windows"},  // fixed by the service's contract
                                 {"schemaVersion", "hub-device-authorization-1"}};
  const auto url = account_endpoint_url(site, "device-authorizations");
  return request_account_record<DeviceAuthorizationWire>({.method = "POST", .url = url, .body = write_record(body)},
                                                         authorization_texts);
}

PairingPollResult expired_pairing_status() {
  return {"expired", "Cette demande de connexion n’est plus active. Vous pouvez recommencer."};
}

Result<PairingPollResult> complete_device_pairing(std::string_view device_code,
                                                  const PendingDeviceAuthorization& pending, HttpResponse& response) {
  TRY(const auto answer, read_account_record<TokenWire>(response, poll_texts));
  TRY(validate_device_identity(answer.device.id));
  HubAccountMetadata account{.base_url = pending.origin,
                             .device_id = answer.device.id,
                             .device_label = answer.device.display_name,
                             .paired_at = now_rfc3339()};
  TRY(apply_account_user(account, answer.user));
  TRY(const auto session, session_of_tokens(answer, poll_texts.invalid));

  const std::lock_guard state_lock(account_state_lock());
  const std::lock_guard session_lock(account_session_lock());
  TRY(const bool is_still_wanted, pending_pairings().take(device_code, pending));
  if (!is_still_wanted) return expired_pairing_status();
  TRY(persist_account(account, session));
  return PairingPollResult{"connected", std::string(connected_message),
                           account_status_from_metadata(account, connected_message)};
}

Result<PairingPollResult> ask_for_tokens(const Url& site, const std::string& device_code,
                                         const PendingDeviceAuthorization& pending) {
  const Json body =
      Json::Object{{"codeVerifier", pending.code_verifier}, {"deviceCode", device_code}, {"grantType", "device_code"}};
  const auto url = account_endpoint_url(site, "token");
  const TokenExchange exchange;
  TRY(auto response,
      send_account_request({.method = "POST", .url = url, .body = write_record(body), .timeout = token_timeout},
                           poll_texts));
  if (!is_one_of(response.status(), {400, 403, 410, 428}))
    return complete_device_pairing(device_code, pending, response);
  TRY(const auto error, read_account_json_body(response));
  TRY(auto state, map_device_token_error(error, pending.lost_answer));
  if (state.status != "pending") pending_pairings().forget(device_code);
  return state;
}

}  // namespace

Result<Instant> resolve_device_code_expiry(const std::optional<std::string>& expires_at,
                                           std::optional<std::uint64_t> expires_in, Instant current) {
  const auto expiry = expires_at ? parse_rfc3339(*expires_at) : seconds_after(current, expires_in.value_or(600));
  if (!expiry) return fail("La durée de validité du code est incorrecte. Demandez un nouveau code.");
  if (*expiry <= current) return fail("Ce code a expiré. Demandez un nouveau code.");
  return *expiry;
}

Result<PairingPollResult> map_device_token_error(const Json& body, bool lost_answer) {
  const auto* const text = body.find<std::string>(body.find("code") ? "code" : "error");
  const auto code = text ? ascii_lower(*text) : "";
  if (code == "authorization_pending" || code == "slow_down")
    return PairingPollResult{"pending", "Validation en attente dans le navigateur."};
  if (code == "expired_device_code" || code == "expired_token" || (code == "invalid_device_code" && lost_answer))
    return PairingPollResult{"expired", "Le code d’appairage a expiré. Demandez un nouveau code."};
  if (code == "invalid_device_code" || code == "invalid_code_verifier" || code == "access_denied")
    return PairingPollResult{"denied", "La connexion n’a pas été autorisée. Vous pouvez recommencer."};
  return fail("La connexion à Talvena n’a pas pu être confirmée. Réessayez.");
}

Result<PairingStartResult> begin_hub_pairing(const BeginHubPairingRequest& request) {
  TRY(const auto site, pairing_site(request.base_url));
  const auto code_verifier = new_code_verifier();
  TRY(const auto answer, request_device_code(site.url, request.hub_version, code_verifier));

  TRY(const auto page, parse_approved_account_origin(answer.verification_uri, "verification URI"));
  PairingStartResult result{.verification_uri = page.text(),
                            .interval_seconds = std::clamp<std::uint64_t>(answer.interval_seconds.value_or(5), 2, 30)};
  if (const auto& complete = answer.verification_uri_complete) {
    TRY(const auto filled_page, parse_approved_account_origin(*complete, "complete verification URI"));
    result.verification_uri_complete = filled_page.text();
  }
  TRY(const auto expiry, resolve_device_code_expiry(answer.expires_at, answer.expires_in, now()));
  result.expires_at = format_rfc3339(expiry);
  TRY(result.device_code, validate_device_code(answer.device_code));
  TRY(result.user_code, validate_bounded_text_field(answer.user_code, "user code", 64));
  TRY(pending_pairings().remember(result.device_code, {site.origin, code_verifier, expiry}));
  return result;
}

Result<PairingPollResult> poll_hub_pairing(const PollHubPairingRequest& request) {
  TRY(const auto site, pairing_site(request.base_url));
  TRY(const auto device_code, validate_device_code(request.device_code));
  const auto pending = pending_pairings().find(device_code);
  if (!pending) return expired_pairing_status();
  if (pending->origin != site.origin) return fail("The pairing origin changed while authorization was pending.");
  if (pending->has_expired()) {
    pending_pairings().forget(device_code);
    return PairingPollResult{"expired", "Le code d’appairage a expiré."};
  }

  auto state = ask_for_tokens(site.url, device_code, *pending);
  if (!state) pending_pairings().note_lost_answer(device_code);
  return state;
}

Result<void> cancel_hub_pairing(const PollHubPairingRequest& request) {
  TRY(const auto site, pairing_site(request.base_url));
  TRY(const auto device_code, validate_device_code(request.device_code));
  if (const auto pending = pending_pairings().find(device_code); pending && pending->origin != site.origin)
    return fail("L’adresse de connexion a changé. Recommencez depuis Talvena Hub.");
  pending_pairings().forget(device_code);
  return {};
}

}  // namespace hub
