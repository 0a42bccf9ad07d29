#pragma once
// The two steps of a bundle install that write into the Community folder: staging one package, and switching all in.

#include "bundles/bundle_operation.hpp"
#include "install/install_run.hpp"
#include "install/package_folders.hpp"
#include "install/user_files.hpp"

namespace hub {

struct PreparedBundlePackage {
  StagingFolder staging;
  NativeRegistryEntry entry;
  UserFileCarrier user_files;
  std::optional<std::string> backup_name;  // when there is a previous folder
};

/// Changes nothing but its own staging folder. `destinations` are all packages of the bundle on this target.
Result<PreparedBundlePackage> prepare_bundle_package(InstallRun& run, OpenedPackage& archive, const std::string& name,
                                                     const std::vector<std::string>& destinations, bool is_adopted);

/// The change for BundleOperation::commit(): folders, then the registry, then the documentation. The journal's entries
/// begin with those of `prepared`, in the same order; the retired packages follow.
Result<void> deploy_bundle_packages(BundleOperation& operation, const InstallRun& run, const OpenedPackage& archive,
                                    std::vector<PreparedBundlePackage>& prepared);

}  // namespace hub
