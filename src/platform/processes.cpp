#include "platform/processes.hpp"

#include <algorithm>

#include "platform/files.hpp"

namespace hub {
namespace {

std::string base_name(std::string_view path) { return std::string(path.substr(path.find_last_of("/\\") + 1)); }

bool is_windows_program(std::string_view name) { return ascii_lower(name).ends_with(".exe"); }

/// Under Wine, /proc/PID/exe names the loader and argv[0] the Windows program. Empty for kernel threads and for a
/// process that has just exited.
std::string executable_name(const fs::path& process) {
  std::error_code unreadable;  // another user's
  std::string path = fs::read_symlink(process / "exe", unreadable);
  if (path.ends_with(" (deleted)")) path.resize(path.size() - 10);
  auto name = base_name(path);
  if (is_windows_program(name)) return name;
  auto arguments = read_file(process / "cmdline", 4 << 20).value_or("");
  arguments.resize(std::min(arguments.size(), arguments.find('\0')));
  if (auto own_name = base_name(arguments); name.empty() || is_windows_program(own_name)) return own_name;
  return name;
}

}  // namespace

Result<std::vector<std::string>> list_process_names() {
  TRY(auto folder, FolderReader::open("/proc"));
  std::vector<std::string> names;
  while (true) {
    TRY(const auto entry, folder.next());
    if (!entry) return names;
    if (!parse_decimal(entry->name)) continue;
    if (auto name = executable_name(fs::path("/proc") / entry->name); !name.empty()) names.push_back(std::move(name));
  }
}

}  // namespace hub
