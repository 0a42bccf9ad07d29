#pragma once
// What one install has established so far, and the steps that the single-package and the bundle pipeline share.

#include "downloads/package_cache.hpp"
#include "install/commands.hpp"
#include "packages/extraction.hpp"

namespace hub {

struct InstallRun {
  /// Without an authorisation the install is a public one, and gets it from the catalogue.
  InstallRun(InstallAddonRequest asked, InstallProgressReporter& progress,
             std::optional<SignedInstallAuthorization> handed_in)
      : request(std::move(asked)),
        reporter(progress),
        is_public(!handed_in),
        authorization(std::move(handed_in).value_or(SignedInstallAuthorization())) {}

  InstallAddonRequest request;
  InstallProgressReporter& reporter;
  const bool is_public;
  SignedInstallAuthorization authorization;
  std::string logical_target;
  std::string sha256;                           // from check_request()
  fs::path community;                           // canonical
  std::optional<CachedPackageArchive> archive;  // from fetch_archive()
  std::string installed_at;
  Instant unpacked_from;  // by the clock of Community's disk, which may differ from the PC's
};

/// Emits the event, then checks for a cancellation.
Result<void> begin_stage(InstallRun& run, InstallProgressEvent event);

/// Public installs only: the simulator is closed, and the refreshed catalogue signs the request. Its trust id and
/// download URL replace those of the request.
Result<void> authorize_install(InstallRun& run);

Result<void> check_request(InstallRun& run);

/// The package's place is free or holds a real folder of this very spelling, and no signed conflict blocks it.
Result<void> check_destination(const InstallRun& run, const std::string& package_name);

/// Public installs only, under the locks of these packages.
Result<void> guard_packages(const InstallRun& run, const std::vector<std::string>& package_names);

/// Through the package cache, which proves the digest, and into the download history.
Result<void> fetch_archive(InstallRun& run);

/// Reads the archive's directory and its signed manifest, once for all packages in it.
Result<OpenedPackage> open_archive(const InstallRun& run);

/// The last step before the journal: flushes what was staged, and repeats the preflight of a public install meanwhile.
Result<void> flush_and_confirm(InstallRun& run);

}  // namespace hub
