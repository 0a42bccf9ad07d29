#pragma once
// From the token of a Community folder back to the folder, and from what a publication is signed for to the folders in
// which it may be installed.

#include "platform/files.hpp"
#include "simulators/community_targets.hpp"

namespace hub {

struct SelectedCommunityFolder {
  fs::path folder;  // canonical
  std::string simulator_id;
  std::string logical_target;
};

/// Detects anew: a token is good only while its folder is there. Without a simulator any will do.
Result<SelectedCommunityFolder> resolve_selected_community_folder(
    const std::optional<std::string>& target_token, const std::optional<std::string>& simulator_id = std::nullopt);

/// Where an item of the install list goes.
struct Destination {
  std::string simulator_id;
  std::string target_token;
  bool operator==(const Destination&) const = default;
};

/// For each requested folder the one beside it, or itself, that the publication is signed for. Requests for a simulator
/// that the publication doesn't name are passed over. Refuses with the code simulator_mismatch or target_unavailable.
Result<std::vector<Destination>> resolve_publication_targets(const std::vector<Destination>& destinations,
                                                             const std::vector<std::string>& logical_targets,
                                                             const std::vector<CommunityTarget>& detected);

Result<std::string> logical_target_for_folder(const std::optional<std::string>& simulator_id, const fs::path& folder);

/// The folder's display name.
std::string community_folder_name(const fs::path& folder);

/// Shows one package of the Community folder in the file manager, also one that the user has linked from elsewhere.
Result<void> reveal_community_folder(std::string_view package_name, const std::optional<std::string>& target_token);

}  // namespace hub
