#include "platform/folder_tree.hpp"

namespace hub {
namespace {

Result<void> collect(const fs::path& folder, const std::string& prefix, const TreeTexts& texts, FolderTree& tree) {
  TRY(const auto entries, list_folder(folder).or_say(texts.list));
  for (const auto& [name, kind] : entries) {
    if (kind == EntryKind::other) return fail("{}: {}.", texts.other, utf8_text(prefix + name));
    (kind == EntryKind::folder ? tree.folders : tree.files).push_back(prefix + name);
    if (kind == EntryKind::folder) TRY(collect(folder / name, prefix + name + '/', texts, tree));
  }
  return {};
}

}  // namespace

Result<FolderTree> list_tree(const fs::path& root, const TreeTexts& texts) {
  FolderTree tree;
  TRY(collect(root, "", texts, tree));
  return tree;
}

}  // namespace hub
