#pragma once
// Which dependencies of an add-on are present: other add-ons in the same Community folder, and the simulator's own
// packages beside it. Reads only local files, within a budget, so that no folder can block the caller for long. What
// cannot be inspected never counts as present.

#include "base/record.hpp"
#include "catalog/publication.hpp"
#include "platform/files.hpp"

namespace hub {

enum class OfficialContentStatus { present, missing, incomplete, unverifiable };
template <>
inline constexpr auto enum_texts<OfficialContentStatus> =
    std::to_array<std::string_view>({"present", "missing", "incomplete", "unverifiable"});

struct PrerequisiteCheckItem {
  std::string id;
  std::string label;
  std::string kind;
  bool required = false;
  OfficialContentStatus status = OfficialContentStatus::present;
  std::string message;                // for the user
  std::optional<std::string> detail;  // why it is not present
  static constexpr RecordRules rules{.left_out = {"detail"}};
};
BOOST_DESCRIBE_STRUCT(PrerequisiteCheckItem, (), (id, label, kind, required, status, message, detail))

/// One item for each dependency, in their order. `community` is canonical.
std::vector<PrerequisiteCheckItem> inspect_required_simulator_content(
    const fs::path& community, std::string_view logical_target, const std::vector<SignedDependency>& dependencies);

}  // namespace hub
