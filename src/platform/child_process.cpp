#include "platform/child_process.hpp"

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/syscall.h>
#include <sys/wait.h>

#include <algorithm>

#include "platform/system_error.hpp"

namespace hub {
namespace {

using Clock = std::chrono::steady_clock;

bool becomes_readable(int descriptor, Clock::time_point deadline) {
  const auto ready = uninterrupted([&] {
    const auto left = std::chrono::ceil<std::chrono::milliseconds>(deadline - Clock::now()).count();
    pollfd watched{.fd = descriptor, .events = POLLIN};
    return poll(&watched, 1, static_cast<int>(std::max(left, 0L)));
  });
  return ready.value_or(0) > 0;
}

struct SpawnSettings {
  SpawnSettings() {
    posix_spawn_file_actions_init(&files);
    posix_spawnattr_init(&attributes);
    sigset_t signals;
    sigemptyset(&signals);
    posix_spawnattr_setsigmask(&attributes, &signals);
    sigfillset(&signals);
    posix_spawnattr_setsigdefault(&attributes, &signals);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID | POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);
  }
  SpawnSettings(const SpawnSettings&) = delete;
  ~SpawnSettings() {
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&files);
  }

  posix_spawn_file_actions_t files;
  posix_spawnattr_t attributes;
};

}  // namespace

Result<ChildProcess> ChildProcess::start(const fs::path& program, std::vector<std::string> arguments, Options options) {
  ChildProcess child;
  SpawnSettings settings;
  auto* const files = &settings.files;
  for (const int stream : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO})
    posix_spawn_file_actions_addopen(files, stream, "/dev/null", O_RDWR, 0);
  Descriptor write_end;
  if (options.pipes_output) {
    int ends[2];
    TRY(checked(pipe2(ends, O_CLOEXEC)));
    child.output_ = Descriptor(ends[0]);
    write_end = Descriptor(ends[1]);
    posix_spawn_file_actions_adddup2(files, write_end, STDOUT_FILENO);
  }
  if (options.keeps_errors) {  // in memory: unlike a pipe it never fills up, and the disk may be full
    child.errors_ = Descriptor(memfd_create("errors", MFD_CLOEXEC));
    posix_spawn_file_actions_adddup2(files, child.errors_, STDERR_FILENO);
  }
  if (options.image) posix_spawn_file_actions_adddup2(files, options.image->descriptor(), 3);
  posix_spawn_file_actions_addclosefrom_np(files, options.image ? 4 : 3);

  arguments.insert(arguments.begin(), program);
  std::vector<char*> pointers;
  for (auto& argument : arguments) pointers.push_back(argument.data());
  pointers.push_back(nullptr);
  const char* const path = options.image ? "/proc/self/fd/3" : program.c_str();
  if (const int error = posix_spawn(&child.id_, path, files, &settings.attributes, pointers.data(), environ))
    return system_failure(error);
  return child;
}

std::string ChildProcess::read_line(std::chrono::milliseconds timeout) {
  constexpr std::size_t max_size = 8192;
  const auto deadline = Clock::now() + timeout;
  std::string line;
  for (char next; line.size() < max_size && becomes_readable(output_, deadline); line += next)
    if (::read(output_, &next, 1) != 1 || next == '\n') break;
  return line;
}

std::string ChildProcess::errors() const {
  std::string text(4096, '\0');
  text.resize(static_cast<std::size_t>(std::max(pread(errors_, text.data(), text.size(), 0), ssize_t{0})));
  return text;
}

Result<int> ChildProcess::wait() {
  int status = 0;
  TRY(uninterrupted([&] { return waitpid(id_, &status, 0); }));
  if (!WIFEXITED(status)) return fail("Ended by signal {}", WTERMSIG(status));
  return WEXITSTATUS(status);
}

void ChildProcess::kill() {
  ::kill(id_, SIGKILL);
  ignore(wait(), "only reaps it");
}

Result<ParentProcess> ParentProcess::open(std::uint32_t id) {
  ParentProcess parent;
  parent.id_ = getppid();
  if (!std::cmp_equal(parent.id_, id)) return system_failure(ECHILD);
  parent.handle_ = Descriptor(static_cast<int>(syscall(SYS_pidfd_open, parent.id_, 0)));
  if (parent.handle_ < 0) return system_failure();
  if (getppid() != parent.id_) return system_failure(ESRCH);  // it ended meanwhile, and the id may be another's
  return parent;
}

Result<fs::path> ParentProcess::executable() const { return canonical_path(fmt::format("/proc/{}/exe", id_)); }

bool ParentProcess::wait_for_end(std::chrono::milliseconds timeout) const {
  return becomes_readable(handle_, Clock::now() + timeout);
}

Result<fs::path> running_executable() { return canonical_path("/proc/self/exe"); }

}  // namespace hub
