#include "operations/operation_journal.hpp"

#include "base/limits.hpp"
#include "operations/managed_folder.hpp"

namespace hub {

Result<void> write_operation_journal(const fs::path& folder, const DurableOperationJournal& journal) {
  return write_state_file(folder / operation_journal_name, {write_record(journal, Layout::indented)},
                          limits::operation_journal,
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
