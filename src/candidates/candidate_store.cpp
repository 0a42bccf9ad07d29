#include "candidates/candidate_store.hpp"

#include "base/limits.hpp"
#include "base/uuid.hpp"
#include "operations/managed_folder.hpp"
#include "platform/state_file.hpp"
#include "platform/user_folders.hpp"

namespace hub {
namespace {

std::unexpected<Failure> unusable() { return fail("{}", unusable_candidate_state); }

Result<fs::path> state_path(std::string_view candidate_id, std::string_view extension) {
  TRY(const auto id, canonical_candidate_id(candidate_id));
  TRY(const auto folder, reviewer_state_folder());
  return folder / fmt::format("{}{}", id, extension);
}

/// Nothing when the file was removed after the folder was listed.
Result<std::optional<ReviewerCandidateTestState>> read_listed_state(const fs::path& file) {
  const auto status = inspect(file);
  if (!status && is_not_found(status.error())) return std::nullopt;
  const auto candidate_id = file.stem().string();
  if (!status || status->kind != EntryKind::file || !is_canonical_uuid_text(candidate_id)) return unusable();
  TRY(auto state, require_compatible_reviewer_state(file, candidate_id));
  if (state && !is_consistent_reviewer_state(*state)) return unusable();
  return state;
}

}  // namespace

Result<std::string> canonical_candidate_id(std::string_view candidate_id) {
  const auto id = parse_uuid(candidate_id);
  if (!id) return fail("Reviewer candidate identity is invalid.");
  return format_uuid(*id);
}

Result<fs::path> reviewer_state_folder() {
  TRY(const auto cache, resolve_package_cache_folder());
  return cache / ".reviewer-state";
}

Result<fs::path> reviewer_state_file_path(std::string_view candidate_id) { return state_path(candidate_id, ".json"); }

Result<fs::path> reviewer_recovery_files_folder(std::string_view candidate_id) { return state_path(candidate_id, ""); }

Result<std::optional<ReviewerCandidateTestState>> require_compatible_reviewer_state(const fs::path& file,
                                                                                    std::string_view candidate_id) {
  auto found = read_record_file<ReviewerCandidateTestState>(file, limits::candidate_state, {});
  const auto fits = [&](const std::optional<ReviewerCandidateTestState>& state) {
    return !state || (state->schema_version == candidate_state_schema && state->candidate_id == candidate_id);
  };
  if (!found || !fits(*found)) return unusable();
  return found;
}

Result<std::optional<ReviewerCandidateTestState>> find_reviewer_state(std::string_view candidate_id) {
  TRY(const auto file, reviewer_state_file_path(candidate_id));
  return require_compatible_reviewer_state(file, file.stem().string());
}

Result<ReviewerCandidateTestState> read_compatible_reviewer_state(std::string_view candidate_id) {
  TRY(auto state, find_reviewer_state(candidate_id));
  if (!state) return fail("Install this candidate in Community before finalizing its simulator test.");
  return *std::move(state);
}

Result<std::vector<ReviewerCandidateTestState>> read_all_reviewer_states() {
  std::vector<ReviewerCandidateTestState> states;
  TRY(const auto folder, reviewer_state_folder());
  const auto entries = list_folder(folder);
  if (!entries && is_not_found(entries.error())) return states;
  if (!entries) return unusable();
  TRY(require_real_directory(folder, "Reviewer state"));
  for (const auto& entry : *entries) {
    if (fs::path(entry.name).extension() != ".json") continue;
    TRY(auto state, read_listed_state(folder / entry.name));
    if (state) states.push_back(*std::move(state));
  }
  return states;
}

Result<FileLock> lock_reviewer_candidate(std::string_view candidate_id) {
  TRY(const auto file, state_path(candidate_id, ".lock"));
  TRY(create_folders(file.parent_path()).or_say("Unable to create reviewer state folder: "));
  auto lock = FileLock::try_now(file, LockMode::exclusive);
  if (!lock && is_locked_elsewhere(lock.error()))
    return fail("Another native operation is already using this reviewer candidate.");
  return std::move(lock).or_say("Unable to open reviewer candidate lock: ");
}

Result<void> write_reviewer_state(const ReviewerCandidateTestState& state) {
  TRY(const auto file, reviewer_state_file_path(state.candidate_id));
  return write_durable_json_file(file, write_record(state, Layout::indented), "reviewer state");
}

Result<void> record_reviewer_checkpoint(ReviewerCandidateTestState& state, std::string_view checkpoint) {
  state.checkpoint = checkpoint;
  return write_reviewer_state(state);
}

Result<void> clear_reviewer_state(std::string_view candidate_id) {
  TRY(const auto file, reviewer_state_file_path(candidate_id));
  return remove_file_if_present(file).or_say("Unable to clear reviewer state: ");
}

Result<void> write_durable_json_file(const fs::path& file, std::string_view bytes, std::string_view label) {
  return write_state_file(file, {bytes}, limits::candidate_state,
                          {.too_large = fmt::format("The {} exceeds the size limit.", label),
                           .folder = fmt::format("Unable to create {} folder: ", label),
                           .create = fmt::format("Unable to create {} update: ", label),
                           .write = fmt::format("Unable to write {} update: ", label),
                           .flush = fmt::format("Unable to flush {} update: ", label),
                           .publish = fmt::format("Unable to publish {}: ", label)});
}

}  // namespace hub
