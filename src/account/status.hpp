#pragma once
// The account as the page sees it: the live check, and disconnection.

#include "account/account_file.hpp"
#include "account/download_policy.hpp"

namespace hub {

inline constexpr std::string_view connected_message = "Appareil relié au compte Talvena.";

struct HubAccountStatus {
  bool download_policy_enabled = true;
  std::optional<DownloadPolicy> download_policy;
  std::string status;  // connected, disconnected or error
  std::string message;
  std::optional<std::string> base_url, device_id, device_label;
  std::optional<HubAccountUser> user;
  std::optional<std::string> paired_at, last_sync_at, last_sync_status;
  std::optional<std::uint64_t> next_sequence;
  static constexpr RecordRules rules{.left_out = {"download_policy"}};
};
BOOST_DESCRIBE_STRUCT(HubAccountStatus, (),
                      (download_policy_enabled, download_policy, status, message, base_url, device_id, device_label,
                       user, paired_at, last_sync_at, last_sync_status, next_sequence))

HubAccountStatus account_status_from_metadata(const HubAccountMetadata& account, std::string_view message);

/// Asks the service whether it still knows this device, and stores the name and the user that it answers. Every
/// failure becomes a status; an account that merely cannot be checked stays connected.
HubAccountStatus get_hub_account_status();

/// Forgets the account after the service has confirmed that it revoked this very device, or once the session is over.
Result<HubAccountStatus> disconnect_hub_account();

}  // namespace hub
