#include "install_queue/claims.hpp"

namespace hub {

// No command claims an item yet, so there is no claim to confirm.
Result<void> confirm_queue_claim_for_install(const QueueClaimCheck&) { return fail("Queue claim unavailable"); }

}  // namespace hub
