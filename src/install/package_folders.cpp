#include "install/package_folders.hpp"

#include "operations/managed_folder.hpp"
#include "operations/operation_journal.hpp"

namespace hub {

Result<fs::path> resolve_community_folder(const fs::path& folder) {
  if (!is_folder(folder)) return fail("Community target is not an available folder.");
  TRY(auto community, canonical_path(folder).or_say("Unable to resolve target folder: "));
  TRY(require_real_directory(community, "Community target"));
  return community;
}

std::string make_operation_id(std::string_view prefix, std::string_view identity) {
  return fmt::format("{}-{}-{}", prefix, identity, unix_milliseconds());
}

Result<std::string> reserve_folder_name(const fs::path& community, std::string_view prefix,
                                        const std::string& package_name) {
  TRY(const auto folder, allocate_temporary_operation_folder(community, prefix, package_name));
  return operation_path_text(folder);
}

Result<std::optional<std::string>> reserve_backup_name(const fs::path& community, const std::string& package_name) {
  TRY(const bool present, has_community_subdirectory(community, community / package_name));
  if (!present) return std::nullopt;
  TRY(auto name, reserve_folder_name(community, backup_prefix, package_name));
  return name;
}

Result<StagingFolder> StagingFolder::create(const fs::path& community, const std::string& package_name,
                                            std::string_view what) {
  TRY(const auto name, reserve_folder_name(community, installing_prefix, package_name));
  TRY(create_folder(community / name).or_say(what));
  return StagingFolder(community / name);
}

StagingFolder::~StagingFolder() {
  if (!path_.empty()) ignore(remove_tree(path_), "the next start or operation removes it");
}

}  // namespace hub
