#include "operations/operation_journal.hpp"

#include <algorithm>

#include "base/limits.hpp"
#include "operations/managed_folder.hpp"

namespace hub {
namespace {

constexpr std::string_view set_aside_name = "set-aside";

bool all_digits(std::string_view text) {
  return !text.empty() && std::ranges::all_of(text, [](char c) { return c >= '0' && c <= '9'; });
}

}  // namespace

Result<void> write_operation_journal(const fs::path& folder, const DurableOperationJournal& journal,
                                     const fs::path& name) {
  return write_state_file(folder / name, {write_record(journal, Layout::indented)}, limits::operation_journal,
                          {.folder = "Unable to create operation journal folder: ",
                           .create = "Unable to create operation journal: ",
                           .write = "Unable to write operation journal: ",
                           .flush = "Unable to flush operation journal: ",
                           .publish = "Unable to publish operation journal: "});
}

Result<void> advance_operation_journal(const fs::path& folder, DurableOperationJournal& journal,
                                       std::string_view stage) {
  journal.stage = stage;
  journal.updated_at = now_rfc3339();
  return write_operation_journal(folder, journal);
}

Result<void> clear_operation_journal(const fs::path& folder) {
  return remove_file_if_present(folder / operation_journal_name).or_say("Unable to clear operation journal: ");
}

Result<void> set_journal_aside(const fs::path& journal_file) {
  const auto place = free_stamped_path(journal_file.parent_path(), set_aside_name);
  if (!place) return fail("Unable to allocate a name for a journal.");
  return move_no_replace(journal_file, *place).or_say("Unable to set a journal aside: ");
}

std::vector<fs::path> list_set_aside_journals(const fs::path& folder) {
  std::vector<fs::path> files;
  for (const auto& entry : list_folder(folder).value_or(std::vector<FolderEntry>()))
    if (entry.name.starts_with(set_aside_name) && !entry.name.ends_with(".tmp"))  // an interrupted write
      files.push_back(folder / entry.name);
  return files;
}

std::optional<WorkFolderName> parse_work_folder_name(std::string_view name) {
  for (const auto prefix : {installing_prefix, backup_prefix, uninstall_prefix}) {
    if (!name.starts_with(fmt::format("{}-", prefix))) continue;
    const auto counter_at = name.rfind('-');
    const auto stamp_at = name.rfind('-', counter_at - 1);
    if (stamp_at <= prefix.size()) return std::nullopt;
    const auto counter = name.substr(counter_at + 1), stamp = name.substr(stamp_at + 1, counter_at - stamp_at - 1);
    if (stamp.size() != 17 || !all_digits(stamp) || !all_digits(counter) ||
        counter.size() > (counter.starts_with('0') ? 1 : 2))
      return std::nullopt;
    return WorkFolderName{prefix, std::string(name.substr(prefix.size() + 1, stamp_at - prefix.size() - 1)),
                          std::string(stamp)};
  }
  return std::nullopt;
}

Result<fs::path> allocate_temporary_operation_folder(const fs::path& community_folder, std::string_view prefix,
                                                     std::string_view package_name) {
  auto path = free_stamped_path(community_folder, fmt::format("{}-{}", prefix, package_name));
  if (!path) return fail("Unable to allocate a temporary install folder.");
  return *std::move(path);
}

Result<std::string> operation_path_text(const fs::path& path) {
  auto name = path.filename().string();
  if (name.empty() || !is_valid_utf8(name)) return fail("Unable to record temporary operation path.");
  return name;
}

}  // namespace hub
