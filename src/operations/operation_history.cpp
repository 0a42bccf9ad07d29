#include "operations/operation_history.hpp"

#include "operations/support_log.hpp"

namespace hub {

Result<void> append_operation_history(const fs::path& folder, const DurableOperationJournal& journal,
                                      std::string_view outcome) {
  TRY(create_folders(folder).or_say("Unable to create operation history folder: "));
  using namespace journal_stage;
  const auto stage = known_word(journal.stage, {prepared, backup_created, deploying, deployed, moving_managed_files,
                                                committed, "uninstalling", backups_created});
  return append_support_log_line(
      folder / "history-v2.jsonl", "history.jsonl",
      Json::Object{
          {"schemaVersion", "talvena-operation-history-2"},
          {"operationIdSha256", sha256_lower_hex(journal.operation_id)},
          {"operationKind", known_word(journal.operation_kind, {journal_kind::install, journal_kind::uninstall})},
          {"stage", stage},
          {"outcome", known_word(outcome, {"completed", "rolled-back", "recovered"})},
          {"recordedAt", now_rfc3339()}});
}

Result<void> end_operation_journal(const fs::path& folder, const DurableOperationJournal& journal,
                                   std::string_view outcome) {
  ignore(append_operation_history(folder, journal, outcome), "the history never stops an operation");
  return clear_operation_journal(folder);
}

}  // namespace hub
