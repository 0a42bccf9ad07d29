#pragma once
// Inventories that prove a folder unchanged, and the snapshots from which it is put back. No link is followed, and a
// folder that holds anything but files and folders is refused. Where copies lack room on the package cache's disk, old
// archives give way. Nothing here flushes.

#include "candidates/candidate_state.hpp"
#include "operations/managed_files.hpp"

namespace hub {

using ReviewerInventory = std::vector<ManagedFileInventoryEntry>;

struct InventoryDigest {
  std::string sha256;  // of the inventory as canonical JSON
  std::uint64_t file_count = 0;
  bool operator==(const InventoryDigest&) const = default;
};

/// In the order given.
Result<InventoryDigest> digest_reviewer_inventory_entries(const ReviewerInventory& inventory);
/// Of one package, with paths inside its folder. Empty folders do not count.
Result<InventoryDigest> encode_reviewer_inventory(const fs::path& folder);
/// Of those packages that are there, with paths inside the Community folder.
Result<InventoryDigest> inventory_unmanaged_bundle_files(const fs::path& community,
                                                         const std::vector<std::string>& package_names);

/// Whether inventories and snapshots can hold the folder's files: refuses links and names that Windows cannot have.
Result<void> check_reviewer_package_names(const fs::path& folder);

/// Describes a package as it stands, and names the place of its snapshot in `snapshots`. Changes nothing.
Result<ReviewerPackageBaseline> describe_reviewer_baseline(const fs::path& community, const std::string& package_name,
                                                           const fs::path& snapshots,
                                                           const NativeRegistryEntry* registry_entry);
/// The folder holds exactly the files of the baseline.
Result<void> check_reviewer_baseline_snapshot(const fs::path& folder, const ReviewerPackageBaseline& baseline);

/// All folders are created before the first file: a copy that holds every file is complete.
Result<void> copy_package_to_reviewer_baseline(const fs::path& source, const fs::path& destination);
/// The snapshot appears whole, by a rename, in place of an older one. It holds hard links where possible, which cost no
/// space, but change with a file that is rewritten in place; those in `copied` are copied.
Result<void> create_reviewer_baseline_snapshot(const fs::path& source, const fs::path& snapshot,
                                               std::span<const PackageFile> copied = {});

/// The managed files of these records, and each package's install manifest as it is on disk. By path.
Result<ReviewerInventory> build_reviewer_bundle_inventory(const fs::path& community,
                                                          const std::vector<NativeRegistryEntry>& entries);
/// Every listed file is there with its recorded bytes.
Result<void> check_managed_files_before_finalization(const fs::path& community, const ReviewerInventory& inventory);

bool is_as_recorded(const HashedFile& found, const ManagedFileInventoryEntry& recorded);

}  // namespace hub
