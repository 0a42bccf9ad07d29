#include "bundles/bundle_recovery.hpp"

#include <algorithm>
#include <ranges>
#include <set>

#include "base/limits.hpp"
#include "base/path_rules.hpp"
#include "operations/community_hold.hpp"
#include "operations/managed_files.hpp"
#include "operations/managed_folder.hpp"
#include "operations/operation_journal.hpp"
#include "operations/operation_lock.hpp"
#include "operations/quarantine_folder.hpp"
#include "platform/user_folders.hpp"
#include "registry/install_manifest.hpp"
#include "registry/registry_updates.hpp"
#include "simulators/target_selection.hpp"

namespace hub {
namespace {

struct EntryFolders {
  fs::path package, staging;
  std::optional<fs::path> backup;  // only when it exists
};

Result<EntryFolders> folders_of(const fs::path& community, const BundleOperationEntry& entry,
                                std::string_view staging_prefix) {
  TRY(const auto name, validate_package_name(entry.package_name));
  EntryFolders folders{community / name, {}, {}};
  TRY(folders.staging, journal_child_path(community, entry.staging_name, staging_prefix));
  if (entry.backup_name) {
    TRY(auto backup, journal_child_path(community, *entry.backup_name, backup_prefix));
    TRY(const bool exists, has_community_subdirectory(community, backup));
    if (exists) folders.backup = std::move(backup);
  }
  return folders;
}

/// What has come into the place of a package since the interruption belongs to the user, and goes to quarantine.
Result<void> clear_place(const fs::path& community, const fs::path& package, const fs::path& original,
                         std::string_view what) {
  TRY(const bool exists, has_community_subdirectory(community, package));
  if (!exists) return {};
  return (holds_only_own_work(package, {}, original) ? remove_tree(package) : quarantine_if_present(package))
      .or_say(what);
}

/// Moved aside first: a half-deleted folder in the package's place could no longer be told from somebody else's.
Result<void> remove_deployed_package(const fs::path& community, const EntryFolders& folders, const std::string& name) {
  constexpr std::string_view what = "Unable to remove deployed bundle package: ";
  const auto managed = read_managed_file_manifest(folders.package, name);
  if (!managed || !holds_only_own_work(folders.package, *managed, folders.backup))
    return quarantine_if_present(folders.package).or_say(what);
  TRY(remove_community_subdirectory(community, folders.staging, what));
  return move_no_replace(folders.package, folders.staging).or_say(what);  // whose removal follows
}

/// A manifest that is absent or damaged says no. One that cannot be read says nothing, which is a failure.
Result<bool> was_deployed_by(std::string_view operation_id, const fs::path& package) {
  constexpr std::string_view what = "Unable to read deployed bundle manifest: ";
  const auto file = package / install_manifest_name;
  TRY(const auto status, inspect_if_present(file).or_say(what));
  if (!status || status->kind != EntryKind::file || status->size > limits::install_manifest) return false;
  TRY(const auto text, read_file(file, limits::install_manifest).or_say(what));
  const auto manifest = parse_json(text);
  return manifest && manifest->text("bundleOperationId") == operation_id;
}

Result<void> roll_back_package(const fs::path& community, const EntryFolders& folders, const std::string& name,
                               bool is_new, std::string_view operation_id) {
  TRY(const bool exists, has_community_subdirectory(community, folders.package));
  // With its backup gone or not yet made, the previous package itself stands here.
  if (exists && (is_new || folders.backup)) {
    TRY(const bool deployed, was_deployed_by(operation_id, folders.package));
    if (deployed) TRY(remove_deployed_package(community, folders, name));
    else if (folders.backup)
      return fail("Refusing to roll back bundle package changed outside this operation: {}", name);
  }
  if (!folders.backup) return {};
  return move_no_replace(*folders.backup, folders.package).or_say("Unable to restore bundle package backup: ");
}

Result<void> roll_back_retired_package(const fs::path& community, const EntryFolders& folders) {
  if (!folders.backup) return {};
  TRY(clear_place(community, folders.package, *folders.backup, "Unable to remove partially retired bundle package: "));
  return move_no_replace(*folders.backup, folders.package).or_say("Unable to restore retired bundle package backup: ");
}

/// Whether all packages that belong to the same add-on stand in the folder.
bool is_bundle_complete(const Json& manifest, const fs::path& community) {
  const auto* const siblings = manifest.find<Json::Array>("bundlePackageNames");
  if (!siblings) return true;
  return std::ranges::all_of(*siblings, [&](const Json& sibling) {
    const auto* const name = sibling.if_text();
    return name && validate_package_name(*name) && is_file(community / *name / install_manifest_name);
  });
}

/// One for each package whose folder holds an install manifest.
Result<std::vector<NativeRegistryEntry>> read_recovered_bundle_install_manifests(const std::vector<std::string>& names,
                                                                                 const fs::path& community) {
  TRY(validate_bundle_registry_package_names(names));
  std::vector<NativeRegistryEntry> entries;
  for (const auto& name : names) {
    const auto folder = community / name;
    TRY(has_community_subdirectory(community, folder));
    TRY(const bool managed,
        path_exists(folder / install_manifest_name).or_say("Unable to inspect recovered package: "));
    if (!managed) continue;
    TRY(const auto manifest, read_bounded_json_file(folder / install_manifest_name, limits::install_manifest,
                                                    "Recovered Talvena install manifest"));
    TRY(auto entry, registry_entry_from_install_manifest({.community = community,
                                                          .target_name = community_folder_name(community),
                                                          .target_token = manifest.text("targetToken"),
                                                          .simulator_id = manifest.text("simulatorId")},
                                                         name, manifest));
    if (!is_bundle_complete(manifest, community)) entry.integrity_state = "incomplete";
    entries.push_back(std::move(entry));
  }
  return entries;
}

Result<void> roll_back_packages(const fs::path& community, const BundleOperationJournal& journal) {
  for (const auto& entry : journal.entries | std::views::reverse) {
    TRY(const auto folders, folders_of(community, entry, installing_prefix));
    if (entry.retired) TRY(roll_back_retired_package(community, folders));
    else
      TRY(roll_back_package(community, folders, entry.package_name, /*is_new=*/!entry.backup_name,
                            journal.operation_id));
    TRY(remove_community_subdirectory(community, folders.staging, "Unable to clear bundle staging: "));
  }
  return {};
}

Result<void> restore_uninstalled_packages(const fs::path& community, const BundleOperationJournal& journal) {
  for (const auto& entry : journal.entries | std::views::reverse) {
    TRY(const auto folders, folders_of(community, entry, uninstall_prefix));
    TRY(const bool moved, has_community_subdirectory(community, folders.staging));
    if (!moved) continue;
    TRY(clear_place(community, folders.package, folders.staging, "Unable to remove partial bundle uninstall output: "));
    TRY(move_no_replace(folders.staging, folders.package).or_say("Unable to restore bundle uninstall backup: "));
  }
  return {};
}

/// From what stands in the packages' places.
Result<void> rebuild_registry_records(const fs::path& community, const std::vector<std::string>& names) {
  TRY(auto records, read_recovered_bundle_install_manifests(names, community));
  return replace_registry_records(community, std::move(records), names);
}

Result<void> finish_committed_bundle(const fs::path& community, const BundleOperationJournal& journal) {
  TRY(remove_bundle_leftovers(community, journal));
  ignore(rebuild_registry_records(community, package_names(journal.entries)), "the next listing corrects the registry");
  return {};
}

Result<void> roll_back_bundle(const fs::path& community, const BundleOperationJournal& journal) {
  TRY(journal.operation_kind == journal_kind::install ? roll_back_packages(community, journal)
                                                      : restore_uninstalled_packages(community, journal));
  const auto names = package_names(journal.entries);
  return journal.registry_baseline ? replace_registry_records(community, *journal.registry_baseline, names)
                                   : rebuild_registry_records(community, names);
}

Result<void> recover_locked_bundle(const fs::path& community, const fs::path& bundle_folder) {
  const auto operation_id = fmt::format("startup-bundle-recovery-{}", unix_milliseconds());
  TRY(const auto hold, hold_community(community));
  TRY(const auto bundle_lock, acquire_operation_lock(bundle_folder, operation_id));
  TRY(const auto journal, read_bundle_operation_journal(bundle_folder));
  if (!journal) return {};
  TRY(const auto packages, lock_packages_in_order(community, package_names(journal->entries), operation_id));
  return recover_bundle_operation(community, bundle_folder);
}

/// The folders of bundle states, by lower-cased name.
Result<std::vector<fs::path>> list_bundle_folders(const fs::path& community) {
  TRY(const auto target_folder, target_operation_folder(community));
  const auto states = target_folder / bundle_states_folder;
  TRY(const auto status, inspect_if_present(states).or_say("Unable to inspect bundle recovery state folder: "));
  if (!status) return std::vector<fs::path>();
  TRY(const auto root, resolve_operation_state_root());
  if (is_present(root)) TRY(require_real_directory(root, "operation state root"));
  TRY(require_real_directory(target_folder, "target operation state folder"));
  if (status->kind != EntryKind::folder) return fail("Bundle recovery state must be a real directory.");

  TRY(auto entries, list_folder(states).or_say("Unable to enumerate bundle recovery journals: "));
  std::ranges::stable_sort(entries, {}, [](const FolderEntry& entry) { return to_lower(entry.name); });
  std::vector<fs::path> folders;
  for (const auto& entry : entries) {
    if (entry.kind != EntryKind::folder) return fail("Bundle recovery entry must be a real directory.");
    folders.push_back(states / entry.name);
  }
  return folders;
}

/// After a failure, `failed_folder` holds the journal that caused it, if one did.
Result<void> recover_bundles_in(const fs::path& community, fs::path& failed_folder) {
  TRY(require_real_directory(community, "Community recovery target"));
  TRY(const auto folders, list_bundle_folders(community));
  for (const auto& folder : folders) {
    failed_folder = folder;
    TRY(const auto journal,
        inspect_if_present(folder / bundle_journal_name).or_say("Unable to inspect bundle recovery journal: "));
    if (journal) TRY(recover_locked_bundle(community, folder));
  }
  failed_folder.clear();
  return {};
}

Result<void> recover_all_bundles(const std::vector<CommunityTarget>& targets, fs::path& failed_folder) {
  std::set<fs::path> visited;
  for (const auto& target : targets) {
    if (!target.exists) continue;
    TRY(const auto community, canonical_path(target.path).or_say("Unable to resolve detected Community folder: "));
    if (visited.insert(community).second) TRY(recover_bundles_in(community, failed_folder));
  }
  return {};
}

}  // namespace

Result<void> recover_bundles_at_startup(const std::vector<CommunityTarget>& targets) {
  fs::path folder;
  auto recovered = recover_all_bundles(targets, folder);
  if (!recovered && !folder.empty()) recovered.error().message += "\nThe journal is in " + utf8_text(folder);
  return recovered;
}

Result<void> recover_interrupted_bundle_operations(const std::vector<CommunityTarget>& targets) {
  fs::path unused;
  return recover_all_bundles(targets, unused);
}

Result<void> recover_bundle_operation(const fs::path& community, const fs::path& bundle_folder) {
  TRY(const auto journal, read_bundle_operation_journal(bundle_folder));
  if (!journal) return {};
  TRY(journal->stage == journal_stage::committed ? finish_committed_bundle(community, *journal)
                                                 : roll_back_bundle(community, *journal));
  return clear_bundle_operation_journal(bundle_folder);
}

/// The operation has taken effect, so only a folder that cannot be inspected is a failure.
Result<void> remove_bundle_leftovers(const fs::path& community, const BundleOperationJournal& journal) {
  const bool install = journal.operation_kind == journal_kind::install;
  std::vector<fs::path> leftovers;
  for (const auto& entry : journal.entries) {
    TRY(const auto folders, folders_of(community, entry, install ? installing_prefix : uninstall_prefix));
    if (folders.backup) leftovers.push_back(*folders.backup);
    leftovers.push_back(folders.staging);
  }
  return dispose_of_backups(community, leftovers);
}

}  // namespace hub
