#include "packages/recipe_expansion.hpp"

#include <algorithm>
#include <ranges>
#include <set>
#include <span>
#include <unordered_map>
#include <unordered_set>

#include "base/path_rules.hpp"
#include "catalog/signed_members.hpp"
#include "simulators/logical_target.hpp"

namespace hub {
namespace {

using Operation = InstallRecipe::Operation;

const ArchiveSource* find_source(const SourceInventory& sources, std::string_view path) {
  const auto found = std::ranges::lower_bound(sources, path, {}, &ArchiveSource::path);
  return found != sources.end() && found->path == path ? std::to_address(found) : nullptr;
}

/// Everything below a folder of the archive, "." being all of it.
std::span<const ArchiveSource> sources_below(const SourceInventory& sources, std::string_view folder) {
  if (folder == ".") return sources;
  const auto prefix = fmt::format("{}/", folder);
  const auto first = std::ranges::lower_bound(sources, prefix, {}, &ArchiveSource::path);
  const auto last = std::ranges::find_if_not(
      first, sources.end(), [&](const ArchiveSource& source) { return source.path.starts_with(prefix); });
  return {first, last};
}

/// Collects the files to write, checking each destination.
struct Expansion {
  const SourceInventory& sources;
  std::string_view profile;
  bool strict = false;  // version 1 profiles have no reviewed files
  ExtractionPlan files = {};
  std::unordered_set<std::string> taken = {};

  Result<void> check_placement(const ArchiveSource* source, std::string_view from, std::string_view to) const {
    if (strict || (source && source->listed->review_class != FileReviewClass::none)) return {};
    return check_simulator_wasm_placement(from, to);
  }

  Result<void> check_recipe1_destination(const ArchiveSource& source, std::string destination) {
    const auto normal = normalize_managed_relative_path(destination);
    if (!normal) return fail("install-recipe-1 destination is unsafe: {}.", destination);
    if (normal != destination || destination.starts_with(reserved_folder))
      return fail("install-recipe-1 destination is not canonical or uses reserved metadata: {}.", destination);
    const auto mode = strict ? ContentPolicyMode::strict : mode_for(source.listed->review_class);
    TRY(check_entry_content_policy(destination, source.size_bytes, source.packed_bytes, mode));
    if (!taken.insert(collision_key(destination)).second)
      return fail("Expanded install-recipe-1 contains a duplicate or case/Unicode-colliding destination: {}.",
                  destination);
    // Counted here and not at the end: a few thousand operations could each copy the whole archive.
    if (files.size() == max_package_entries)
      return fail("Expanded install-recipe-1 contains too many files (maximum {}).", max_package_entries);
    files.push_back({std::move(destination), source.listed->sha256, source.entry_index, source.size_bytes});
    return {};
  }

  Result<void> copy_file(const Operation& operation) {
    const auto* source = find_source(sources, operation.source);
    TRY(check_placement(source, operation.source, operation.destination));
    if (!source) return fail("{} copy-file source is absent: {}.", profile, operation.source);
    if (operation.source_sha256 && *operation.source_sha256 != lower_hex(source->listed->sha256))
      return fail("{} sourceSha256 mismatch: {}.", profile, operation.source);
    return check_recipe1_destination(*source, operation.destination);
  }

  Result<void> copy_tree(std::string_view folder, std::string_view destination) {
    for (const auto& source : sources_below(sources, folder)) {
      const auto below = *strip_root_folder_prefix(folder, source.path);
      auto to = destination.empty() ? std::string(below) : fmt::format("{}/{}", destination, below);
      TRY(check_placement(&source, source.path, to));
      TRY(check_recipe1_destination(source, std::move(to)));
    }
    return {};
  }

  /// The operation's destination is relative to the package folder already.
  Result<void> run(const Operation& operation) {
    if (operation.operation == "copy-file") return copy_file(operation);
    if (sources_below(sources, operation.source).empty())
      return fail("{} copy-tree source has no files: {}.", profile, operation.source);
    return copy_tree(operation.source, operation.destination);
  }

  ExtractionPlan sorted() && {
    std::ranges::sort(files, {}, &ValidatedArchiveEntry::path);
    return std::move(files);
  }
};

auto operations_for(const InstallRecipe& recipe, std::string_view target) {
  return recipe.operations | std::views::filter([target](const Operation& o) { return o.target == target; });
}

/// The operation with its destination inside the package folder; nothing when it belongs to another mapping.
Result<std::optional<Operation>> read_recipe2_operation(const Json& element, const PackageMapping& mapping) {
  if (!has_text(element, "target", mapping.target)) return std::nullopt;
  const auto* source_id = element.find<std::string>("sourceId");
  if (source_id ? mapping.source_id != *source_id : mapping.source_id.has_value()) return std::nullopt;
  const auto* destination = element.find<std::string>("destination");
  if (!destination) return fail("install-recipe-2 operation destination is missing.");
  const auto below = strip_root_folder_prefix(mapping.destination, *destination);
  if (!below && *destination != mapping.destination) return std::nullopt;
  const auto* source = element.find<std::string>("source");
  if (!source) return fail("install-recipe-2 operation source is missing.");
  const auto* kind = element.find<std::string>("operation");
  if (!kind) return fail("install-recipe-2 operation kind is missing.");
  Operation operation{*kind, *source, mapping.target, std::string(below.value_or("")), {}};
  if (const auto* digest = element.find<std::string>("sourceSha256")) operation.source_sha256 = *digest;
  return operation;
}

Result<void> run_recipe2(Expansion& expansion, const Json& installation, const PackageMapping& mapping) {
  const auto* operations = installation.find<Json::Array>("operations");
  if (!operations) return fail("Signed install-recipe-2 operations are missing.");
  for (const auto& element : *operations) {
    TRY(const auto operation, read_recipe2_operation(element, mapping));
    if (operation) TRY(expansion.run(*operation));
  }
  if (expansion.files.empty())
    return fail("install-recipe-2 has no operation for mapped package {} on {}.", mapping.destination, mapping.target);
  return {};
}

const ManagedFileInventoryEntry* find_installed(const ManagedFileInventory& inventory, const std::string& path) {
  const auto found = std::ranges::lower_bound(inventory, path, {}, &ManagedFileInventoryEntry::path);
  return found != inventory.end() && found->path == path ? std::to_address(found) : nullptr;
}

}  // namespace

Result<void> check_recipe1_required_sources(const InstallRecipe& recipe, std::string_view target,
                                            const SourceInventory& sources) {
  constexpr auto absent = "install-recipe-1 required source is absent for {}: {}.";
  std::unordered_set<std::string_view> files, folders;
  for (const auto& operation : operations_for(recipe, target))
    (operation.operation == "copy-file" ? files : folders).insert(operation.source);

  // Each required path stands for a copied file, or for what lies there in copied folders. One pass over the archive
  // finds all of them: a recipe may name many thousands of each.
  std::unordered_map<std::string_view, std::set<std::string_view>> candidates_of;
  for (const auto& required : recipe.source_required_files) {
    auto& candidates = candidates_of[required.path];
    if (files.contains(required.path)) candidates.insert(required.path);
  }
  for (const auto& source : sources) {
    const auto path = source.path;
    for (auto slash = path.find('/'); slash != path.npos; slash = path.find('/', slash + 1))
      if (const auto found = candidates_of.find(path.substr(slash + 1)); found != candidates_of.end())
        if (folders.contains(path.substr(0, slash))) found->second.insert(path);
  }

  for (const auto& required : recipe.source_required_files) {
    const auto& candidates = candidates_of[required.path];
    if (candidates.empty()) return fail(absent, target, required.path);
    for (const auto candidate : candidates) {
      const auto* source = find_source(sources, candidate);
      if (!source) return fail(absent, target, candidate);
      if (required.sha256 && *required.sha256 != lower_hex(source->listed->sha256))
        return fail("install-recipe-1 required source SHA-256 mismatch for {}: {}.", target, candidate);
    }
  }
  return {};
}

Result<ExtractionPlan> expand_recipe1(const InstallRecipe& recipe, std::string_view target,
                                      const SourceInventory& sources) {
  Expansion expansion{sources, "install-recipe-1", true};
  for (auto operation : operations_for(recipe, target)) {
    // The root folder itself gives the empty destination, which only copy-tree accepts.
    operation.destination = strip_root_folder_prefix(recipe.root_folder, operation.destination).value_or("");
    TRY(expansion.run(operation));
  }
  if (expansion.files.empty()) return fail("install-recipe-1 has no installable operation for {}.", target);
  return std::move(expansion).sorted();
}

Result<ExtractionPlan> expand_mapping(const Json& installation, const PackageMapping& mapping,
                                      const SourceInventory& sources) {
  Expansion expansion{sources, "install-recipe-2"};
  if (has_text(installation, "profile", "install-recipe-2")) {
    TRY(run_recipe2(expansion, installation, mapping));
  } else {
    if (sources_below(sources, mapping.source).empty())
      return fail("Mapped package source has no files: {}.", mapping.source);
    TRY(expansion.copy_tree(mapping.source, ""));
  }
  const auto has = [&](std::string_view path) {
    return std::ranges::find(expansion.files, path, &ValidatedArchiveEntry::path) != expansion.files.end();
  };
  if (!has("manifest.json") || !has("layout.json"))
    return fail("Mapped MSFS package {} requires manifest.json and layout.json.", mapping.destination);
  return std::move(expansion).sorted();
}

Result<void> check_recipe1_installed_requirements(std::string_view package_name, const InstallRecipe& recipe,
                                                  std::string_view target, const ManagedFileInventory& inventory) {
  if (!is_logical_community_target(target))
    return fail("install-recipe-1 installed requirements need a selected logical target.");
  for (const auto& required : recipe.installed_required_files) {
    if (required.target != target) continue;
    const auto* file = find_installed(inventory, fmt::format("{}/{}", package_name, required.path));
    if (!file) return fail("install-recipe-1 installed requirement is missing for {}: {}.", target, required.path);
    if (file->sha256 != required.sha256)
      return fail("install-recipe-1 installed requirement SHA-256 mismatch for {}: {}.", target, required.path);
  }
  return {};
}

Result<void> check_profile_v2_installed_requirements(std::string_view package_name, const Json* installation,
                                                     std::string_view target, const ManagedFileInventory& inventory) {
  if (!installation) return fail("Profile v2 installation binding is missing.");
  if (!is_logical_community_target(target)) return fail("Profile v2 installed requirements need a selected target.");
  const auto* list = installation->find<Json::Array>("requiredFiles");
  if (!list) return fail("Profile v2 requiredFiles binding is missing.");
  for (const auto& required : *list) {
    if (!has_text(required, "phase", "installed") || !has_text(required, "target", target)) continue;
    const auto* path = required.find<std::string>("path");
    if (!path) return fail("Profile v2 required path is missing.");
    if (!strip_root_folder_prefix(package_name, *path)) continue;  // another package's
    const auto* file = find_installed(inventory, *path);
    if (!file) return fail("Profile v2 installed requirement is missing for {}: {}.", target, *path);
    const auto* digest = required.find<std::string>("sha256");
    if (digest && *digest != file->sha256)
      return fail("Profile v2 installed requirement SHA-256 mismatch for {}: {}.", target, *path);
  }
  return {};
}

}  // namespace hub
