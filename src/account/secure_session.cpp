#include "account/secure_session.hpp"

#include <cerrno>
#include <cstring>

#include "platform/files.hpp"
#include "platform/secret_store.hpp"
#include "platform/user_folders.hpp"

namespace hub {
namespace {

constexpr std::size_t max_session_size = 2560;

Result<SecretPlace> session_place() {
  TRY(auto folder, resolve_hub_account_folder());
  return SecretPlace{std::move(folder), "session", "Talvena Hub/production-account-session"};
}

std::string pairing_of(const HubAccountMetadata& account) { return account.device_id + '\n' + account.paired_at; }

}  // namespace

Result<CredentialSession> read_secure_hub_session(const HubAccountMetadata& account) {
  TRY(const auto place, session_place());
  const auto text = read_secret(place, pairing_of(account));
  if (!text && !is_secret_invalid(text.error()))
    return std::unexpected(Failure{"Secure Hub session is not available in Windows Credential Manager.",
                                   is_not_found(text.error()) ? ENOENT : ENOKEY});
  auto session = parse_record<CredentialSession>(text.value_or(""));
  if (!session) return fail("Secure Hub session is invalid. Reconnect this device.");
  return session;
}

bool is_session_unreachable(const Failure& failure) { return failure.system_code == ENOKEY; }

Result<void> write_secure_hub_session(const HubAccountMetadata& account, const CredentialSession& session) {
  TRY(const auto place, session_place());
  auto text = write_record(session);
  if (text.size() > max_session_size) return fail("Secure Hub session exceeds the Windows credential limit.");
  auto written = write_secret(place, text, pairing_of(account));
  explicit_bzero(text.data(), text.size());
  if (!written && !is_disk_full(written.error()))
    written.error().message = "Windows Credential Manager refused the Hub session.";
  return written;
}

Result<void> persist_account(const HubAccountMetadata& account, const CredentialSession& session) {
  TRY(write_secure_hub_session(account, session));
  return write_hub_account_metadata(account);
}

Result<void> delete_secure_hub_session() {
  TRY(const auto place, session_place());
  if (!remove_secret(place)) return fail("Unable to remove the Hub session from Windows Credential Manager.");
  return {};
}

}  // namespace hub
