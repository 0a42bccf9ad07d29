#include "candidates/private_cache.hpp"

#include <algorithm>

#include "base/digest.hpp"
#include "candidates/candidate_store.hpp"
#include "platform/user_folders.hpp"

namespace hub {
namespace {

Result<fs::path> private_cache_folder() {
  TRY(const auto cache, resolve_package_cache_folder());
  return cache / ".reviewer";
}

Result<void> prune_candidate_folder(const fs::path& folder, std::chrono::hours age) {
  const auto candidate_id = folder.filename().string();
  TRY(const auto lock, lock_reviewer_candidate(candidate_id));
  TRY(const auto tests, read_all_reviewer_states());
  TRY(const auto entries, list_folder(folder));
  for (const auto& entry : entries) {
    const auto is_archive_of = [&](const ReviewerCandidateTestState& test) {
      return test.candidate_id == candidate_id && fs::path(test.private_cache_path).filename() == entry.name;
    };
    TRY(const auto status, inspect(folder / entry.name));
    if (now() - status.modified < age || std::ranges::any_of(tests, is_archive_of)) continue;
    TRY(remove_file(folder / entry.name));
  }
  return remove_empty_folder(folder);
}

}  // namespace

Result<fs::path> private_archive_path(std::string_view candidate_id, std::string_view sha256) {
  TRY(const auto id, canonical_candidate_id(candidate_id));
  TRY(const auto digest, normalize_sha256_value(sha256));
  TRY(const auto folder, private_cache_folder());
  return folder / id / (digest + ".tvpkg");
}

void prune_private_cache(std::chrono::hours age) {
  const auto folder = private_cache_folder();
  if (!folder) return;
  for (const auto& entry : list_folder(*folder).value_or(std::vector<FolderEntry>()))
    if (entry.kind == EntryKind::folder)
      ignore(prune_candidate_folder(*folder / entry.name, age), "it is in use, or the next pruning tries again");
}

Result<void> remove_private_downloads(std::string_view candidate_id) {
  TRY(const auto id, canonical_candidate_id(candidate_id));
  TRY(const auto folder, private_cache_folder());
  return remove_tree(folder / id).or_say("Unable to purge private reviewer cache: ");
}

}  // namespace hub
