#include "operations/community_hold.hpp"

#include "platform/file_lock.hpp"

namespace hub {

Result<CommunityHold> hold_community(const fs::path& community) {
  auto hold = HeldFolder::try_now(community, {std::string(quarantine_name), std::string(reviewer_quarantine_name)});
  if (hold) return hold;
  if (!is_locked_elsewhere(hold.error())) return std::move(hold).or_say("Unable to open the Community folder: ");
  return std::unexpected(
      Failure{"Another operation is already running in this Community folder.", hold.error().system_code});
}

}  // namespace hub
