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

/// A manifest that is absent or damaged says no. One that cannot be read says nothing, which is a failure.
Result<bool> was_deployed_by(std::string_view operation_id, const fs::path& package) {
  constexpr std::string_view what = "Unable to read deployed bundle manifest: ";
  const auto file = package / install_manifest_name;
  if (!is_folder(package)) return false;
  TRY(const auto status, inspect_if_present(file).or_say(what));
  if (!status || status->kind != EntryKind::file || status->size > limits::install_manifest) return false;
  TRY(const auto text, read_file(file, limits::install_manifest).or_say(what));
  const auto manifest = parse_json(text);
  return manifest && manifest->text("bundleOperationId") == operation_id;
}

/// Puts the previous package back, if there was one. Whatever has come into its place is moved aside first: the place
/// is empty only for a moment, and no program saves a file under a path where one is being deleted.
Result<void> return_package(const fs::path& community, const std::string& name, const std::optional<fs::path>& backup) {
  const auto package = community / name;
  TRY(const auto found, inspect_if_present(package).or_say("Unable to clear the place of a bundle package: "));
  std::optional<fs::path> aside;
  if (found) {
    // Under this prefix, the next recovery discards it if this one is interrupted.
    TRY(aside, allocate_temporary_operation_folder(community, backup_prefix, name));
    TRY(move_no_replace(package, *aside).or_say("Unable to clear the place of a bundle package: "));
  }
  if (backup) TRY(move_no_replace(*backup, package).or_say("Unable to restore bundle package backup: "));
  if (aside) discard_backups(community, {{*aside, package, /*may_hold_cut_copies=*/true}});  // else the next recovery
  return {};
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
    // With its backup gone or not yet made, the previous package itself stands there.
    bool is_changed = folders.backup.has_value();
    if (!entry.backup_name && !entry.retired) {
      TRY(is_changed, was_deployed_by(journal.operation_id, folders.package));
    }
    if (is_changed) TRY(return_package(community, entry.package_name, folders.backup));
    TRY(remove_community_subdirectory(community, folders.staging, "Unable to clear bundle staging: "));
  }
  return {};
}

Result<void> restore_uninstalled_packages(const fs::path& community, const BundleOperationJournal& journal) {
  for (const auto& entry : journal.entries | std::views::reverse) {
    TRY(const auto folders, folders_of(community, entry, uninstall_prefix));
    TRY(const bool moved, has_community_subdirectory(community, folders.staging));
    if (moved) TRY(return_package(community, entry.package_name, folders.staging));
  }
  return {};
}

/// From what stands in the packages' places.
Result<void> rebuild_registry_records(const fs::path& community, const std::vector<std::string>& names) {
  TRY(auto records, read_recovered_bundle_install_manifests(names, community));
  return replace_registry_records(community, std::move(records), names);
}

/// Whether one of the folders stands there that the operation has made or moved. None does where the disk is absent.
Result<bool> sees_its_folders(const fs::path& community, const BundleOperationJournal& journal) {
  const bool install = journal.operation_kind == journal_kind::install;
  for (const auto& entry : journal.entries) {
    TRY(const auto folders, folders_of(community, entry, install ? installing_prefix : uninstall_prefix));
    if (folders.backup || is_present(folders.staging)) return true;
    if (!install || entry.backup_name || entry.retired) continue;
    TRY(const bool deployed, was_deployed_by(journal.operation_id, folders.package));
    if (deployed) return true;
  }
  return false;
}

Result<void> roll_back_bundle(const fs::path& community, const BundleOperationJournal& journal) {
  return journal.operation_kind == journal_kind::install ? roll_back_packages(community, journal)
                                                         : restore_uninstalled_packages(community, journal);
}

Result<void> recover_by_journal(const fs::path& community, const fs::path& file) {
  TRY(const auto journal, read_bundle_operation_journal(file));
  if (!journal) return {};
  const bool is_aside = file.filename() != bundle_journal_name, committed = journal->stage == journal_stage::committed;
  const auto seen = sees_its_folders(community, *journal);
  if (!seen && !committed) return std::unexpected(seen.error());
  const bool sees_folders = seen.value_or(true);  // what cannot be inspected is not deleted either
  if (is_aside && !sees_folders) return {};
  const auto names = package_names(journal->entries);
  bool over = sees_folders;
  if (committed) {
    over = discard_bundle_backups(community, *journal);
    if (over && sees_folders)
      ignore(rebuild_registry_records(community, names), "the next listing corrects the registry");
  } else {
    TRY(roll_back_bundle(community, *journal));
    if (journal->registry_baseline) TRY(replace_registry_records(community, *journal->registry_baseline, names));
    else if (sees_folders) TRY(rebuild_registry_records(community, names));
  }
  if (over) return remove_file_if_present(file).or_say("Unable to clear bundle journal: ");
  return is_aside ? Result<void>() : set_bundle_journal_aside(file.parent_path(), *journal);
}

Result<void> recover_locked_bundle(const fs::path& community, const fs::path& bundle_folder) {
  const auto operation_id = fmt::format("startup-bundle-recovery-{}", unix_milliseconds());
  TRY(const auto hold, hold_community(community));
  TRY(const auto bundle_lock, acquire_operation_lock(bundle_folder, operation_id));
  TRY(auto names, packages_in_bundle_journals(bundle_folder));
  TRY(const auto packages, lock_packages_in_order(community, std::move(names), operation_id));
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
  for (const auto& entry : entries)
    if (entry.kind == EntryKind::folder) folders.push_back(states / entry.name);
  return folders;
}

/// Whether there is anything to do. A journal that was set aside counts once it sees its folders again.
Result<bool> needs_recovery(const fs::path& community, const fs::path& bundle_folder) {
  TRY(const auto journal,
      inspect_if_present(bundle_folder / bundle_journal_name).or_say("Unable to inspect bundle recovery journal: "));
  if (journal) return true;
  return std::ranges::any_of(list_set_aside_journals(bundle_folder), [&](const fs::path& file) {
    const auto aside = read_bundle_operation_journal(file);
    return aside && *aside && sees_its_folders(community, **aside).value_or(false);
  });
}

Result<void> recover_bundle_in(const fs::path& community, const fs::path& bundle_folder) {
  TRY(const bool needed, needs_recovery(community, bundle_folder));
  return needed ? recover_locked_bundle(community, bundle_folder) : Result<void>();
}

/// False when the disk refuses: it is full, read-only or failing. After a failure, `place` says where to look.
Result<bool> recover_bundles_in(const fs::path& community, std::string& place) {
  place = "The folder is " + utf8_text(community);
  TRY(require_real_directory(community, "Community recovery target"));
  TRY(const auto folders, list_bundle_folders(community));
  bool finished = true;
  for (const auto& folder : folders) {
    place = "The journal is in " + utf8_text(folder);
    const auto recovered = recover_bundle_in(community, folder);
    if (!recovered && !recovered.error().system_code) return std::unexpected(recovered.error());
    finished &= recovered.has_value();
  }
  return finished;
}

Result<std::set<fs::path>> recover_all_bundles(const std::vector<CommunityTarget>& targets, std::string& place) {
  std::set<fs::path> visited, unfinished;
  for (const auto& target : targets) {
    if (!target.exists) continue;
    const auto community = canonical_path(target.path);
    if (!community || !visited.insert(*community).second) continue;
    const auto finished = recover_bundles_in(*community, place);
    if (!finished && !finished.error().system_code) return std::unexpected(finished.error());
    if (!finished.value_or(false)) unfinished.insert(*community);
  }
  return unfinished;
}

}  // namespace

Result<std::set<fs::path>> recover_bundles_at_startup(const std::vector<CommunityTarget>& targets) {
  std::string place;
  auto recovered = recover_all_bundles(targets, place);
  if (!recovered) recovered.error().message += '\n' + place;
  return recovered;
}

Result<std::set<fs::path>> recover_interrupted_bundle_operations(const std::vector<CommunityTarget>& targets) {
  std::string unused;
  return recover_all_bundles(targets, unused);
}

Result<std::vector<std::string>> packages_in_bundle_journals(const fs::path& bundle_folder) {
  TRY(const auto journal, read_bundle_operation_journal(bundle_folder / bundle_journal_name));
  auto names = journal ? package_names(journal->entries) : std::vector<std::string>();
  for (const auto& file : list_set_aside_journals(bundle_folder))
    if (const auto aside = read_bundle_operation_journal(file); aside && *aside)
      for (auto& name : package_names((*aside)->entries)) names.push_back(std::move(name));
  return sorted_package_names(std::move(names));
}

Result<void> recover_bundle_operation(const fs::path& community, const fs::path& bundle_folder) {
  for (const auto& file : list_set_aside_journals(bundle_folder))
    ignore(recover_by_journal(community, file), "it blocks nothing");
  return recover_by_journal(community, bundle_folder / bundle_journal_name);
}

bool discard_bundle_backups(const fs::path& community, const BundleOperationJournal& journal) {
  const bool install = journal.operation_kind == journal_kind::install;
  std::vector<Leftover> backups;
  for (const auto& entry : journal.entries)
    if (const auto name = install ? entry.backup_name : entry.staging_name)
      backups.push_back({community / *name, community / entry.package_name});
  return backups.empty() || discard_backups(community, std::move(backups));
}

}  // namespace hub
