#pragma once
// What the Hub has installed, as it stands in the registry, in journals, and in the answers to the page.

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/record.hpp"

namespace hub {

struct ManagedFileInventoryEntry {
  std::string path;  // below the Community folder, so it begins with the package's name
  std::string sha256;
  std::uint64_t size_bytes = 0;
  bool operator==(const ManagedFileInventoryEntry&) const = default;
};
BOOST_DESCRIBE_STRUCT(ManagedFileInventoryEntry, (), (path, sha256, size_bytes))

Json inventory_as_json(const std::vector<ManagedFileInventoryEntry>& inventory);

/// One package in one Community folder.
struct NativeRegistryEntry {
  std::string installation_id;
  std::string addon_id;
  std::string version;
  std::string installed_at;
  std::string checked_at;
  std::string target_name;
  std::string mode;  // settings::native_mode in all that the Hub manages
  std::string package_name;
  std::string source_checksum;
  std::vector<std::string> managed_files;
  std::optional<std::string> cache_path;
  bool cache_hit = false;
  std::vector<ManagedFileInventoryEntry> managed_file_inventory;
  std::string target_path;
  std::optional<std::string> target_token;
  std::optional<std::string> simulator_id;
  std::optional<std::string> creator_addon_id;
  std::optional<std::string> creator_addon_version_id;
  std::optional<std::string> creator_publication_id;
  std::optional<std::string> catalog_id;
  std::optional<std::uint64_t> catalog_sequence;
  std::optional<std::string> package_profile;
  std::string integrity_state = "unknown";  // or current, repair, incomplete, unavailable
  bool operator==(const NativeRegistryEntry&) const = default;

  static constexpr RecordRules rules{.may_be_missing = {"installation_id", "integrity_state"}};
};
BOOST_DESCRIBE_STRUCT(NativeRegistryEntry, (),
                      (installation_id, addon_id, version, installed_at, checked_at, target_name, mode, package_name,
                       source_checksum, managed_files, cache_path, cache_hit, managed_file_inventory, target_path,
                       target_token, simulator_id, creator_addon_id, creator_addon_version_id, creator_publication_id,
                       catalog_id, catalog_sequence, package_profile, integrity_state))

struct NativeRegistryDocument {
  std::string schema_version;
  std::string updated_at;
  std::vector<NativeRegistryEntry> entries;
};
BOOST_DESCRIBE_STRUCT(NativeRegistryDocument, (), (schema_version, updated_at, entries))

/// An entry as commands answer it. The page never learns the path of a Community folder, and never reads the inventory,
/// which is two thirds of a large registry.
struct AnsweredRegistryEntry {
  NativeRegistryEntry entry;
  std::vector<std::string> remaining_folders = {};  // of other versions, which an install could not remove
};
template <>
struct record::Type<AnsweredRegistryEntry> {
  static void write(std::string& out, const AnsweredRegistryEntry& from, Layout layout, int level);
};

/// The same for one add-on, folder and package at every time and on every PC, whatever the letter case.
std::string derive_installation_id(std::string_view addon_id, std::string_view target_path,
                                   std::string_view package_name);

}  // namespace hub
