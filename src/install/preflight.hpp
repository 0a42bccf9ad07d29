#pragma once
// The checks that a public install passes before it starts and again right before it deploys.

#include <stop_token>

#include "catalog/client.hpp"
#include "install/commands.hpp"

namespace hub {

/// The profile of a request that names none.
inline constexpr std::string_view default_package_profile = "tvpkg-1";
/// A checksum is this, followed by the archive's SHA-256.
inline constexpr std::string_view checksum_prefix = "sha256-";

/// The archive's SHA-256 as the request gives it, not yet normalised.
Result<std::string> expected_digest_text(const InstallAddonRequest& request);

/// Refreshes the signed catalogue over the network and binds the request to it.
Result<RefreshedInstall> require_verified_catalog_install(const InstallAddonRequest& request,
                                                          const std::string& logical_target, std::stop_token cancelled);

/// Succeeds at once for a request that does not come from the install list.
Result<void> confirm_queue_claim(const InstallAddonRequest& request, const SignedInstallAuthorization& authorization,
                                 bool renew, std::stop_token cancelled = {});

/// The simulator is still closed, the claim still holds, and the catalogue still signs what was `prepared`.
Result<void> run_install_preflight(const InstallAddonRequest& request, const std::string& logical_target,
                                   const SignedInstallAuthorization& prepared, std::stop_token cancelled);

/// Refuses to install beside a folder that the publication names as a blocking conflict.
Result<void> inspect_community_conflicts(const fs::path& community, std::string_view package_name,
                                         const std::vector<SignedConflict>& conflicts);

}  // namespace hub
