#include "platform/single_instance.hpp"

#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstddef>
#include <thread>

#include "base/uuid.hpp"
#include "platform/system_error.hpp"

namespace hub {
namespace {

using namespace std::chrono_literals;

constexpr auto timeout = 10s;  // for a Hub that holds the lock but does not listen yet, or no longer

Descriptor with_receive_timeout(int socket) {
  const timeval limit{.tv_sec = timeout.count(), .tv_usec = 0};
  setsockopt(socket, SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof limit);
  return Descriptor(socket);
}

int new_socket() { return socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0); }

/// Calls bind() or connect() with an abstract socket address: no path can be too long, and a crash leaves nothing
/// behind.
template <class Call>
bool at_address(Call call, int socket, std::string_view name) {
  sockaddr_un address{.sun_family = AF_UNIX, .sun_path = {}};
  const auto length = name.copy(address.sun_path + 1, sizeof address.sun_path - 1);
  const auto size = static_cast<socklen_t>(offsetof(sockaddr_un, sun_path) + 1 + length);
  return call(socket, reinterpret_cast<const sockaddr*>(&address), size) == 0;
}

/// The peer's PID (SO_PEERCRED), when it runs as this user.
std::optional<pid_t> own_peer(int connection) {
  ucred other{};
  socklen_t size = sizeof other;
  if (getsockopt(connection, SOL_SOCKET, SO_PEERCRED, &other, &size) != 0 || other.uid != getuid()) return {};
  return other.pid;
}

/// An exited process keeps its locks and sockets until its last thread returns from uninterruptible disk I/O.
bool has_ended(pid_t process) { return !is_present(fs::path("/proc") / std::to_string(process) / "exe"); }

bool send_all(int connection, std::string_view bytes) {
  while (!bytes.empty()) {
    const auto sent = send(connection, bytes.data(), bytes.size(), MSG_NOSIGNAL);
    if (sent <= 0) return false;
    bytes.remove_prefix(static_cast<std::size_t>(sent));
  }
  return shutdown(connection, SHUT_WR) == 0;
}

/// Nothing when the peer timed out before the end of its message.
std::optional<std::string> receive_all(int connection) {
  std::string bytes;
  for (char block[4096];;) {
    const auto size = recv(connection, block, sizeof block, 0);
    if (size < 0) return {};
    if (size == 0) return bytes;
    bytes.append(block, static_cast<std::size_t>(size));
  }
}

// Each text ends with a NUL byte, which none can hold.
std::string pack(const Launch& launch) {
  std::string bytes = launch.folder + '\0' + launch.activation + '\0';
  for (const auto& argument : launch.arguments) bytes += argument + '\0';
  return bytes;
}

Launch unpack(std::string_view bytes) {
  const auto next = [&] {
    const auto text = bytes.substr(0, bytes.find('\0'));
    bytes.remove_prefix(std::min(text.size() + 1, bytes.size()));
    return std::string(text);
  };
  Launch launch{.arguments = {}, .folder = next(), .activation = next()};
  while (!bytes.empty()) launch.arguments.push_back(next());
  return launch;
}

/// Derived from the random text in the lock file, which other users cannot read, so they cannot take the name first.
std::string socket_name(const fs::path& lock) {
  return sha256_lower_hex(canonical_path(lock).value_or(lock).native() + read_file(lock, 64).value_or(""));
}

enum class Answer { taken, none, has_ended };

Answer hand_over(const Launch& launch, const fs::path& lock) {
  const auto connection = with_receive_timeout(new_socket());
  if (!at_address(connect, connection, socket_name(lock))) return Answer::none;
  const auto other = own_peer(connection);
  if (!other) return Answer::none;
  char taken;
  if (send_all(connection, pack(launch)) && recv(connection, &taken, 1, 0) == 1) return Answer::taken;
  return has_ended(*other) ? Answer::has_ended : Answer::none;
}

}  // namespace

Result<std::optional<SingleInstance>> SingleInstance::begin(const fs::path& path, const Launch& launch) {
  auto deadline = std::chrono::steady_clock::now() + timeout;
  while (true) {
    auto lock = FileLock::try_now(path, LockMode::exclusive);
    if (lock) {
      // Never truncated: a full disk would not give the block back.
      ignore(lock->file().write_at(0, format_uuid(random_uuid())), "what the file holds already serves as well");
      Descriptor listener(new_socket());
      if (!at_address(bind, listener, socket_name(path)) || ::listen(listener, 16) != 0) return system_failure();
      return SingleInstance(*std::move(lock), std::move(listener));
    }
    if (!is_locked_elsewhere(lock.error())) return std::unexpected(lock.error());
    const auto answer = hand_over(launch, path);
    if (answer == Answer::taken) return std::nullopt;
    if (answer == Answer::has_ended) deadline = std::chrono::steady_clock::now() + timeout;
    if (std::chrono::steady_clock::now() > deadline) return fail("The Hub that runs already does not answer.");
    std::this_thread::sleep_for(20ms);
  }
}

void SingleInstance::listen(std::function<bool(const Launch&)> take) && {
  std::thread([self = std::move(*this), take = std::move(take)] {
    while (true) {
      const auto connection = with_receive_timeout(accept4(self.listener_, nullptr, nullptr, SOCK_CLOEXEC));
      if (connection < 0) std::this_thread::sleep_for(100ms);  // EMFILE would come again at once
      if (!own_peer(connection)) continue;
      const auto launch = receive_all(connection);
      if (launch && take(unpack(*launch))) send(connection, "", 1, MSG_NOSIGNAL);
    }
  }).detach();
}

}  // namespace hub
