#include "candidates/candidate_guard.hpp"

#include <algorithm>
#include <set>

#include "base/path_rules.hpp"

namespace hub {
namespace {

std::string folder_key(const fs::path& folder) { return to_lower(utf8_text(canonical_path(folder).value_or(folder))); }

Result<std::set<std::string>> name_keys(const std::vector<std::string>& package_names) {
  std::set<std::string> keys;
  for (const auto& name : package_names) {
    TRY(validate_package_name(name));
    keys.insert(to_lower(name));
  }
  return keys;
}

}  // namespace

Result<void> guard_private_channel_installation(const fs::path& community, const std::optional<std::string>& addon_id,
                                                const std::vector<std::string>& package_names,
                                                std::string_view beginning_candidate) {
  TRY(const auto states, read_all_reviewer_states());
  if (states.empty()) return {};
  TRY(const auto names, name_keys(package_names));
  for (const auto& state : states) {
    if (folder_key(state.target_path) != folder_key(community) || state.candidate_id == beginning_candidate ||
        classify_reviewer_checkpoint(state.checkpoint) == ReviewerRecoveryClass::receipt_pending)
      continue;
    TRY(const auto held, name_keys(held_package_names(state)));
    if (addon_id == state.addon_id || std::ranges::any_of(names, [&](const auto& name) { return held.contains(name); }))
      return fail(
          "Cette installation appartient à une session du canal privé. Ouvrez le canal privé pour la réparer ou la "
          "désinstaller. Aucun fichier n’a été modifié.");
  }
  return {};
}

}  // namespace hub
