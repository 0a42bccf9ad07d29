#include "account/account_file.hpp"

#include <algorithm>

#include "account/secure_session.hpp"
#include "base/limits.hpp"
#include "platform/state_file.hpp"
#include "platform/user_folders.hpp"

namespace hub {
namespace {

constexpr std::string_view file_name = "account.json", too_large = "Hub account metadata exceeds the size limit.";

struct AccountLocks {
  std::mutex state, session, metadata;
};

AccountLocks& locks() {
  static auto& locks = *new AccountLocks;
  return locks;
}

std::optional<std::uint64_t> user_id(const HubAccountMetadata& metadata) {
  return metadata.user ? std::optional(metadata.user->id) : std::nullopt;
}

Result<void> remove_hub_account_metadata() {
  TRY(const auto folder, resolve_hub_account_folder());
  const std::lock_guard lock(locks().metadata);
  return remove_file_if_present(folder / file_name).or_say("Unable to remove Hub account metadata: ");
}

}  // namespace

std::mutex& account_state_lock() { return locks().state; }
std::mutex& account_session_lock() { return locks().session; }

Result<std::optional<HubAccountMetadata>> read_hub_account_metadata() {
  TRY(const auto folder, resolve_hub_account_folder());
  const std::lock_guard lock(locks().metadata);
  TRY(auto metadata, read_record_file<HubAccountMetadata>(folder / file_name, limits::account_metadata,
                                                          {.too_large = too_large,
                                                           .read = "Unable to read Hub account metadata: ",
                                                           .invalid = "Hub account metadata is invalid: "}));
  if (metadata && metadata->schema_version != account_schema)
    return fail("Hub account metadata schema is unsupported.");
  return metadata;
}

Result<void> write_hub_account_metadata(const HubAccountMetadata& metadata) {
  TRY(const auto folder, resolve_hub_account_folder());
  const std::lock_guard lock(locks().metadata);
  constexpr std::string_view writing = "Unable to write Hub account metadata: ";
  const auto* const publishing = is_present(folder / file_name) ? "Unable to replace Hub account metadata: "
                                                                : "Unable to publish Hub account metadata: ";
  return write_state_file(folder / file_name, {write_record(metadata, Layout::indented)}, limits::account_metadata,
                          {.too_large = too_large,
                           .folder = "Unable to create Hub account metadata folder: ",
                           .create = writing,
                           .write = writing,
                           .flush = writing,
                           .publish = publishing});
}

bool same_account_binding(const HubAccountMetadata& a, const HubAccountMetadata& b) {
  return a.base_url == b.base_url && a.device_id == b.device_id && a.paired_at == b.paired_at;
}

Result<void> ensure_account_unchanged(const std::optional<HubAccountMetadata>& account) {
  TRY(const auto stored, read_hub_account_metadata());
  if (!account && (!stored || is_unauthorized(*stored))) return {};
  if (account && stored && same_account_binding(*stored, *account) && user_id(*stored) == user_id(*account)) return {};
  return fail_authorization_expired();
}

bool is_unauthorized(const HubAccountMetadata& metadata) { return metadata.last_sync_status == "unauthorized"; }

void mark_metadata_unauthorized(HubAccountMetadata& metadata) {
  metadata.user.reset();
  metadata.last_sync_status = "unauthorized";
  metadata.last_sync_message = reconnect_message;
}

Result<void> mark_account_unauthorized(const HubAccountMetadata& account) {
  const std::lock_guard lock(account_session_lock());
  TRY(auto stored, read_hub_account_metadata());
  if (!stored || !same_account_binding(*stored, account)) return {};
  mark_metadata_unauthorized(*stored);
  return write_hub_account_metadata(*stored);
}

Result<void> merge_account_metadata_update(HubAccountMetadata& target) {
  TRY(const auto stored, read_hub_account_metadata());
  if (!stored || !same_account_binding(target, *stored)) return fail_authorization_expired();
  target.device_label = stored->device_label;
  target.next_sequence = std::max(target.next_sequence, stored->next_sequence);
  if (is_unauthorized(target) || is_unauthorized(*stored)) mark_metadata_unauthorized(target);
  else target.user = stored->user;
  return {};
}

Result<void> remove_local_account() {
  const std::lock_guard lock(account_session_lock());
  auto session_removed = delete_secure_hub_session();
  auto file_removed = remove_hub_account_metadata();
  return session_removed ? file_removed : session_removed;
}

}  // namespace hub
