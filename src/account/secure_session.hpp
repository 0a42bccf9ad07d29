#pragma once
// The paired device's tokens, encrypted beside account.json. They open only for the pairing that they were issued to,
// so a crash between the two files' writes never leaves one account with another's tokens.
//
// Callers hold the session lock.

#include "account/account_file.hpp"

namespace hub {

struct CredentialSession {
  std::string access_token, refresh_token, access_token_expires_at;
};
BOOST_DESCRIBE_STRUCT(CredentialSession, (), (access_token, refresh_token, access_token_expires_at))

Result<CredentialSession> read_secure_hub_session(const HubAccountMetadata& account);
/// The tokens may well be intact: their key or their file cannot be reached just now.
bool is_session_unreachable(const Failure& failure);

/// A failure leaves the previous tokens.
Result<void> write_secure_hub_session(const HubAccountMetadata& account, const CredentialSession& session);

/// The tokens, then account.json.
Result<void> persist_account(const HubAccountMetadata& account, const CredentialSession& session);

Result<void> delete_secure_hub_session();

}  // namespace hub
