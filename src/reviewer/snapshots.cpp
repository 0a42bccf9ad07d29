#include "reviewer/snapshots.hpp"

#include <algorithm>
#include <unordered_set>

#include "base/limits.hpp"
#include "base/path_rules.hpp"
#include "base/uuid.hpp"
#include "downloads/package_cache.hpp"
#include "downloads/transfer.hpp"
#include "platform/folder_tree.hpp"
#include "platform/jobs.hpp"

namespace hub {
namespace {

/// As an inventory names them, with `prefix` before each path.
Result<std::vector<PackageFile>> list_reviewer_package_folder(const fs::path& folder, const std::string& prefix) {
  TRY(const auto status, inspect(folder).or_say("Unable to inspect reviewer inventory: "));
  if (status.kind != EntryKind::folder) return fail("Reviewer inventory contains an unsupported directory entry.");
  TRY(auto tree, list_tree(folder, {.list = "Unable to enumerate reviewer inventory: ",
                                    .other = "Reviewer inventory refuses links and reparse points"}));
  std::vector<PackageFile> files;
  for (auto& on_disk : tree.files) {
    const auto text = prefix + utf8_text(on_disk);
    auto path = normalize_managed_relative_path(text);
    if (!path) return fail("Reviewer inventory contains an unsafe path: {}.", text);
    files.push_back({*std::move(path), std::move(on_disk)});
  }
  return files;
}

Result<void> inventory_reviewer_package_folder(const fs::path& folder, const std::string& prefix,
                                               ReviewerInventory& inventory) {
  TRY(auto files, list_reviewer_package_folder(folder, prefix));
  const auto first = inventory.size();
  inventory.resize(first + files.size());
  return on_all_cores(files.size(), [&](std::size_t i) -> Result<void> {
    TRY(auto hashed, hash_file_with_size(folder / files[i].on_disk));
    inventory[first + i] = {std::move(files[i].path), std::move(hashed.sha256), hashed.size};
    return {};
  });
}

void sort_by_path(ReviewerInventory& inventory) {
  std::ranges::stable_sort(inventory, {}, &ManagedFileInventoryEntry::path);
}

Result<void> copy_or_link_package(const fs::path& source, const fs::path& destination,
                                  const std::function<bool(const std::string& path)>& may_link) {
  constexpr std::string_view linked = "Reviewer baseline refuses links and reparse points",
                             unable_to_create = "Unable to create reviewer baseline directory: ";
  TRY(const auto status, inspect(source).or_say("Unable to inspect reviewer baseline: "));
  if (status.kind != EntryKind::folder) return fail("{}.", linked);
  TRY(const auto tree, list_tree(source, {.list = "Unable to enumerate reviewer baseline: ", .other = linked}));
  TRY(create_folders(destination).or_say(unable_to_create));
  for (const auto& folder : tree.folders) TRY(create_folders(destination / folder).or_say(unable_to_create));
  std::uint64_t required = 0;  // as if no file could be linked: at worst, more of the cache goes than need be
  for (const auto& file : tree.files) required += regular_file_size(source / file) + 4 * limits::kib;
  make_room_from_cache(required, destination);
  return on_all_cores(tree.files.size(), [&](std::size_t i) -> Result<void> {
    const auto from = source / tree.files[i], to = destination / tree.files[i];
    if (may_link(tree.files[i]) && link_file(from, to)) return {};
    return copy_file_to_free_place(from, to).or_say("Unable to copy reviewer baseline file: ");
  });
}

}  // namespace

Result<InventoryDigest> digest_reviewer_inventory_entries(const ReviewerInventory& inventory) {
  TRY(const auto text, canonical_json_bytes(inventory_as_json(inventory)));
  return InventoryDigest{sha256_lower_hex(text), inventory.size()};
}

Result<InventoryDigest> encode_reviewer_inventory(const fs::path& folder) {
  ReviewerInventory inventory;
  TRY(inventory_reviewer_package_folder(folder, "", inventory));
  sort_by_path(inventory);
  return digest_reviewer_inventory_entries(inventory);
}

Result<InventoryDigest> inventory_unmanaged_bundle_files(const fs::path& community,
                                                         const std::vector<std::string>& package_names) {
  ReviewerInventory inventory;
  for (const auto& name : package_names) {
    TRY(validate_package_name(name));
    if (is_present(community / name)) TRY(inventory_reviewer_package_folder(community / name, name + '/', inventory));
  }
  sort_by_path(inventory);
  return digest_reviewer_inventory_entries(inventory);
}

Result<void> check_reviewer_package_names(const fs::path& folder) {
  TRY(list_reviewer_package_folder(folder, ""));
  return {};
}

Result<ReviewerPackageBaseline> describe_reviewer_baseline(const fs::path& community, const std::string& package_name,
                                                           const fs::path& snapshots,
                                                           const NativeRegistryEntry* registry_entry) {
  TRY(validate_package_name(package_name));
  const auto folder = community / package_name;
  TRY(const bool present, path_exists(folder).or_say("Unable to inspect reviewer inventory: "));
  TRY(auto digest, present ? encode_reviewer_inventory(folder) : digest_reviewer_inventory_entries({}));
  return ReviewerPackageBaseline{.package_name = package_name,
                                 .present = present,
                                 .snapshot_path = utf8_text(snapshots / package_name),
                                 .inventory_sha256 = std::move(digest.sha256),
                                 .file_count = digest.file_count,
                                 .registry_entry = registry_entry ? std::optional(*registry_entry) : std::nullopt};
}

Result<void> check_reviewer_baseline_snapshot(const fs::path& folder, const ReviewerPackageBaseline& baseline) {
  TRY(const auto found, encode_reviewer_inventory(folder));
  if (found == InventoryDigest{baseline.inventory_sha256, baseline.file_count}) return {};
  return fail("Reviewer baseline bytes no longer match their durable snapshot.");
}

Result<void> copy_package_to_reviewer_baseline(const fs::path& source, const fs::path& destination) {
  return copy_or_link_package(source, destination, [](const auto&) { return false; });
}

Result<void> create_reviewer_baseline_snapshot(const fs::path& source, const fs::path& snapshot,
                                               std::span<const PackageFile> copied) {
  TRY(create_folders(snapshot.parent_path()).or_say("Unable to create reviewer snapshot folder: "));
  TRY(remove_tree(snapshot).or_say("Unable to replace reviewer snapshot: "));
  const auto aside = snapshot.parent_path() / fmt::format("baseline-{}.tmp", random_uuid_digits());
  std::unordered_set<std::string_view> not_linked;
  for (const auto& file : copied) not_linked.insert(file.on_disk);
  const auto may_link = [&](const auto& path) { return !not_linked.contains(path); };
  TRY(copy_or_link_package(source, aside, may_link).or_say("Unable to create reviewer snapshot: "));
  return move_no_replace(aside, snapshot).or_say("Unable to seal reviewer baseline snapshot: ");
}

Result<ReviewerInventory> build_reviewer_bundle_inventory(const fs::path& community,
                                                          const std::vector<NativeRegistryEntry>& entries) {
  ReviewerInventory inventory;
  for (const auto& entry : entries) {
    inventory.insert(inventory.end(), entry.managed_file_inventory.begin(), entry.managed_file_inventory.end());
    auto path = fmt::format("{}/{}", entry.package_name, install_manifest_name);
    TRY(auto manifest, hash_file_with_size(join_relative_slash_path(community, path)));
    inventory.push_back({std::move(path), std::move(manifest.sha256), manifest.size});
  }
  sort_by_path(inventory);
  std::unordered_set<std::string> paths;
  for (const auto& file : inventory)
    if (!paths.insert(to_lower(file.path)).second)
      return fail("Reviewer bundle managed inventory contains a path collision.");
  return inventory;
}

Result<void> check_managed_files_before_finalization(const fs::path& community, const ReviewerInventory& inventory) {
  if (inventory.empty()) return fail("Managed-file evidence is empty.");
  return on_all_cores(inventory.size(), [&](std::size_t i) -> Result<void> {
    const auto& file = inventory[i];
    const auto path = normalize_managed_relative_path(file.path);
    if (!path) return fail("Managed-file evidence contains an unsafe path.");
    const auto found = hash_file_with_size(join_relative_slash_path(community, *path));
    if (!found) return fail("Managed file is missing: {}.", file.path);
    if (!is_as_recorded(*found, file)) return fail("Managed file changed before reviewer finalization: {}.", file.path);
    return {};
  });
}

bool is_as_recorded(const HashedFile& found, const ManagedFileInventoryEntry& recorded) {
  return found.sha256 == recorded.sha256 && found.size == recorded.size_bytes;
}

}  // namespace hub
