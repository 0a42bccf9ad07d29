#pragma once
// The Community folders on this PC: where both simulators in both editions keep theirs, and which of them are there.
//
// Nothing is remembered: every detection reads the environment, the simulators' UserCfg.opt and the disk again. A
// folder is named by a token, which stays the same as long as the folder keeps its path.

#include <string>
#include <string_view>
#include <vector>

#include "base/record.hpp"

namespace hub {

struct CommunityTarget {
  std::string simulator_id;    // msfs-2020 or msfs-2024
  std::string logical_target;  // its kind, in logical_target.hpp
  std::string label;
  std::string path;  // canonical when it exists: this very text is stored and hashed everywhere
  bool exists = false;
  std::string source;  // known-path or user-cfg
  std::optional<std::string> target_token;
  bool operator==(const CommunityTarget&) const = default;
};
BOOST_DESCRIBE_STRUCT(CommunityTarget, (), (simulator_id, logical_target, label, path, exists, source, target_token))

/// Existing folders first. `prune_empty_defaults` leaves out a default folder that stands empty because the packages
/// were moved elsewhere; such a folder is still good as a target.
Result<std::vector<CommunityTarget>> detect_community_targets(bool prune_empty_defaults = false);

std::string compute_community_target_token(std::string_view simulator_id, std::string_view canonical_path);

}  // namespace hub
