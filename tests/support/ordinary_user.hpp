#pragma once
// For tests of permissions, mounts and full disks. They behave the same whether root or anybody else runs them.

#include <fcntl.h>
#include <linux/capability.h>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <sched.h>
#include <sys/mount.h>
#include <sys/prctl.h>
#include <sys/syscall.h>

#include <cstring>

#include <gtest/gtest.h>

#include "support/sandbox.hpp"

namespace hub {

/// Starts `body` in a child process. Its failed expectations are printed, and fail the test in expect_passed().
inline pid_t start_test_process(const std::function<void()>& body) {
  std::fflush(nullptr);  // the child would print it again
  const pid_t child = fork();
  if (child != 0) return child;
  [&]() noexcept { body(); }();  // an exception must not reach the child's copy of the test runner
  std::fflush(nullptr);
  _exit(testing::Test::HasFailure() ? 1 : 0);
}

inline void expect_passed(pid_t test_process) {
  int status = 1;
  waitpid(test_process, &status, 0);
  EXPECT_EQ(status, 0) << "a child process of this test failed";
}

namespace ordinary_user {

/// The only capability that stays within reach is the one to mount.
inline void allow_mounting(bool allowed) {
  constexpr std::uint32_t mounting = 1u << CAP_SYS_ADMIN;
  __user_cap_header_struct header{_LINUX_CAPABILITY_VERSION_3, 0};
  __user_cap_data_struct sets[2]{{.effective = allowed ? mounting : 0, .permitted = mounting}};
  ASSERT_EQ(syscall(SYS_capset, &header, sets), 0);
}

}  // namespace ordinary_user

/// Runs `body` in a child process as user 1000 of a user namespace. That user owns the test's files, but neither it nor
/// a program that it starts passes a permission check as root would. Its mounts are private and end with it.
inline void as_ordinary_user(const std::function<void()>& body) {
#ifdef __SANITIZE_THREAD__
  GTEST_SKIP() << "ThreadSanitizer's own thread keeps a process out of a new user namespace";
#endif
  expect_passed(start_test_process([&] {
    const auto user = getuid(), group = getgid();
    ASSERT_EQ(unshare(CLONE_NEWUSER | CLONE_NEWNS), 0) << "user namespaces are not allowed here";
    std::ofstream("/proc/self/setgroups") << "deny";
    std::ofstream("/proc/self/uid_map") << fmt::format("1000 {} 1", user);
    std::ofstream("/proc/self/gid_map") << fmt::format("1000 {} 1", group);
    ASSERT_EQ(getuid(), 1000u);
    ordinary_user::allow_mounting(false);
    body();
  }));
}

/// Makes a system call fail for the rest of this process's life. Only inside as_ordinary_user().
inline void fail_system_call(std::uint32_t number, std::uint32_t error) {
  sock_filter filter[] = {
      BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)), BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, number, 0, 1),
      BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | error), BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW)};
  const sock_fprog program{std::size(filter), filter};
  ASSERT_EQ(prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0), 0);
  ASSERT_EQ(prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &program), 0);
}

/// Something mounted on a folder. Only inside as_ordinary_user().
class Mount {
 public:
  /// The folder on itself: no rename crosses its border (EXDEV), and it cannot be removed (EBUSY).
  explicit Mount(const fs::path& folder) : Mount(folder, folder) {}
  /// One folder under a second path.
  Mount(const fs::path& folder, const fs::path& second) : Mount(folder, second, nullptr, MS_BIND, "") {}
  Mount(const Mount&) = delete;
  ~Mount() {
    ordinary_user::allow_mounting(true);
    umount2(fmt::format("/proc/self/fd/{}", int{root_}).c_str(), MNT_DETACH);
    ordinary_user::allow_mounting(false);
  }

 protected:
  Mount(const fs::path& source, const fs::path& folder, const char* type, unsigned long flags,
        const std::string& options) {
    fs::create_directories(folder);
    ordinary_user::allow_mounting(true);
    EXPECT_EQ(mount(source.c_str(), folder.c_str(), type, flags, options.c_str()), 0) << std::strerror(errno);
    ordinary_user::allow_mounting(false);
    root_ = Descriptor(open(folder.c_str(), O_PATH | O_CLOEXEC));
  }

 private:
  Descriptor root_;  // the folder may move
};

/// An empty tmpfs that really gets full. Only inside as_ordinary_user().
class SmallDisk : Mount {
 public:
  explicit SmallDisk(const fs::path& folder, std::size_t size = 4 << 20)
      : Mount("tmpfs", folder, "tmpfs", 0, fmt::format("size={},mode=700", size)), folder_(folder) {}

  /// Takes all space but `left` bytes, by a file without a name.
  void fill(std::size_t left = 0) {
    if (filler_ < 0) filler_ = Descriptor(open(folder_.c_str(), O_TMPFILE | O_WRONLY | O_CLOEXEC, 0600));
    const std::string page(4096, 'x');
    while (free_space(folder_).value() > left) ASSERT_GT(write(filler_, page.data(), page.size()), 0);
  }
  void free() { filler_ = Descriptor(); }

 private:
  const fs::path folder_;
  Descriptor filler_;
};

}  // namespace hub
