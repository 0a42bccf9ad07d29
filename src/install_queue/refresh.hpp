#pragma once
// Reconciles the service's list, the local queue file and the Community folders on disk.

#include "install_queue/queue_client.hpp"

namespace hub {

struct RefreshedQueue {
  QueueState state;
  LocalQueue local;  // as it is on disk afterwards
};

/// Fetches the list, has this PC's destinations confirmed where needed (which makes it the primary PC unless another
/// one is), sends the pending outcomes, and forgets the claims that the service took back. The caller holds the lock.
Result<RefreshedQueue> refresh_install_queue_state(const QueueAccountContext& context);

Result<QueueState> get_hub_install_queue();

/// The choice is stored first, and stays pending until the service confirms it, now or at a later refresh.
Result<QueueState> set_hub_install_queue_preferences(QueuePreferences preferences);

}  // namespace hub
