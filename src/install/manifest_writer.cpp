#include "install/manifest_writer.hpp"

#include <algorithm>

#include "base/limits.hpp"
#include "base/settings.hpp"
#include "install/package_folders.hpp"
#include "install/preflight.hpp"
#include "operations/managed_files.hpp"

namespace hub {
namespace {

constexpr std::string_view hub_name = "Talvena Hub";

std::string manifest_path_of(std::string_view package_name) {
  return fmt::format("{}/{}", package_name, install_manifest_name);
}

/// What an install and an adoption record alike. The manifest is the only managed file so far.
NativeRegistryEntry new_record(const auto& request, const std::string& package_name, const fs::path& community,
                               const SignedInstallAuthorization& authorization, const std::string& time) {
  return {.installation_id = derive_installation_id(request.addon_id, utf8_text(community), package_name),
          .addon_id = request.addon_id,
          .version = request.version,
          .installed_at = time,
          .checked_at = time,
          .target_name = community_folder_name(community),
          .mode = std::string(settings::native_mode),
          .package_name = package_name,
          .managed_files = {manifest_path_of(package_name)},
          .target_path = utf8_text(community),
          .target_token = request.target_token,
          .simulator_id = request.target_simulator_id,
          .creator_addon_id = authorization.publication_id ? std::optional(request.addon_id) : std::nullopt,
          .creator_addon_version_id = authorization.addon_version_id,
          .creator_publication_id = authorization.publication_id,
          .catalog_id = authorization.catalog_id,
          .catalog_sequence = authorization.catalog_sequence};
}

Json::Array array_of(const std::vector<std::string>& texts) { return {texts.begin(), texts.end()}; }

Json::Object common_members(const auto& request, const NativeRegistryEntry& entry,
                            const std::vector<std::string>& required_files) {
  Json::Object members{{"author", request.author},
                       {"catalogId", or_null(entry.catalog_id)},
                       {"catalogSequence", or_null(entry.catalog_sequence)},
                       {"checksum", entry.source_checksum},
                       {"creatorAddonId", or_null(entry.creator_addon_id)},
                       {"creatorAddonVersionId", or_null(entry.creator_addon_version_id)},
                       {"creatorPublicationId", or_null(entry.creator_publication_id)},
                       {"id", entry.addon_id},
                       {"installationId", entry.installation_id},
                       {"name", request.name},
                       {"packageName", entry.package_name},
                       {"packageProfile", or_null(entry.package_profile)},
                       {"publicationId", or_null(entry.creator_publication_id)},
                       {"requiredFiles", array_of(required_files)},
                       {"simulatorId", or_null(entry.simulator_id)},
                       {"targetToken", or_null(entry.target_token)},
                       {"version", entry.version}};
  members.push_back({"managedFiles", array_of(entry.managed_files)});  // an initializer list would copy it
  return members;
}

Json::Object install_members(const InstallRun& run, const NativeRegistryEntry& entry,
                             const std::vector<std::string>& required_files) {
  auto members = common_members(run.request, entry, required_files);
  members.insert(members.end(), {{"archiveSha256", run.sha256},
                                 {"archiveUrl", or_null(run.request.download_url)},
                                 {"cacheHit", entry.cache_hit},
                                 {"cachePath", or_null(entry.cache_path)},
                                 {"catalogTrustId", or_null(run.request.catalog_trust_id)},
                                 {"formatVersion", or_null(entry.package_profile)},
                                 {"installedAt", entry.installed_at},
                                 {"installedBy", hub_name}});
  members.push_back({"managedFileInventory", inventory_as_json(entry.managed_file_inventory)});
  return members;
}

/// `unpacked_from`: of an install, whose files are flushed together later.
Result<void> write_manifest(const fs::path& folder, Json::Object members, std::optional<Instant> unpacked_from = {}) {
  TRY(auto file, FileWriter::open(folder / install_manifest_name, Opening::create_new));
  if (unpacked_from) {
    TRY(const auto created, file.status());  // after all other files
    members.insert(members.end(), {{"unpackedFrom", format_rfc3339(*unpacked_from)},
                                   {"unpackedUntil", format_rfc3339(created.changed)}});
  }
  std::ranges::sort(members, {}, &Json::Member::key);
  std::string text;
  write_json(text, std::move(members), Layout::indented);
  if (text.size() > limits::install_manifest) return fail("Talvena install manifest exceeds the native size limit.");
  TRY(file.write(text));
  if (!unpacked_from) TRY(file.flush());
  return file.close();
}

}  // namespace

Result<NativeRegistryEntry> record_extracted_package(const InstallRun& run, const std::string& package_name,
                                                     const fs::path& staging, ManagedFileInventory inventory) {
  auto entry = new_record(run.request, package_name, run.community, run.authorization, run.installed_at);
  const auto foreign = std::ranges::find_if(inventory, [&](const ManagedFileInventoryEntry& file) {
    return ascii_case_insensitive_equals(file.path, entry.managed_files.front());
  });
  if (foreign != inventory.end()) {
    TRY(remove_file(staging / fs::path(foreign->path).filename()).or_say("Unable to write install manifest: "));
    inventory.erase(foreign);
  }
  for (const auto& file : inventory) entry.managed_files.push_back(file.path);
  std::ranges::sort(entry.managed_files);
  entry.managed_file_inventory = std::move(inventory);
  entry.source_checksum = fmt::format("{}{}", checksum_prefix, run.sha256);
  entry.cache_path = utf8_text(run.archive->path);
  entry.cache_hit = run.archive->cache_hit;
  entry.package_profile = run.request.format_version.value_or(std::string(default_package_profile));
  entry.integrity_state = "current";
  return entry;
}

NativeRegistryEntry record_adopted_package(const AdoptAddonRequest& request, const fs::path& community,
                                           const std::string& simulator_id,
                                           const SignedInstallAuthorization& authorization) {
  auto entry = new_record(request, request.package_name, community, authorization, now_rfc3339());
  entry.source_checksum = request.checksum;
  entry.simulator_id = simulator_id;
  entry.package_profile = request.package_profile;
  return entry;
}

Result<void> write_package_manifest(const fs::path& staging, const InstallRun& run, const NativeRegistryEntry& entry,
                                    const std::vector<std::string>& required_files) {
  return write_manifest(staging, install_members(run, entry, required_files), run.unpacked_from)
      .or_say("Unable to write install manifest: ");
}

Result<void> write_bundle_manifest(const fs::path& staging, const InstallRun& run, const NativeRegistryEntry& entry,
                                   const std::vector<std::string>& bundle_package_names) {
  auto members = install_members(run, entry, {});
  members.push_back({"bundleOperationId", run.reporter.operation_id()});
  members.push_back({"bundlePackageNames", array_of(bundle_package_names)});
  return write_manifest(staging, std::move(members), run.unpacked_from).or_say("Unable to write bundle manifest: ");
}

Result<void> write_adoption_manifest(const fs::path& community, const AdoptAddonRequest& request,
                                     const NativeRegistryEntry& entry) {
  constexpr std::string_view what = "Unable to write adoption manifest: ";
  auto members = common_members(request, entry, {});
  members.push_back({"adoptedAt", entry.installed_at});
  members.push_back({"adoptedBy", hub_name});
  // Written outside the user's folder, so that a crash leaves no temporary file in it.
  TRY(const auto staging, StagingFolder::create(community, entry.package_name, what));
  TRY(write_manifest(staging.path(), std::move(members)).or_say(what));
  return replace_file_write_through(staging.path() / install_manifest_name,
                                    community / entry.package_name / install_manifest_name)
      .or_say(what);
}

}  // namespace hub
