#pragma once
// Registry updates and lookups. One process-wide mutex covers each read and the write that follows it. It is the
// innermost lock: nothing that runs under it may call back into this file. Folders are canonical paths. They and
// package names are compared in lower case.

#include <functional>
#include <set>

#include "registry/registry_file.hpp"

namespace hub {

/// Reads the registry, applies `change`, and writes it when that returns true. `rebuilds`: begins with an empty
/// registry when neither copy is usable, instead of failing.
Result<void> change_native_registry(const std::function<Result<bool>(NativeRegistry&)>& change, bool rebuilds = false);

/// Every record, with `managed_files` and `managed_file_inventory` left empty. `only_whole`: fails when the registry
/// was lost or damaged and a listing must first complete it from the folders.
Result<std::vector<NativeRegistryEntry>> list_registry_entries_without_files(bool only_whole = false);

/// Puts these records in place of what they supersede in this folder: the same installations, their packages and
/// `also_removed`. Writes only a change.
Result<void> replace_registry_records(const fs::path& community, std::vector<NativeRegistryEntry> records,
                                      const std::vector<std::string>& also_removed = {});
/// The same after a change to the folder that stands whatever happens. A full disk is no failure then, since the next
/// listing corrects the registry.
Result<void> record_finished_change(const fs::path& community, std::vector<NativeRegistryEntry> records,
                                    const std::vector<std::string>& also_removed = {});

/// What the registry says of these packages, for the journal of an operation that may have to restore it. Packages
/// without a record are left out.
Result<std::vector<NativeRegistryEntry>> capture_bundle_registry_baseline(const std::vector<std::string>& package_names,
                                                                          const fs::path& community);
/// With the records of `also_packages`, whatever their add-on.
Result<std::vector<NativeRegistryEntry>> find_registry_entries_for_addon_target(
    std::string_view addon_id, const fs::path& community, const std::vector<std::string>& also_packages = {});

/// Fails when the registry would exceed its size limit with this record, whose `target_path` is set.
Result<void> require_native_registry_room(const NativeRegistryEntry& entry);

/// The names in lower case; each must be valid and there only once.
Result<std::set<std::string>> validate_bundle_registry_package_names(const std::vector<std::string>& package_names);

}  // namespace hub
