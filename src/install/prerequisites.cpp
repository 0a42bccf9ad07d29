#include "install/prerequisites.hpp"

#include "catalog/client.hpp"

namespace hub {
namespace {

Result<std::vector<SignedDependency>> find_dependencies(PrerequisiteQuery query) {
  if (auto known = resolve_prerequisite_publication(query)) return known;
  TRY(const auto fetched, load_creator_publication(query.catalog_trust_id, query.publication_id));
  query.catalog_trust_id = fetched.trust.trust_id;
  return resolve_prerequisite_publication(query);
}

}  // namespace

Result<InstallPrerequisitesReport> inspect_install_prerequisites(const InspectInstallPrerequisitesRequest& request) {
  TRY(const auto selected, resolve_selected_community_folder(request.target_token));
  TRY(const auto dependencies, find_dependencies({.catalog_trust_id = request.catalog_trust_id,
                                                  .publication_id = request.publication_id,
                                                  .addon_id = request.addon_id,
                                                  .addon_version_id = request.addon_version_id,
                                                  .simulator_id = selected.simulator_id,
                                                  .logical_target = selected.logical_target}));
  auto items = inspect_required_simulator_content(selected.folder, selected.logical_target, dependencies);
  return InstallPrerequisitesReport{.publication_id = request.publication_id,
                                    .addon_id = request.addon_id,
                                    .addon_version_id = request.addon_version_id,
                                    .target_token = request.target_token,
                                    .simulator_id = selected.simulator_id,
                                    .logical_target = selected.logical_target,
                                    .checked_at = now_rfc3339(),
                                    .items = std::move(items)};
}

}  // namespace hub
