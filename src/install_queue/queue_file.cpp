#include "install_queue/queue_file.hpp"

#include "base/digest.hpp"
#include "base/limits.hpp"
#include "platform/state_file.hpp"
#include "platform/user_folders.hpp"

namespace hub {
namespace {

constexpr std::string_view file_name = "install-queue.json", unavailable = "Queue state unavailable",
                           too_large = "Queue state exceeds its size limit.", write_failed = "Queue state write failed";
constexpr std::size_t max_file_size = limits::mib;

Result<void> check_local_queue(const LocalQueue& queue) {
  if (const auto targets = local_queue_targets(queue); !targets.empty()) TRY(normalize_queue_targets(targets));
  if (queue.pending_targets) TRY(normalize_queue_targets(*queue.pending_targets));
  for (const auto& [id, claim] : queue.claims) {
    TRY(normalize_queue_targets(local_claim_targets(claim)));
    const auto& stored = claim.pending_terminal;
    if (!stored) continue;
    const auto invalid = fail("Pending installation outcome is invalid.");
    if (id != claim.item.id) return invalid;
    TRY(const auto outcome, validate_queue_outcome(stored->status, stored->reason_code));
    if (outcome != stored) return invalid;
  }
  return {};
}

}  // namespace

std::mutex& install_queue_lock() {
  static auto& lock = *new std::mutex;
  return lock;
}

std::string derive_queue_scope(const HubAccountMetadata& account) {
  const auto user = account.user ? fmt::format("Some({})", account.user->id) : "None";
  return sha256_lower_hex(account.base_url + '\0' + account.device_id + '\0' + account.paired_at + '\0' + user);
}

Result<LocalQueue> read_local_queue(const HubAccountMetadata& account) {
  TRY(const auto folder, resolve_hub_account_folder());
  const auto file = folder / file_name;
  const LocalQueue empty{.scope = derive_queue_scope(account)};
  auto queue = read_record_file<LocalQueue>(file, max_file_size, {.read = unavailable});
  const bool is_unreadable = !queue && queue.error().system_code && queue.error().system_code != EFBIG;
  if (is_unreadable) return std::unexpected(std::move(queue).error());
  if (queue && (!*queue || (*queue)->scope != empty.scope)) return empty;
  if (queue && check_local_queue(**queue)) return **std::move(queue);
  TRY(replace_file_write_through(file, fs::path(file) += ".damaged").or_say("Unable to set the queue state aside: "));
  return empty;
}

Result<void> write_local_queue(const LocalQueue& queue, const HubAccountMetadata& account) {
  TRY(ensure_account_unchanged(account));
  TRY(const auto folder, resolve_hub_account_folder());
  return write_state_file(folder / file_name, {write_record(queue)}, max_file_size,
                          {.too_large = too_large,
                           .folder = "Queue folder unavailable",
                           .create = unavailable,
                           .write = write_failed,
                           .flush = write_failed});
}

std::vector<QueueTarget> local_queue_targets(const LocalQueue& queue) {
  if (!queue.targets.empty() || !queue.simulator_id || !queue.target_token) return queue.targets;
  return {{*queue.simulator_id, *queue.target_token}};
}

void apply_confirmed_queue_targets(LocalQueue& queue, std::vector<QueueTarget> targets) {
  queue.target_token = targets.front().target_token;
  queue.simulator_id = targets.front().simulator_id;
  queue.targets = std::move(targets);
  queue.pending_targets.reset();
}

LocalClaim* find_stored_claim(LocalQueue& queue, const std::string& id) {
  const auto found = queue.claims.find(id);
  return found == queue.claims.end() ? nullptr : &found->second;
}

std::vector<QueueTarget> local_claim_targets(const LocalClaim& claim) {
  if (!claim.targets.empty()) return claim.targets;
  return {{claim.simulator_id, claim.target_token}};
}

void set_claim_targets(LocalClaim& claim, std::vector<QueueTarget> targets) {
  claim.target_token = targets.front().target_token;
  claim.simulator_id = targets.front().simulator_id;
  claim.targets = std::move(targets);
}

std::unexpected<Failure> fail_claim_expired() { return fail("Queue claim or destination expired."); }

Result<QueueTarget> find_claim_destination(const LocalClaim& claim, const std::optional<std::string>& target_token) {
  for (auto& target : local_claim_targets(claim))
    if (target.target_token == target_token) return std::move(target);
  return fail_claim_expired();
}

void acknowledge(LocalClaim& claim, QueueItem item) {
  claim.item = std::move(item);
  claim.pending_terminal.reset();
}

}  // namespace hub
