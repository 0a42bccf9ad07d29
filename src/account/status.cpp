#include "account/status.hpp"

#include "account/session.hpp"
#include "account/tokens.hpp"
#include "base/one_of.hpp"
#include "base/text.hpp"

namespace hub {

struct AccountDeviceWire {
  TokenDeviceWire device;
  std::optional<HubAccountUser> user;
  static constexpr RecordRules rules{.array_form = true, .may_be_missing = {"user"}};
};
BOOST_DESCRIBE_STRUCT(AccountDeviceWire, (), (device, user))

struct RevocationResponseWire {
  std::string status, device_id;
  static constexpr RecordRules rules{.array_form = true};
};
BOOST_DESCRIBE_STRUCT(RevocationResponseWire, (), (status, device_id))

namespace {

HubAccountStatus disconnected_account_status(std::string message) {
  return {.status = "disconnected", .message = std::move(message)};
}

HubAccountStatus must_reconnect(HubAccountMetadata account, std::string_view message) {
  mark_metadata_unauthorized(account);
  return account_status_from_metadata(account, message);
}

/// Not marked: the keyring may be unlocked later, and until then nobody is a guest.
HubAccountStatus session_out_of_reach(const HubAccountMetadata& account, std::string_view message) {
  auto status = account_status_from_metadata(account, message);
  status.status = "error";
  status.user.reset();
  return status;
}

HubAccountStatus status_after_failed_check(const HubAccountMetadata& account, const Failure& failure) {
  if (is_authorization_expired(failure)) {
    ignore(mark_account_unauthorized(account), "the service will refuse the next check too");
    return must_reconnect(account, reconnect_message);
  }
  const auto stored = read_hub_account_metadata().value_or(std::nullopt);
  return account_status_from_metadata(stored && same_account_binding(*stored, account) ? *stored : account,
                                      "Compte mémorisé sur cet appareil. Vérification en ligne indisponible.");
}

HubAccountStatus status_without_session(const SessionFailure& failure) {
  if (failure.cause == SessionFailure::not_paired) return disconnected_account_status("Aucun compte Talvena relié.");
  if (!failure.metadata) return {.status = "error", .message = "Les métadonnées du compte sont illisibles."};
  if (!failure.has_no_tokens()) return status_after_failed_check(*failure.metadata, failure);
  constexpr std::string_view message = "La session sécurisée est absente. Reconnectez cet appareil.";
  return failure.cause == SessionFailure::session_lost ? must_reconnect(*failure.metadata, message)
                                                       : session_out_of_reach(*failure.metadata, message);
}

Result<AccountDeviceWire> fetch_linked_device(const AccountSession& session) {
  constexpr ExchangeTexts texts{.unanswered = "Unable to verify the linked account",
                                .expires = false,
                                .refused = "linked account",
                                .invalid = "Linked account response is invalid: "};
  TRY(const auto url, device_endpoint_url(session.metadata));
  TRY(auto response, send_device_request(session, {.url = url}, texts));
  if (response.status() == 410 && !is_web_page(response)) return fail_authorization_expired();
  return read_account_record<AccountDeviceWire>(response, texts);
}

Result<void> check_linked_device_response(HubAccountMetadata& account, const AccountDeviceWire& answer) {
  if (answer.device.id != account.device_id) return fail_authorization_expired();
  const auto label = trim_white_space(answer.device.display_name);
  if (character_count(label) > 100 || has_control_character(label)) return fail("Talvena device name is invalid.");
  account.device_label = label;
  return apply_account_user(account, answer.user);
}

/// The account as it is stored after the service has confirmed it.
Result<HubAccountMetadata> check_linked_device(const AccountSession& session) {
  TRY(const auto answer, fetch_linked_device(session));
  const std::lock_guard lock(account_session_lock());
  TRY(auto account, read_hub_account_metadata());
  if (!account || is_unauthorized(*account) || !same_account_binding(*account, session.metadata))
    return fail_authorization_expired();
  TRY(check_linked_device_response(*account, answer));
  TRY(write_hub_account_metadata(*account));
  return *std::move(account);
}

std::unexpected<Failure> cannot_revoke(const SessionFailure& failure) {
  if (failure.cause == SessionFailure::metadata_unreadable) return std::unexpected<Failure>(failure);
  if (failure.has_no_tokens())
    return fail("La session sécurisée est absente. Révoquez cet appareil depuis Ma bibliothèque.");
  return fail("{}", localize_account_error(failure));
}

Result<void> revoke_device(const AccountSession& session) {
  constexpr ExchangeTexts texts{.unanswered = "Unable to revoke the Hub device",
                                .refused = "device revocation",
                                .invalid = "Device revocation response is invalid: "};
  TRY(const auto url, device_endpoint_url(session.metadata));
  TRY(auto response, send_account_request(session, {.method = "DELETE", .url = url}, texts));
  if (is_one_of(response.status(), {401, 403}))
    return fail("La session n’autorise plus la révocation. Utilisez Ma bibliothèque sur Talvena.");
  TRY(const auto answer, read_account_record<RevocationResponseWire>(response, texts));
  if (answer.status != "revoked" || answer.device_id != session.metadata.device_id)
    return fail("Talvena returned an inconsistent device revocation acknowledgement.");
  return {};
}

}  // namespace

HubAccountStatus account_status_from_metadata(const HubAccountMetadata& account, std::string_view message) {
  return {.status = is_unauthorized(account) ? "error" : "connected",
          .message = std::string(message),
          .base_url = account.base_url,
          .device_id = account.device_id,
          .device_label = account.device_label,
          .user = is_unauthorized(account) ? std::nullopt : account.user,
          .paired_at = account.paired_at,
          .last_sync_at = account.last_sync_at,
          .last_sync_status = account.last_sync_status,
          .next_sequence = account.next_sequence};
}

HubAccountStatus get_hub_account_status() {
  const std::lock_guard lock(account_state_lock());
  const auto session = refresh_hub_account_session();
  if (!session) return status_without_session(session.error());
  const auto checked = check_linked_device(*session);
  if (!checked) return status_after_failed_check(session->metadata, checked.error());
  return account_status_from_metadata(*checked, connected_message);
}

Result<HubAccountStatus> disconnect_hub_account() {
  const std::lock_guard lock(account_state_lock());
  const auto session = refresh_hub_account_session();
  if (!session && !session.error().leaves_a_guest()) return cannot_revoke(session.error());
  const auto revoked = session ? revoke_device(*session) : Result<void>();
  if (!revoked && !ensure_account_unchanged(std::nullopt)) return std::unexpected(revoked.error());
  TRY(remove_local_account());  // without an account too: tokens may have outlived theirs
  if (!session && session.error().cause == SessionFailure::not_paired)
    return disconnected_account_status("Aucun appareil Talvena n’était relié.");
  return disconnected_account_status(
      session && revoked
          ? "Le compte Talvena a été déconnecté sur ce PC. Les add-ons installés sont conservés."
          : "Ce PC a oublié le compte Talvena. « Ma bibliothèque » peut encore l’afficher : retirez-le sur Talvena.");
}

}  // namespace hub
