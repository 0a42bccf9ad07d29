#include "downloads/transfer_slots.hpp"

#include <algorithm>
#include <condition_variable>
#include <vector>

namespace hub {

struct TransferSlots {
  struct Holder {
    std::string key;
    std::uint64_t id, limit;
  };

  std::mutex guard;
  std::condition_variable_any released;
  std::vector<Holder> holders;
  std::uint64_t last_id = 0;

  bool is_free(const std::string& key, std::uint64_t limit) const {
    return std::ranges::none_of(holders,
                                [&](const Holder& holder) { return holder.key == key && (limit || holder.limit); });
  }

  TransferSlotGuard admit(const std::string& key, std::uint64_t limit) {
    holders.push_back({key, ++last_id, limit});
    return TransferSlotGuard(last_id);
  }
};

namespace {

TransferSlots& transfer_slots() {
  static auto& slots = *new TransferSlots;
  return slots;
}

}  // namespace

TransferSlotGuard::~TransferSlotGuard() {
  if (!holder_) return;
  auto& slots = transfer_slots();
  const std::lock_guard hold(slots.guard);
  std::erase_if(slots.holders, [&](const auto& holder) { return holder.id == holder_; });
  slots.released.notify_all();
}

Result<TransferSlotGuard> acquire_transfer_slot(const std::string& key, std::uint64_t limit,
                                                InstallProgressReporter& reporter) {
  if (key.empty() || limit > 1 || (limit == 0 && !key.starts_with("account:")))
    return fail("Invalid native transfer admission.");
  auto& slots = transfer_slots();
  const auto cancelled = reporter.stop_token();
  std::unique_lock hold(slots.guard);
  slots.released.wait(hold, cancelled, [&] { return slots.is_free(key, limit); });
  if (!cancelled.stop_requested()) return slots.admit(key, limit);
  hold.unlock();
  return std::unexpected(stop_if_operation_cancelled(reporter).error());
}

std::optional<TransferSlotGuard> try_acquire_transfer_slot(const std::string& key) {
  auto& slots = transfer_slots();
  const std::lock_guard hold(slots.guard);
  if (!slots.is_free(key, 1)) return {};
  return slots.admit(key, 1);
}

Result<AccountDownloadSlot> acquire_account_download_slot(InstallProgressReporter& reporter) {
  const auto fetch_policy = [&] { return unless_cancelled(reporter, fetch_download_policy(reporter.stop_token())); };
  TRY(auto policy, fetch_policy());
  while (true) {
    report_queued(reporter);
    TRY(auto guard, acquire_transfer_slot("account:" + policy.download_subject,
                                          policy.download_policy.max_concurrent_downloads, reporter));
    TRY(auto current, fetch_policy());
    if (current == policy) return AccountDownloadSlot{std::move(current), std::move(guard)};
    policy = std::move(current);
  }
}

void report_queued(InstallProgressReporter& reporter, std::optional<std::uint64_t> bytes_processed) {
  emit_install_progress(reporter, {.stage = "queued",
                                   .progress = 14,
                                   .message = "En attente d'une place de telechargement",
                                   .bytes_processed = bytes_processed,
                                   .cache_hit = false});
}

Result<std::optional<TransferSlotGuard>> acquire_public_install_commit_slot(bool is_public,
                                                                            InstallProgressReporter& reporter) {
  if (!is_public) return std::nullopt;
  TRY(auto slot, acquire_transfer_slot("public-install-commit", 1, reporter));
  return std::optional(std::move(slot));
}

}  // namespace hub
