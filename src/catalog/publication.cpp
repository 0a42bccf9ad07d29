#include "catalog/publication.hpp"

#include <algorithm>
#include <set>

#include "base/path_rules.hpp"
#include "catalog/signed_members.hpp"
#include "simulators/logical_target.hpp"

namespace hub {
namespace {

using Targets = std::vector<std::string>;

/// _talvena holds the archive's metadata, which is never installed.
bool is_payload_path(std::string_view path) {
  return is_signed_path(path) && !ascii_case_insensitive_equals(path.substr(0, path.find('/')), "_talvena");
}

bool is_mapping_source(std::string_view path) { return path == "." || is_signed_path(path); }

bool is_mapping_destination(std::string_view name) {
  const auto key = collision_key(name);
  return is_signed_folder_name(name) && key != "community" && key != "community2024" && key != "_talvena";
}

bool is_operation(std::string_view name) { return name == "copy-file" || name == "copy-tree"; }

bool is_collision_policy(std::string_view name) { return name == "fail" || name == "replace-managed-file"; }

bool is_dependency_kind(std::string_view name) { return name == "sim-content" || name == "system" || name == "addon"; }

bool is_severity(std::string_view name) { return name == "error" || name == "warning"; }

Result<Targets> read_targets(const Json& installation) {
  TRY(const auto list, signed_list(installation, "targets", 1, 2));
  Targets targets;
  std::set<std::string_view> simulators;
  for (const auto& item : *list) {
    const auto* target = item.if_text();
    const auto simulator = target ? simulator_of_logical_target(*target) : "";
    TRY(require_signed(!simulator.empty() && simulators.insert(simulator).second, "targets"));
    targets.push_back(*target);
  }
  return targets;
}

Result<std::string> read_target(const Json& object, const Targets& targets) {
  TRY(auto target, signed_text(object, "target"));
  TRY(require_signed(std::ranges::find(targets, target) != targets.end(), "target"));
  return target;
}

Result<std::vector<PackageMapping>> read_mappings(const Json& installation, const Targets& targets) {
  TRY(const auto list, signed_list(installation, "packageMappings", 1, 256));
  std::vector<PackageMapping> mappings;
  std::set<std::pair<std::string, std::string>> destinations;
  std::set<std::string> served;
  for (const auto& item : *list) {
    PackageMapping mapping;
    TRY(mapping.source_id, optional_signed_text(item, "sourceId", is_uuid_text));
    TRY(mapping.source, signed_text(item, "source", is_mapping_source));
    if (mapping.source_id) {
      const auto folder = "sources/" + *mapping.source_id;
      TRY(require_signed(mapping.source == folder || strip_root_folder_prefix(folder, mapping.source), "source"));
    }
    TRY(mapping.target, read_target(item, targets));
    TRY(mapping.destination, signed_text(item, "destination", is_mapping_destination));
    TRY(require_signed(destinations.emplace(mapping.target, collision_key(mapping.destination)).second, "destination"));
    served.insert(mapping.target);
    mappings.push_back(std::move(mapping));
  }
  TRY(require_signed(served.size() == targets.size(), "packageMappings"));
  return mappings;
}

/// Destinations lie in the root folder; without one, in the Community folder.
Result<std::vector<RecipeOperation>> read_operations(const Json& installation, const Targets& targets,
                                                     std::string_view root_folder) {
  TRY(const auto list, signed_list(installation, "operations", 1, 20000));
  std::vector<RecipeOperation> operations;
  for (const auto& item : *list) {
    RecipeOperation operation;
    TRY(operation.operation, signed_text(item, "operation", is_operation));
    TRY(operation.source, signed_text(item, "source", is_payload_path));
    TRY(operation.target, read_target(item, targets));
    TRY(operation.destination, signed_text(item, "destination", is_signed_path));
    const bool tree = operation.operation == "copy-tree";
    TRY(require_signed(root_folder.empty() || strip_root_folder_prefix(root_folder, operation.destination) ||
                           (tree && operation.destination == root_folder),
                       "destination"));
    TRY(optional_signed_text(item, "collisionPolicy", is_collision_policy));
    if (!tree) {
      TRY(operation.source_sha256, optional_signed_text(item, "sourceSha256", is_sha256_hex));
    }
    if (root_folder.empty()) {
      TRY(operation.source_id, optional_signed_text(item, "sourceId", is_uuid_text));
    }
    operations.push_back(std::move(operation));
  }
  return operations;
}

Result<void> read_required_files(const Json& installation, InstallationContract& contract, bool digests_required) {
  TRY(const auto list, signed_list(installation, "requiredFiles", 0, SIZE_MAX));
  for (const auto& item : *list) {
    TRY(const auto phase, signed_text(item, "phase"));
    TRY(auto path, signed_text(item, "path", is_payload_path));
    TRY(auto sha256, optional_signed_text(item, "sha256", is_sha256_hex));
    if (phase == "source") {
      contract.source_required_files.push_back({std::move(path), std::move(sha256)});
    } else {
      TRY(require_signed(phase == "installed", "phase"));
      TRY(require_signed(path != "talvena-install.json", "path"));
      TRY(require_signed(sha256 || !digests_required, "sha256"));
      TRY(auto target, read_target(item, contract.targets));
      contract.installed_required_files.push_back({std::move(path), std::move(target), std::move(sha256)});
    }
  }
  return {};
}

Result<std::vector<std::string>> read_required_paths(const Json& installation) {
  TRY(const auto list, signed_list(installation, "requiredFiles", 0, SIZE_MAX));
  std::vector<std::string> paths;
  for (const auto& item : *list) {
    const auto* path = item.if_text();
    TRY(require_signed(path && is_signed_path(*path), "requiredFiles"));
    paths.push_back(*path);
  }
  return paths;
}

Result<std::vector<SignedDependency>> read_dependencies(const Json& installation) {
  TRY(const auto list, signed_list(installation, "dependencies", 0, SIZE_MAX));
  std::vector<SignedDependency> dependencies;
  std::set<std::string> ids;
  for (const auto& item : *list) {
    SignedDependency dependency;
    TRY(dependency.id, signed_text(item, "id"));
    TRY(dependency.label, signed_text(item, "label"));
    TRY(dependency.kind, signed_text(item, "kind", is_dependency_kind));
    const auto* required = item.find<bool>("required");
    TRY(require_signed(required, "required"));
    dependency.required = *required;
    TRY(optional_signed_text(item, "note", is_any_text));
    TRY(dependency.addon_id, optional_signed_text(item, "addonId", is_any_text));
    TRY(require_signed(dependency.kind != "addon" || !dependency.addon_id.value_or("").empty(), "addonId"));
    TRY(require_signed(ids.insert(dependency.id).second, "id"));
    dependencies.push_back(std::move(dependency));
  }
  return dependencies;
}

Result<std::vector<SignedConflict>> read_conflicts(const Json& installation) {
  TRY(const auto list, signed_list(installation, "conflicts", 0, SIZE_MAX));
  std::vector<SignedConflict> conflicts;
  for (const auto& item : *list) {
    SignedConflict conflict;
    TRY(conflict.package_name, signed_text(item, "packageName", is_signed_folder_name));
    TRY(conflict.label, signed_text(item, "label"));
    TRY(conflict.severity, signed_text(item, "severity", is_severity));
    TRY(conflict.note, signed_text(item, "note"));
    conflicts.push_back(std::move(conflict));
  }
  return conflicts;
}

Result<void> read_common_members(const Json& installation, InstallationContract& contract) {
  TRY(contract.profile, signed_text(installation, "profile"));
  TRY(contract.targets, read_targets(installation));
  TRY(contract.dependencies, read_dependencies(installation));
  TRY(contract.conflicts, read_conflicts(installation));
  if (contract.profile == "tvpkg-1") {
    TRY(contract.root_folder, signed_text(installation, "rootFolder", is_signed_folder_name));
    TRY(contract.required_files, read_required_paths(installation));
    return {};
  }
  if (contract.profile == "install-recipe-1") return {};
  if (contract.profile == "install-recipe-2") {
    TRY(contract.operations, read_operations(installation, contract.targets, ""));
  } else {
    TRY(require_signed(contract.profile == "tvpkg-2", "profile"));
  }
  return read_required_files(installation, contract, false);
}

Result<void> read_recipe_v1(const Json& installation, InstallationContract& contract) {
  TRY(contract.root_folder, signed_text(installation, "rootFolder", is_signed_folder_name));
  TRY(contract.operations, read_operations(installation, contract.targets, contract.root_folder));
  return read_required_files(installation, contract, true);
}

}  // namespace

bool is_bundle_profile(std::string_view profile) { return profile == "tvpkg-2" || profile == "install-recipe-2"; }

Result<InstallationContract> read_installation_contract(const Json& installation) {
  InstallationContract contract{.as_signed = installation};
  TRY(read_common_members(installation, contract).or_say("Signed installation is invalid: "));
  if (contract.profile == "install-recipe-1") {
    TRY(read_recipe_v1(installation, contract).or_say("Signed install-recipe-1 is invalid: "));
  } else if (contract.profile != "tvpkg-1") {
    TRY(contract.mappings,
        read_mappings(installation, contract.targets).or_say("Signed package mappings are invalid: "));
  }
  return contract;
}

bool is_signed_for(const InstallationContract& contract, std::string_view target, std::string_view simulator_id) {
  return std::ranges::find(contract.targets, target) != contract.targets.end() &&
         simulator_of_logical_target(target) == simulator_id;
}

std::vector<std::string> package_names_for(const InstallationContract& contract, std::string_view target) {
  if (contract.mappings.empty()) return {contract.root_folder};
  std::vector<std::string> names;
  for (const auto& mapping : contract.mappings)
    if (mapping.target == target) names.push_back(mapping.destination);
  return names;
}

}  // namespace hub
