#pragma once
// Limits how many operations of this process do one kind of work at a time: one user of each cached archive, as many
// downloads as the account's policy allows, one public install in its commit phase.
//
// An install takes them in this order, inside its operation lock: "cache:", "account:", "public-install-commit".

#include <cstdint>
#include <optional>
#include <string>

#include "account/download_policy.hpp"
#include "operations/progress.hpp"

namespace hub {

/// Holds a slot until it is destroyed.
class TransferSlotGuard {
 public:
  TransferSlotGuard(TransferSlotGuard&& other) noexcept : holder_(std::exchange(other.holder_, 0)) {}
  TransferSlotGuard& operator=(TransferSlotGuard&&) = delete;
  ~TransferSlotGuard();

 private:
  friend struct TransferSlots;
  explicit TransferSlotGuard(std::uint64_t holder) : holder_(holder) {}
  std::uint64_t holder_;
};

/// Waits until the slot is free or the operation is cancelled. The limit is 1, or 0 (none) for an "account:" key; the
/// strictest limit among the holders of a key applies to all.
Result<TransferSlotGuard> acquire_transfer_slot(const std::string& key, std::uint64_t limit,
                                                InstallProgressReporter& reporter);

/// With limit 1, without waiting: nothing when the key has a holder.
std::optional<TransferSlotGuard> try_acquire_transfer_slot(const std::string& key);

struct AccountDownloadSlot {
  PolicyResponse policy;  // as it was when the slot was granted
  TransferSlotGuard guard;
};
/// Fetches the account's policy and waits for a slot under it. A policy that changed meanwhile means waiting again.
Result<AccountDownloadSlot> acquire_account_download_slot(InstallProgressReporter& reporter);

/// Tells the page that the download waits for its turn.
void report_queued(InstallProgressReporter& reporter, std::optional<std::uint64_t> bytes_processed = {});

/// To be held from before the extraction to the end of the deployment. A reviewer's install takes none.
Result<std::optional<TransferSlotGuard>> acquire_public_install_commit_slot(bool is_public,
                                                                            InstallProgressReporter& reporter);

}  // namespace hub
