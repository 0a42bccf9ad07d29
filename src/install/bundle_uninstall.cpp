#include "install/bundle_uninstall.hpp"

#include <algorithm>

#include "base/path_rules.hpp"
#include "bundles/bundle_operation.hpp"
#include "install/package_folders.hpp"
#include "install/package_uninstall.hpp"
#include "install/user_files.hpp"
#include "operations/managed_folder.hpp"
#include "registry/install_manifest.hpp"
#include "registry/registry_updates.hpp"

namespace hub {
namespace {

struct InstalledBundle {
  std::string addon_id;
  std::vector<std::string> package_names;
};

std::optional<Json> manifest_of(const fs::path& community, const std::string& package_name) {
  return read_optional_json_document(community / package_name / install_manifest_name);
}

Result<InstalledBundle> describe_bundle(const Json& manifest, const std::string& package_name) {
  const auto* addon_id = manifest.find<std::string>("id");
  if (!addon_id) return fail("Bundle install manifest has no add-on identity.");
  const auto* listed = manifest.find<Json::Array>("bundlePackageNames");
  if (!listed) return fail("Install manifest does not describe a bundle.");
  std::vector<std::string> names;
  for (const auto& element : *listed) {
    if (!element.if_text()) return fail("Bundle package name must be a string.");
    TRY(auto name, validate_package_name(*element.if_text()));
    names.push_back(std::move(name));
  }
  names = sorted_package_names(std::move(names));
  if (std::ranges::find(names, package_name) == names.end())
    return fail("Bundle package list does not include the requested package.");
  return InstalledBundle{*addon_id, std::move(names)};
}

Result<InstalledBundle> read_installed_bundle(const fs::path& community, const std::string& package_name,
                                              const std::optional<std::string>& installation_id) {
  const auto manifest = manifest_of(community, package_name);
  if (!manifest) return fail("Bundle install manifest is unavailable.");
  if (installation_id && installation_id != read_manifest_installation_id(&*manifest))
    return fail("The requested installation identity does not match this bundle target.");
  return describe_bundle(*manifest, package_name);
}

enum class Member {
  installed,
  gone,     // deleted by the user, or left with only his own files by an interrupted uninstall
  replaced  // by the user's own copy, another add-on, or a version that comes in other packages
};

Result<Member> find_member(const fs::path& community, const InstalledBundle& bundle, const std::string& name) {
  TRY(const bool present, has_community_subdirectory(community, community / name));
  if (!present) return Member::gone;
  TRY(const bool managed,
      path_exists(community / name / install_manifest_name).or_say("Unable to inspect bundle manifest: "));
  if (!managed) return Member::gone;
  const auto manifest = manifest_of(community, name);
  if (!manifest) return fail("Bundle package manifest is missing: {}.", name);
  const auto own = describe_bundle(*manifest, name);
  const bool belongs = own && own->addon_id == bundle.addon_id &&
                       std::ranges::equal(own->package_names, bundle.package_names, {}, to_lower, to_lower);
  return belongs ? Member::installed : Member::replaced;
}

Result<void> stage_bundle_uninstall(BundleOperation& operation, const std::vector<std::string>& unrecorded) {
  for (const auto& entry : operation.journal.entries) {
    const auto package = operation.community / entry.package_name, aside = operation.community / entry.staging_name;
    TRY(move_no_replace(package, aside).or_say("Unable to stage bundle uninstall: "));
    TRY(recreate_bundle_folder(aside, package, entry.package_name));
  }
  TRY(operation.reach(journal_stage::moving_managed_files));
  return replace_registry_records(operation.community, {}, unrecorded);
}

Result<void> uninstall_as_one(const fs::path& community, const InstalledBundle& bundle) {
  TRY(auto operation,
      BundleOperation::begin(community, bundle.addon_id, make_operation_id("uninstall-bundle", bundle.addon_id),
                             journal_kind::uninstall));
  TRY(operation.lock_packages(bundle.package_names));
  TRY(operation.recover());

  std::vector<std::string> unrecorded;
  for (const auto& name : bundle.package_names) {
    TRY(const auto member, find_member(community, bundle, name));
    if (member != Member::replaced) unrecorded.push_back(name);
    if (member != Member::installed) continue;
    TRY(auto aside, reserve_folder_name(community, uninstall_prefix, name));
    operation.journal.entries.push_back({.package_name = name, .staging_name = std::move(aside)});
  }
  TRY(operation.journal.registry_baseline,
      capture_bundle_registry_baseline(package_names(operation.journal.entries), community));
  return operation.commit([&] { return stage_bundle_uninstall(operation, unrecorded); });
}

}  // namespace

Result<void> uninstall_bundle_package(const fs::path& community_folder, const std::string& package_name,
                                      const std::optional<std::string>& installation_id) {
  TRY(const auto community, resolve_community_folder(community_folder));
  TRY(validate_package_name(package_name));
  if (read_adopted_addon_id(community / package_name))
    return uninstall_package(community, package_name, installation_id);
  TRY(const auto bundle, read_installed_bundle(community, package_name, installation_id));

  auto removed = uninstall_as_one(community, bundle);
  if (removed || !is_disk_full(removed.error())) return removed;
  // There is no room for the journal, or for copies of the user's files.
  for (const auto& name : bundle.package_names) {
    TRY(const auto member, find_member(community, bundle, name));
    if (member == Member::installed) TRY(uninstall_package(community, name, {}));
  }
  return {};
}

}  // namespace hub
