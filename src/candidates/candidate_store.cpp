#include "candidates/candidate_store.hpp"

#include "base/limits.hpp"
#include "base/uuid.hpp"
#include "platform/user_folders.hpp"

namespace hub {
namespace {

Result<fs::path> state_path(std::string_view candidate_id, std::string_view extension) {
  TRY(const auto id, canonical_candidate_id(candidate_id));
  TRY(const auto folder, reviewer_state_folder());
  return folder / fmt::format("{}{}", id, extension);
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
  const auto bytes = read_file(file, limits::candidate_state);
  if (!bytes && is_not_found(bytes.error())) return std::nullopt;
  auto state = bytes ? parse_record<ReviewerCandidateTestState>(*bytes) : fail("unreadable");
  if (!state || state->schema_version != candidate_state_schema || state->candidate_id != candidate_id)
    return fail("{}", unusable_candidate_state);
  return *std::move(state);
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
  const auto bytes = write_record(state, Layout::indented);
  if (bytes.size() > limits::candidate_state) return fail("The reviewer state exceeds the size limit.");
  return write_durable_json_file(file, bytes, "reviewer state");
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
  const auto folder = file.parent_path();
  TRY(create_folders(folder).or_say(fmt::format("Unable to create {} folder: ", label)));
  const auto aside = folder / fmt::format(".{}.{}.tmp", file.filename().string(), random_uuid_digits());
  TRY(auto writer,
      FileWriter::open(aside, Opening::create_new).or_say(fmt::format("Unable to create {} update: ", label)));
  const auto publish = [&]() -> Result<void> {
    TRY(writer.write(bytes).or_say(fmt::format("Unable to write {} update: ", label)));
    TRY(writer.flush().or_say(fmt::format("Unable to flush {} update: ", label)));
    TRY(writer.close().or_say(fmt::format("Unable to write {} update: ", label)));
    return replace_file_write_through(aside, file).or_say(fmt::format("Unable to publish {}: ", label));
  };
  auto published = publish();
  if (!published) ignore(remove_file(aside), "nobody reads it");
  return published;
}

}  // namespace hub
