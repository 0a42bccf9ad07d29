#include "packages/recipe_expansion.hpp"

#include <algorithm>
#include <ranges>
#include <set>
#include <span>
#include <unordered_map>
#include <unordered_set>

#include "base/path_rules.hpp"

namespace hub {
namespace {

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

  /// For every profile. Also adds the file to the plan.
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

  Result<void> copy_file(const RecipeOperation& operation) {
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
  Result<void> run(const RecipeOperation& operation) {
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

auto operations_for(const InstallationContract& contract, std::string_view target) {
  return contract.operations |
         std::views::filter([target](const auto& operation) { return operation.target == target; });
}

/// The operations whose destination lies in the mapping's package folder.
Result<void> run_recipe2(Expansion& expansion, const InstallationContract& contract, const PackageMapping& mapping) {
  for (const auto& operation : operations_for(contract, mapping.target)) {
    const auto below = strip_root_folder_prefix(mapping.destination, operation.destination);
    if (operation.source_id != mapping.source_id || (!below && operation.destination != mapping.destination)) continue;
    auto inside = operation;
    inside.destination = below.value_or("");
    TRY(expansion.run(inside));
  }
  if (expansion.files.empty())
    return fail("install-recipe-2 has no operation for mapped package {} on {}.", mapping.destination, mapping.target);
  return {};
}

Result<void> check_installed(const RequiredInstalledFile& required, const std::string& path,
                             const ManagedFileInventory& inventory, std::string_view profile) {
  const auto found = std::ranges::lower_bound(inventory, path, {}, &ManagedFileInventoryEntry::path);
  if (found == inventory.end() || found->path != path)
    return fail("{} installed requirement is missing for {}: {}.", profile, required.target, required.path);
  if (required.sha256 && *required.sha256 != found->sha256)
    return fail("{} installed requirement SHA-256 mismatch for {}: {}.", profile, required.target, required.path);
  return {};
}

}  // namespace

Result<void> check_recipe1_required_sources(const InstallationContract& contract, std::string_view target,
                                            const SourceInventory& sources) {
  constexpr auto absent = "install-recipe-1 required source is absent for {}: {}.";
  std::unordered_set<std::string_view> files, folders;
  for (const auto& operation : operations_for(contract, target))
    (operation.operation == "copy-file" ? files : folders).insert(operation.source);

  // Each required path stands for a copied file, or for what lies there in copied folders. One pass over the archive
  // finds all of them: a recipe may name many thousands of each.
  std::unordered_map<std::string_view, std::set<std::string_view>> candidates_of;
  for (const auto& required : contract.source_required_files) {
    auto& candidates = candidates_of[required.path];
    if (files.contains(required.path)) candidates.insert(required.path);
  }
  for (const auto& source : sources) {
    const auto path = source.path;
    for (auto slash = path.find('/'); slash != path.npos; slash = path.find('/', slash + 1))
      if (const auto found = candidates_of.find(path.substr(slash + 1)); found != candidates_of.end())
        if (folders.contains(path.substr(0, slash))) found->second.insert(path);
  }

  for (const auto& required : contract.source_required_files) {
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

Result<ExtractionPlan> expand_recipe1(const InstallationContract& contract, std::string_view target,
                                      const SourceInventory& sources) {
  Expansion expansion{sources, "install-recipe-1", true};
  for (auto operation : operations_for(contract, target)) {
    // The root folder itself gives the empty destination, which only copy-tree accepts.
    operation.destination = strip_root_folder_prefix(contract.root_folder, operation.destination).value_or("");
    TRY(expansion.run(operation));
  }
  if (expansion.files.empty()) return fail("install-recipe-1 has no installable operation for {}.", target);
  return std::move(expansion).sorted();
}

Result<ExtractionPlan> expand_mapping(const InstallationContract& contract, const PackageMapping& mapping,
                                      const SourceInventory& sources) {
  Expansion expansion{sources, "install-recipe-2"};
  if (contract.profile == "install-recipe-2") {
    TRY(run_recipe2(expansion, contract, mapping));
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

Result<void> check_recipe1_installed_requirements(std::string_view package_name, const InstallationContract& contract,
                                                  std::string_view target, const ManagedFileInventory& inventory) {
  for (const auto& required : contract.installed_required_files)
    if (required.target == target)
      TRY(check_installed(required, fmt::format("{}/{}", package_name, required.path), inventory, "install-recipe-1"));
  return {};
}

Result<void> check_profile_v2_installed_requirements(std::string_view package_name,
                                                     const InstallationContract& contract, std::string_view target,
                                                     const ManagedFileInventory& inventory) {
  for (const auto& required : contract.installed_required_files)
    if (required.target == target && strip_root_folder_prefix(package_name, required.path))  // else another package's
      TRY(check_installed(required, required.path, inventory, "Profile v2"));
  return {};
}

}  // namespace hub
