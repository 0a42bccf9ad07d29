#pragma once
// account.json: all that is known of the paired account and is not secret. A PC is paired exactly while the file
// exists. It is replaced in one durable step, and a damaged one is reported, never repaired.

#include <mutex>

#include "base/record.hpp"

namespace hub {

/// The code and the message of a failure that means: this PC must be paired again. The page matches the text.
inline constexpr std::string_view authorization_expired = "hub-account-authorization-expired";
inline std::unexpected<Failure> fail_authorization_expired() { return refuse(authorization_expired); }
inline bool is_authorization_expired(const Failure& failure) { return failure.code == authorization_expired; }

inline constexpr std::string_view account_schema = "talvena-hub-account-1";
inline constexpr std::string_view reconnect_message = "Le compte doit être reconnecté.";

struct HubAccountUser {
  std::uint64_t id = 0;
  std::string username, name, email;
  static constexpr RecordRules rules{.array_form = true};
};
BOOST_DESCRIBE_STRUCT(HubAccountUser, (), (id, username, name, email))

struct HubAccountMetadata {
  std::string schema_version{account_schema};
  std::string base_url;  // passes the origin rule at every use
  std::string device_id;
  std::string device_label;
  std::optional<HubAccountUser> user;
  std::string paired_at;
  std::optional<std::string> last_sync_at, last_sync_status, last_sync_message;
  std::uint64_t next_sequence = 1;  // the least that the next installation snapshot may carry
};
BOOST_DESCRIBE_STRUCT(HubAccountMetadata, (),
                      (schema_version, base_url, device_id, device_label, user, paired_at, last_sync_at,
                       last_sync_status, last_sync_message, next_sequence))

// Lock order: the state lock, then the session lock, then a private one around each access to the file. The first two
// are held across requests.

/// Keeps pairing, the status check, disconnection and the installation sync from overlapping.
std::mutex& account_state_lock();
/// Held around every read-modify-write of the file or of the secure session.
std::mutex& account_session_lock();

/// Nothing when no account is paired.
Result<std::optional<HubAccountMetadata>> read_hub_account_metadata();
/// The caller holds the session lock.
Result<void> write_hub_account_metadata(const HubAccountMetadata& metadata);

/// Whether both stem from one pairing. The user is not compared.
bool same_account_binding(const HubAccountMetadata& a, const HubAccountMetadata& b);

/// Call this between an answer and acting on it, with the account that the request was made for (nothing for a guest).
/// Fails with `authorization_expired` when the pairing or its user has changed since. An account that is marked
/// unauthorized leaves the user a guest.
Result<void> ensure_account_unchanged(const std::optional<HubAccountMetadata>& account);

/// Once stored, this mark stays until the PC is paired again.
bool is_unauthorized(const HubAccountMetadata& metadata);
void mark_metadata_unauthorized(HubAccountMetadata& metadata);
/// Stores the mark, unless another pairing has taken this one's place. Takes the session lock.
Result<void> mark_account_unauthorized(const HubAccountMetadata& account);

/// Brings a working copy up to date with what is stored now, keeping its sync outcome unless either is unauthorized.
/// Fails with `authorization_expired` when its pairing is gone. The caller holds the session lock.
Result<void> merge_account_metadata_update(HubAccountMetadata& target);

/// Removes the secure session and the file. Takes the session lock.
Result<void> remove_local_account();

}  // namespace hub
