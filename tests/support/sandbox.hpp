#pragma once
// Test helpers: temporary folders, environment variables and child processes that clean up after themselves.

#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <fstream>
#include <functional>
#include <map>
#include <sstream>
#include <string>
#include <thread>
#include <vector>

#include "platform/files.hpp"

namespace hub {

/// A tmpfs, where flushing costs nothing.
inline fs::path memory_folder(std::uint64_t room = 1) {
  return free_space("/dev/shm").value_or(0) >= room ? "/dev/shm" : fs::temp_directory_path();
}
/// An install refuses a disk with less than 512 MiB free.
inline constexpr std::uint64_t install_room = 1 << 30;

/// What another user's Hub would meet when it asks for the folder.
inline bool is_held(const fs::path& folder) {
  const Descriptor opened(open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
  return flock(opened, LOCK_EX | LOCK_NB) != 0;
}
/// Holds the folder as that Hub would, until it is closed.
inline Descriptor hold_as_another_hub(const fs::path& folder) {
  Descriptor opened(open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
  if (flock(opened, LOCK_EX | LOCK_NB) != 0) std::abort();
  return opened;
}

/// Polls until the condition holds; false when it has not within 20 seconds.
inline bool eventually(const std::function<bool()>& condition) {
  const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds(20);
  while (!condition()) {
    if (std::chrono::steady_clock::now() > deadline) return false;
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
  }
  return true;
}

/// A temporary folder, removed with its content.
class TemporaryFolder {
 public:
  explicit TemporaryFolder(const fs::path& place = fs::temp_directory_path()) {
    auto name = (fs::canonical(place) / "hub-test-XXXXXX").string();
    if (!mkdtemp(name.data())) std::abort();
    path_ = name;
  }
  TemporaryFolder(const TemporaryFolder&) = delete;
  ~TemporaryFolder() {
    std::error_code unimportant;
    fs::remove_all(path_, unimportant);
  }

  const fs::path& path() const { return path_; }
  fs::path operator/(const fs::path& name) const { return path_ / name; }

 private:
  fs::path path_;
};

/// All that a folder holds, by relative path: contents of files, "(folder)", "(other)".
inline std::map<std::string, std::string> everything_in(const fs::path& folder) {
  std::map<std::string, std::string> found;
  for (const auto& entry : fs::recursive_directory_iterator(folder)) {
    auto& content = found[entry.path().lexically_relative(folder).string()];
    if (entry.is_symlink()) content = "(other)";
    else if (entry.is_directory()) content = "(folder)";
    else content = read_file(entry.path(), std::size_t(1) << 30).value_or("(unreadable)");
  }
  return found;
}

/// Writes a file and the folders that it needs.
inline void put_file(const fs::path& file, std::string_view content = "") {
  if (!create_folders(file.parent_path())) std::abort();
  auto writer = FileWriter::open(file, Opening::replace);
  if (!writer || !writer->write(content) || !writer->close()) std::abort();
}

/// Ways in which a state file of JSON gets damaged. `text` is a sound one.
struct Damage {
  std::string_view name;
  std::function<void(const fs::path&, std::string text)> done_to;
};
inline const std::vector<Damage> damages{
    {"empty", [](const fs::path& file, std::string) { put_file(file); }},
    {"cut", [](const fs::path& file, std::string text) { put_file(file, text.substr(0, text.size() / 2)); }},
    {"another schema",
     [](const fs::path& file, std::string text) {
       text[text.find("talvena-")] = 'T';
       put_file(file, text);
     }},
    {"a key repeated",
     [](const fs::path& file, std::string text) { put_file(file, R"({"schemaVersion":"",)" + text.substr(1)); }},
    {"200,000 levels deep", [](const fs::path& file, std::string) { put_file(file, std::string(200'000, '[')); }},
    {"larger than any limit",
     [](const fs::path& file, std::string text) {
       put_file(file, text);
       fs::resize_file(file, std::uintmax_t(1) << 40);
     }},
    {"a folder", [](const fs::path& file, std::string) { fs::create_directories(file / "with content"); }},
    {"a link to nothing", [](const fs::path& file, std::string) { fs::create_symlink("nothing", file); }},
    {"a pipe", [](const fs::path& file, std::string) { mkfifo(file.c_str(), 0600); }},
};

/// Sets or removes an environment variable for a scope.
class ScopedVariable {
 public:
  ScopedVariable(std::string name, const char* value) : name_(std::move(name)) {
    if (const char* const before = std::getenv(name_.c_str())) before_ = before, was_set_ = true;
    put(value);
  }
  ScopedVariable(const ScopedVariable&) = delete;
  ~ScopedVariable() { put(was_set_ ? before_.c_str() : nullptr); }

 private:
  void put(const char* value) { value ? setenv(name_.c_str(), value, 1) : unsetenv(name_.c_str()); }
  std::string name_, before_;
  bool was_set_ = false;
};

/// A child process, killed by the destructor.
class BackgroundProgram {
 public:
  BackgroundProgram(const char* program, std::vector<const char*> arguments) {
    arguments.push_back(nullptr);
    if (posix_spawn(&id_, program, nullptr, nullptr, const_cast<char**>(arguments.data()), environ) != 0) std::abort();
  }
  BackgroundProgram(const BackgroundProgram&) = delete;
  ~BackgroundProgram() {
    kill(id_, SIGKILL);
    waitpid(id_, nullptr, 0);
  }
  pid_t id() const { return id_; }

 private:
  pid_t id_ = 0;
};

/// A stand-in default application for folders, files and URLs that records what it is asked to open. GIO caches its
/// handlers, so use it only in a process that has opened nothing yet.
class RecordingDesktop {
 public:
  RecordingDesktop() {
    const auto program = home_ / "program";
    fs::create_directory(home_ / "applications");
    fs::remove(home_ / "opened");
    std::ofstream(program) << "#!/bin/sh\necho \"$1$WEBKIT_DISABLE_COMPOSITING_MODE\" >> "
                           << (home_ / "opened").string() << "\n";
    fs::permissions(program, fs::perms::owner_all);
    std::ofstream cache(home_ / "applications/mimeinfo.cache");
    cache << "[MIME Cache]\n";
    for (const auto* type :
         {"x-scheme-handler/https", "inode/directory", "application/octet-stream", "text/plain", "application/pdf"})
      cache << type << "=test.desktop;\n";
    std::ofstream(home_ / "applications/test.desktop")
        << "[Desktop Entry]\nType=Application\nName=Test\nExec=" << program.string() << " %u\n";
  }

  /// All that was opened, one a line, once there are so many lines; else what there is after some seconds.
  std::string opened(std::ptrdiff_t lines) const {
    for (int i = 0;; ++i) {
      std::stringstream text;
      text << std::ifstream(home_ / "opened").rdbuf();
      const auto found = text.str();
      if (i == 500 || std::ranges::count(found, '\n') >= lines) return found;
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
  }

 private:
  static const TemporaryFolder& home() {
    static const TemporaryFolder folder;
    return folder;
  }

  const TemporaryFolder& home_ = home();  // one for all tests of a process, since GIO looks for it only once
  ScopedVariable applications_{"XDG_DATA_HOME", home_.path().c_str()}, settings_{"XDG_CONFIG_HOME", "/nonexistent"},
      shared_{"XDG_DATA_DIRS", "/nonexistent"}, defaults_{"XDG_CONFIG_DIRS", "/nonexistent"};
};

}  // namespace hub
