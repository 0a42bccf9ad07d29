#include "registry/registry_updates.hpp"

#include <algorithm>
#include <mutex>

#include "base/limits.hpp"
#include "base/path_rules.hpp"

namespace hub {
namespace {

constinit std::mutex registry_lock;

std::string target_key(const fs::path& community) { return to_lower(utf8_text(community)); }

bool is_on_target(const NativeRegistryEntry& entry, std::string_view key) { return to_lower(entry.target_path) == key; }

Result<NativeRegistryDocument> current_registry(const EntryFilter& keep = {}, bool only_whole = false) {
  const std::lock_guard lock(registry_lock);
  TRY(auto registry, read_native_registry(keep));
  if (only_whole && registry.needs_rewrite) return fail("The native install registry must be rebuilt first.");
  return std::move(registry.document);
}

/// By package; fails when one package has two records.
Result<std::vector<NativeRegistryEntry>> select_entries(const fs::path& community, std::string_view duplicates,
                                                        const std::function<bool(const NativeRegistryEntry&)>& fits) {
  const auto key = target_key(community);
  TRY(auto document, current_registry([&](const auto& entry) { return is_on_target(entry, key) && fits(entry); }));
  std::map<std::string, NativeRegistryEntry> selected;
  for (auto& entry : document.entries) {
    auto name = to_lower(entry.package_name);
    if (!selected.emplace(std::move(name), std::move(entry)).second) return fail("{}", duplicates);
  }
  std::vector<NativeRegistryEntry> entries;
  for (auto& [name, entry] : selected) entries.push_back(std::move(entry));
  return entries;
}

/// As replace_registry_records(); false when nothing changed.
bool replace_records(std::vector<NativeRegistryEntry>& entries, std::vector<NativeRegistryEntry> records,
                     const fs::path& community, const std::vector<std::string>& also_removed) {
  std::set<std::string> ids, names;
  for (const auto& name : also_removed) names.insert(to_lower(name));
  for (auto& record : records) {
    record.target_path = utf8_text(community);
    ids.insert(record.installation_id);
    names.insert(to_lower(record.package_name));
  }
  const auto old = std::ranges::stable_partition(entries, [&, key = target_key(community)](const auto& entry) {
    return !is_on_target(entry, key) ||
           !(ids.contains(entry.installation_id) || names.contains(to_lower(entry.package_name)));
  });
  if (std::ranges::equal(old, records)) return false;
  entries.erase(old.begin(), old.end());
  std::ranges::move(records, std::back_inserter(entries));
  return true;
}

}  // namespace

Result<void> change_native_registry(const std::function<Result<bool>(NativeRegistry&)>& change, bool rebuilds) {
  const std::lock_guard lock(registry_lock);
  auto found = read_native_registry();
  if (!found && rebuilds && !found.error().system_code) found = empty_native_registry();
  TRY(auto registry, std::move(found));
  TRY(const bool changed, change(registry));
  if (!changed) return {};
  return write_native_registry(std::move(registry));
}

Result<std::vector<NativeRegistryEntry>> list_registry_entries_without_files(bool only_whole) {
  const auto drop_files = [](NativeRegistryEntry& entry) {
    std::exchange(entry.managed_files, {});  // unlike clear(), frees the capacity
    std::exchange(entry.managed_file_inventory, {});
    return true;
  };
  TRY(auto document, current_registry(drop_files, only_whole));
  return std::move(document.entries);
}

Result<void> replace_registry_records(const fs::path& community, std::vector<NativeRegistryEntry> records,
                                      const std::vector<std::string>& also_removed) {
  return change_native_registry([&](NativeRegistry& registry) -> Result<bool> {
    return replace_records(registry.document.entries, std::move(records), community, also_removed);
  });
}

Result<void> record_finished_change(const fs::path& community, std::vector<NativeRegistryEntry> records,
                                    const std::vector<std::string>& also_removed) {
  auto recorded = replace_registry_records(community, std::move(records), also_removed);
  return !recorded && is_disk_full(recorded.error()) ? Result<void>() : recorded;
}

Result<void> require_native_registry_room(const NativeRegistryEntry& entry) {
  // Twice its own size covers the deeper indentation in the file. Only a nearly full registry is read.
  const auto size = native_registry_revision().value_or(RegistryRevision()).size;
  if (size + 2 * write_record(entry, Layout::indented).size() <= limits::registry) return {};
  TRY(auto document, current_registry());
  replace_records(document.entries, {entry}, entry.target_path, {});
  return check_native_registry_size(std::move(document));
}

Result<std::vector<NativeRegistryEntry>> capture_bundle_registry_baseline(const std::vector<std::string>& package_names,
                                                                          const fs::path& community) {
  TRY(const auto names, validate_bundle_registry_package_names(package_names));
  return select_entries(community, "Native install registry contains duplicate entries for this bundle.",
                        [&](const NativeRegistryEntry& entry) { return names.contains(to_lower(entry.package_name)); });
}

Result<std::vector<NativeRegistryEntry>> find_registry_entries_for_addon_target(
    std::string_view addon_id, const fs::path& community, const std::vector<std::string>& also_packages) {
  std::set<std::string> names;
  for (const auto& name : also_packages) names.insert(to_lower(name));
  return select_entries(community, "Native install registry contains duplicate entries for this add-on target.",
                        [&](const NativeRegistryEntry& entry) {
                          return ascii_case_insensitive_equals(entry.addon_id, addon_id) ||
                                 names.contains(to_lower(entry.package_name));
                        });
}

Result<std::set<std::string>> validate_bundle_registry_package_names(const std::vector<std::string>& package_names) {
  if (package_names.empty()) return fail("Bundle registry operation has no package names.");
  std::set<std::string> names;
  for (const auto& name : package_names) {
    TRY(validate_package_name(name));
    if (!names.insert(to_lower(name)).second)
      return fail("Bundle registry operation contains duplicate package names.");
  }
  return names;
}

}  // namespace hub
