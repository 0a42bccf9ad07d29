#pragma once
// The kinds of Community folder. Signed documents name a kind, never a path: "msfs-2024-community2024".

#include <algorithm>
#include <string_view>

namespace hub {

struct CommunityFolderKind {
  std::string_view logical_target, simulator_id, folder_name, label;
};
inline constexpr CommunityFolderKind community_folder_kinds[]{
    {"msfs-2020-community", "msfs-2020", "Community", "Community"},
    {"msfs-2024-community", "msfs-2024", "Community", "Community (compatibilité 2020)"},
    {"msfs-2024-community2024", "msfs-2024", "Community2024", "Community2024"}};

/// Null when the text names no kind.
constexpr const CommunityFolderKind* find_community_folder_kind(std::string_view logical_target) {
  const auto* const kind =
      std::ranges::find(community_folder_kinds, logical_target, &CommunityFolderKind::logical_target);
  return kind == std::end(community_folder_kinds) ? nullptr : kind;
}

/// Empty when the text names no kind.
constexpr std::string_view simulator_of_logical_target(std::string_view target) {
  const auto* const kind = find_community_folder_kind(target);
  return kind ? kind->simulator_id : "";
}

constexpr bool is_logical_community_target(std::string_view text) { return find_community_folder_kind(text); }

}  // namespace hub
