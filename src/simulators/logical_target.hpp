#pragma once
// Signed documents name a kind of Community folder, never a path: "msfs-2024-community2024".

#include <string_view>

namespace hub {

/// The simulator that a logical target belongs to; empty when the text is no such name.
constexpr std::string_view simulator_of_logical_target(std::string_view target) {
  if (target == "msfs-2020-community") return "msfs-2020";
  if (target == "msfs-2024-community" || target == "msfs-2024-community2024") return "msfs-2024";
  return {};
}

constexpr bool is_logical_community_target(std::string_view text) { return !simulator_of_logical_target(text).empty(); }

}  // namespace hub
