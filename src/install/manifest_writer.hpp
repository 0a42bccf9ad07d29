#pragma once
// The registry record of a new installation, and the talvena-install.json from which it can be rebuilt
// (registry/install_manifest reads it). The manifest has three forms: single package, bundle package, adoption.

#include "install/install_run.hpp"

namespace hub {

/// The record of a package that was unpacked into `staging`. A manifest that came with the archive, in any letter case,
/// is deleted there and left out of the record: the Hub's own takes its place.
Result<NativeRegistryEntry> record_extracted_package(const InstallRun& run, const std::string& package_name,
                                                     const fs::path& staging, ManagedFileInventory inventory);

/// `authorization` is empty for an adoption that is not bound to the catalogue.
NativeRegistryEntry record_adopted_package(const AdoptAddonRequest& request, const fs::path& community,
                                           const std::string& simulator_id,
                                           const SignedInstallAuthorization& authorization);

// These write into a staging folder and do not flush.

Result<void> write_package_manifest(const fs::path& staging, const InstallRun& run, const NativeRegistryEntry& entry,
                                    const std::vector<std::string>& required_files);
Result<void> write_bundle_manifest(const fs::path& staging, const InstallRun& run, const NativeRegistryEntry& entry,
                                   const std::vector<std::string>& bundle_package_names);

/// Replaces the manifest of a package folder in one step, and flushes.
Result<void> write_adoption_manifest(const fs::path& community, const AdoptAddonRequest& request,
                                     const NativeRegistryEntry& entry);

}  // namespace hub
