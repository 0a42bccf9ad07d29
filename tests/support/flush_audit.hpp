#pragma once
// For tests: follows the changes to the disk, assumes that a power cut loses whatever was not flushed, and fails the
// test when a step relies on such data. The rules:
// - a file is flushed before it replaces another;
// - a journal is flushed before a package's folders or files move, and before a backup is removed;
// - new content is flushed before its staging folder moves into place;
// - moves in Community, and the removal of a backup, are flushed before the journal changes or ends;
// - all of Community is flushed before the "committed" stage, and before a backup or a reviewer's snapshot is removed;
// - a reviewer's snapshot is flushed before the package that it copies moves.
// Each Community folder counts as a volume of its own, and must be held while anything in it changes.

#include <algorithm>
#include <set>

#include <gtest/gtest.h>

#include "bundles/bundle_journal.hpp"
#include "platform/file_calls.hpp"

namespace hub {

class FlushAudit {
 public:
  /// Takes what the change hook hears, but for changes that were made to fail. Not thread-safe.
  void see(std::string_view what, const fs::path& reported) {
    const auto path = resolved(reported);
    if (const auto folder = work_folder_of(path)) communities_.insert(folder->parent_path());
    EXPECT_TRUE(!is_in_community(path) || file_calls::locate(path)->start) << path << " changes in a folder not held";
    if (what == "write" || what == "truncate") unflushed_.insert({Kind::content, path});
    else if (what == "create" || what == "create folder") create(path);
    else if (what == "move from") source_ = path;
    else if (what == "move") move(path);
    else if (what == "replace") replace(path);
    else if (what == "remove") remove(path);
    else if (what == "flush folder") flush_folder(path);
    else if (what == "flush" && is_folder(path)) flush_volume(path);
    else if (what == "flush") unflushed_.erase({Kind::content, path});
  }

 private:
  enum class Kind { content, new_name, move };  // the last two are entries of the path's parent folder
  using Unflushed = std::pair<Kind, fs::path>;

  static fs::path resolved(const fs::path& path) {
    if (path.native().starts_with("/proc/")) return fs::weakly_canonical(path);
    const auto normal = path.lexically_normal();
    return normal.has_filename() ? normal : normal.parent_path();
  }
  static bool is_within(const fs::path& path, const fs::path& folder) {
    return (path.native() + '/').starts_with(folder.native() + '/');
  }
  static bool is_journal(const fs::path& path) {
    return path.filename() == operation_journal_name || path.filename() == bundle_journal_name;
  }
  static bool is_staging(const fs::path& folder) { return folder.filename().native().starts_with(installing_prefix); }
  /// The staging, backup or uninstall folder that is or holds the path.
  static std::optional<fs::path> work_folder_of(const fs::path& path) {
    for (const auto prefix : {installing_prefix, backup_prefix, uninstall_prefix})
      if (const auto at = path.native().find(prefix); at != std::string::npos)
        return path.native().substr(0, path.native().find('/', at));
    return std::nullopt;
  }
  static bool is_snapshot(const fs::path& path) {
    return path.native().contains("/.reviewer-state/") && (path.native() + '/').contains("/baseline/");
  }
  bool is_in_community(const fs::path& path) const {
    return std::ranges::any_of(communities_, [&](const fs::path& folder) { return is_within(path, folder); });
  }

  void require_flushed(std::string_view before, const std::function<bool(Kind, const fs::path&)>& matters) const {
    for (const auto& [kind, path] : unflushed_)
      if (matters(kind, path) && is_present(kind == Kind::move ? path.parent_path() : path))
        FAIL() << path << " is not flushed before " << before;
  }
  void require_journal_flushed(std::string_view before) const {
    require_flushed(before, [](Kind, const fs::path& path) { return is_journal(path); });
  }
  void require_moves_flushed(std::string_view before) const {
    require_flushed(before,
                    [&](Kind kind, const fs::path& path) { return kind == Kind::move && is_in_community(path); });
  }
  void require_packages_flushed(std::string_view before) const {
    require_flushed(before, [&](Kind, const fs::path& path) { return is_in_community(path) && !work_folder_of(path); });
  }

  void create(const fs::path& path) {
    if (!is_present(path)) unflushed_.insert({Kind::new_name, path});
  }
  void move(const fs::path& to) {
    if (is_present(to)) return;  // it will be refused
    if (work_folder_of(source_) != work_folder_of(to)) require_journal_flushed("the move that it announces");
    if (work_folder_of(to) && is_in_community(to))
      require_flushed("the package moves", [](Kind, const fs::path& path) { return is_snapshot(path); });
    if (is_staging(source_) && !work_folder_of(to) && to.parent_path() == source_.parent_path())
      require_flushed("the swap", [&](Kind, const fs::path& path) { return is_within(path.parent_path(), source_); });
    rename(to);
  }
  void replace(const fs::path& to) {
    if (to.extension() != ".bak")  // a spare copy is read only when the flushed original is damaged
      require_flushed("it replaces a file",
                      [&](Kind kind, const fs::path& path) { return kind == Kind::content && path == source_; });
    if (is_journal(to)) {
      require_moves_flushed("the next stage");
      const auto journal = read_optional_json_document(source_).value_or(Json());
      const auto* const stage = journal.find<std::string>("stage");
      if (stage && *stage == journal_stage::committed) require_packages_flushed("the committed stage");
    }
    rename(to);
  }
  void remove(const fs::path& path) {
    if (is_journal(path)) require_moves_flushed("the end of the journal");
    if (is_snapshot(path)) require_packages_flushed("the removal of a snapshot");
    if (const auto folder = work_folder_of(path); folder && !is_staging(*folder)) {
      require_journal_flushed("the removal of a backup");
      require_packages_flushed("the removal of a backup");
      if (path == folder) unflushed_.insert({Kind::move, path});
    }
  }
  void rename(const fs::path& to) {
    std::set<Unflushed> moved{{Kind::move, source_}, {Kind::move, to}};
    for (const auto& [kind, path] : unflushed_)
      moved.emplace(
          kind, is_within(path, source_) ? to.native() + path.native().substr(source_.native().size()) : path.native());
    unflushed_ = std::move(moved);
  }
  void flush_folder(const fs::path& folder) {
    std::erase_if(unflushed_, [&](const Unflushed& entry) {
      return entry.first != Kind::content && entry.second.parent_path() == folder;
    });
  }
  void flush_volume(fs::path volume) {
    for (const auto& community : communities_)
      if (is_within(volume, community)) volume = community;
    std::erase_if(unflushed_, [&](const Unflushed& entry) { return is_within(entry.second, volume); });
  }

  std::set<Unflushed> unflushed_;
  std::set<fs::path> communities_;  // known by the work folders in them
  fs::path source_;                 // of the move that comes next
};

}  // namespace hub
