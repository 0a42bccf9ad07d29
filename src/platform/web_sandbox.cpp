#include "platform/web_sandbox.hpp"

#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>

#include <glib.h>

namespace hub {

Result<void> probe_web_sandbox() {
  for (const char* const variable : {"HOME", "XAUTHORITY"}) {  // as after `su` or `sudo -E`
    const char* const path = std::getenv(variable);
    struct stat status;
    if (path && stat(path, &status) == 0 && status.st_uid != geteuid())
      return fail("{} belongs to another user", variable);
  }
  // The namespaces and mounts that WebKit asks for: containers often allow some of them and forbid others.
  constexpr auto trial =
      "/usr/bin/bwrap --unshare-uts --unshare-pid --unshare-net --ro-bind / / --proc /proc --dev /dev /bin/true";
  g_autofree char* complaint = nullptr;
  g_autoptr(GError) error = nullptr;
  int status = 0;
  if (!g_spawn_command_line_sync(trial, nullptr, &complaint, &status, &error)) return fail("{}", error->message);
  if (status != 0) return fail("{}", g_strchomp(complaint));
  return {};
}

}  // namespace hub
