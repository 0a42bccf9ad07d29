#include "bundles/bundle_journal.hpp"

#include <algorithm>
#include <set>

#include "base/limits.hpp"
#include "base/path_rules.hpp"
#include "base/uuid.hpp"
#include "operations/managed_folder.hpp"

namespace hub {
namespace {

constexpr std::pair<std::string_view, std::string_view> known_stages[] = {
    {journal_kind::install, journal_stage::prepared},   {journal_kind::install, journal_stage::backups_created},
    {journal_kind::install, journal_stage::deploying},  {journal_kind::install, journal_stage::committed},
    {journal_kind::uninstall, journal_stage::prepared}, {journal_kind::uninstall, journal_stage::moving_managed_files},
    {journal_kind::uninstall, journal_stage::committed}};

Result<void> check_journal(const BundleOperationJournal& journal, const fs::path& bundle_folder) {
  const auto folder_id = parse_uuid(bundle_folder.filename().native());
  if (!folder_id) return fail("Interrupted bundle state folder has no valid identity.");
  const auto addon_id = parse_uuid(journal.addon_id);
  if (!addon_id) return fail("Interrupted bundle journal has no valid add-on identity.");
  const std::pair<std::string_view, std::string_view> stage(journal.operation_kind, journal.stage);
  if (journal.schema_version != BundleOperationJournal().schema_version ||
      trim_white_space(journal.operation_id).empty() ||
      std::ranges::find(known_stages, stage) == std::end(known_stages) || journal.entries.empty() ||
      folder_id != addon_id)
    return fail("Interrupted bundle journal is incompatible.");
  return {};
}

Result<void> check_folder_name(std::string_view name, std::string_view prefix, std::string_view package_name) {
  TRY(journal_child_path({}, name, fmt::format("{}-{}-", prefix, package_name)));
  return {};
}

/// Returns the lower-cased names.
Result<std::set<std::string>> check_entries(const BundleOperationJournal& journal) {
  const bool uninstall = journal.operation_kind == journal_kind::uninstall;
  std::set<std::string> names;
  for (const auto& entry : journal.entries) {
    TRY(validate_package_name(entry.package_name));
    if (!names.insert(to_lower(entry.package_name)).second)
      return fail("Interrupted bundle journal contains duplicate packages.");
    TRY(check_folder_name(entry.staging_name, uninstall ? uninstall_prefix : installing_prefix, entry.package_name));
    if (uninstall && (entry.backup_name || entry.retired))
      return fail("Interrupted uninstall journal contains incompatible install-only state.");
    if (entry.backup_name) TRY(check_folder_name(*entry.backup_name, backup_prefix, entry.package_name));
  }
  return names;
}

Result<void> check_baseline(const std::vector<NativeRegistryEntry>& baseline, std::set<std::string> names) {
  for (const auto& entry : baseline)
    if (!names.erase(to_lower(entry.package_name)))
      return fail("Interrupted bundle journal has an invalid registry baseline.");
  return {};
}

}  // namespace

std::vector<std::string> package_names(const std::vector<BundleOperationEntry>& entries) {
  std::vector<std::string> names;
  for (const auto& entry : entries) names.push_back(entry.package_name);
  return names;
}

std::vector<std::string> sorted_package_names(std::vector<std::string> names) {
  std::ranges::stable_sort(names, {}, to_lower);
  const auto repeated = std::ranges::unique(names, {}, to_lower);
  names.erase(repeated.begin(), repeated.end());
  return names;
}

Result<void> write_bundle_operation_journal(const fs::path& bundle_folder, BundleOperationJournal& journal) {
  journal.updated_at = now_rfc3339();
  return write_state_file(bundle_folder / bundle_journal_name, {write_record(journal, Layout::indented)},
                          limits::bundle_journal,
                          {.too_large = "The bundle journal exceeds the native size limit.",
                           .folder = "Unable to create bundle journal folder: ",
                           .create = "Unable to create bundle journal: ",
                           .write = "Unable to write bundle journal: ",
                           .flush = "Unable to flush bundle journal: ",
                           .publish = "Unable to publish bundle journal: "});
}

Result<void> clear_bundle_operation_journal(const fs::path& bundle_folder) {
  return remove_file_if_present(bundle_folder / bundle_journal_name).or_say("Unable to clear bundle journal: ");
}

Result<void> set_bundle_journal_aside(const fs::path& bundle_folder, BundleOperationJournal journal) {
  journal.registry_baseline.reset();
  TRY(write_bundle_operation_journal(bundle_folder, journal));
  return set_journal_aside(bundle_folder / bundle_journal_name);
}

Result<std::optional<BundleOperationJournal>> read_bundle_operation_journal(const fs::path& journal_file) {
  TRY(auto journal, read_record_file<BundleOperationJournal>(
                        journal_file, limits::bundle_journal,
                        {.inspect = "Unable to inspect interrupted bundle journal: ",
                         .not_regular = "Interrupted bundle journal must be a regular file.",
                         .too_large = "Interrupted bundle journal exceeds the native size limit.",
                         .read = "Unable to read interrupted bundle journal: ",
                         .invalid = "Unable to parse interrupted bundle journal: "}));
  if (!journal) return journal;
  TRY(check_journal(*journal, journal_file.parent_path()));
  TRY(auto names, check_entries(*journal));
  if (auto& baseline = journal->registry_baseline) {
    // Earlier versions also recorded packages of the bundle that were already gone.
    std::erase_if(*baseline, [&](const auto& entry) { return !names.contains(to_lower(entry.package_name)); });
    TRY(check_baseline(*baseline, std::move(names)));
  }
  return journal;
}

}  // namespace hub
