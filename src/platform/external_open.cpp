#include "platform/external_open.hpp"

#include <sys/wait.h>

#include <chrono>
#include <cstdlib>
#include <future>
#include <memory>

#include <gdk/gdkwayland.h>
#include <gio/gdesktopappinfo.h>

#include "platform/glib_owned.hpp"
#include "platform/jobs.hpp"

namespace hub {
namespace {

/// Only the GTK thread may ask the display, while launching reads the disk. Null without a Wayland display.
Owned<char> request_activation_token(GAppInfo* program) {
  auto* const display = gdk_display_get_default();
  if (!GDK_IS_WAYLAND_DISPLAY(display)) return {};
  struct Request {
    Owned<GAppInfo> program;
    std::promise<Owned<char>> token;
  };
  const auto answer = [](gpointer data) -> gboolean {
    const std::unique_ptr<Request> request(static_cast<Request*>(data));
    const Owned<GdkAppLaunchContext> context(gdk_display_get_app_launch_context(gdk_display_get_default()));
    request->token.set_value(Owned<char>(g_app_launch_context_get_startup_notify_id(G_APP_LAUNCH_CONTEXT(context.get()),
                                                                                    request->program.get(), nullptr)));
    return G_SOURCE_REMOVE;
  };
  auto* const request = new Request{Owned<GAppInfo>(G_APP_INFO(g_object_ref(program))), {}};
  auto token = request->token.get_future();
  g_idle_add_full(G_PRIORITY_DEFAULT, answer, request, nullptr);
  if (token.wait_for(std::chrono::seconds(2)) != std::future_status::ready) return {};  // the window has closed
  return token.get();
}

constexpr const char* token_variable = "XDG_ACTIVATION_TOKEN";

/// Programs that are activated over D-Bus get the token from here, all others from their environment.
char* repeat_token(GAppLaunchContext* context, GAppInfo*, GList*) {
  g_auto(GStrv) environment = g_app_launch_context_get_environment(context);
  return g_strdup(g_environ_getenv(environment, token_variable));
}

Owned<GAppLaunchContext> create_launch_context(GAppInfo* program) {
  const auto set_up = [](gpointer its_class, gpointer) {
    static_cast<GAppLaunchContextClass*>(its_class)->get_startup_notify_id = repeat_token;
  };
  static const GType type =
      g_type_register_static_simple(G_TYPE_APP_LAUNCH_CONTEXT, "HubLaunchContext", sizeof(GAppLaunchContextClass),
                                    set_up, sizeof(GAppLaunchContext), nullptr, GTypeFlags{});
  Owned<GAppLaunchContext> context(G_APP_LAUNCH_CONTEXT(g_object_new(type, nullptr)));
  if (const auto token = request_activation_token(program))
    g_app_launch_context_setenv(context.get(), token_variable, token.get());
  else g_app_launch_context_unsetenv(context.get(), token_variable);  // the Hub's own
  if (g_strcmp0(std::getenv(compositing_variable), own_compositing_value) == 0)
    g_app_launch_context_unsetenv(context.get(), compositing_variable);
  return context;
}

/// KDE finds programs without mimeinfo.cache, from which GIO knows them, and is the one desktop that doesn't bring the
/// package that writes it. Some desktops' xdg-open runs as long as the program, so its end is not awaited.
bool launch_with_xdg_open(GList* addresses) {
  if (!Owned<char>(g_find_program_in_path("xdg-open"))) return false;  // GLib 2.84 leaks a command that it can't find
  const Owned<GAppInfo> opener(
      g_app_info_create_from_commandline("xdg-open", nullptr, G_APP_INFO_CREATE_SUPPORTS_URIS, nullptr));
  GPid id = 0;
  const auto take_id = [](GDesktopAppInfo*, GPid started, gpointer to) { *static_cast<GPid*>(to) = started; };
  const auto flags = static_cast<GSpawnFlags>(G_SPAWN_SEARCH_PATH | G_SPAWN_DO_NOT_REAP_CHILD);
  if (!g_desktop_app_info_launch_uris_as_manager(G_DESKTOP_APP_INFO(opener.get()), addresses,
                                                 create_launch_context(opener.get()).get(), flags, nullptr, nullptr,
                                                 take_id, &id, nullptr))
    return false;
  std::packaged_task<int()> reap([id] {
    int status = 0;
    waitpid(id, &status, 0);
    return status;
  });
  auto status = reap.get_future();
  if (!start_detached(std::move(reap))) return true;
  return status.wait_for(std::chrono::seconds(5)) != std::future_status::ready || status.get() == 0;
}

/// Why the handler for this URI was not started; nothing when it was.
Owned<GError> launch(std::string address) {
  GError* error = nullptr;
  const Owned<GFile> file(g_file_new_for_uri(address.c_str()));
  const Owned<GAppInfo> program(g_file_query_default_handler(file.get(), nullptr, &error));
  GList addresses{.data = address.data()};
  if (program) g_app_info_launch_uris(program.get(), &addresses, create_launch_context(program.get()).get(), &error);
  else if (!g_error_matches(error, G_IO_ERROR, G_IO_ERROR_NOT_FOUND) && launch_with_xdg_open(&addresses))
    g_clear_error(&error);
  return Owned<GError>(error);
}

}  // namespace

Result<void> open_in_explorer(const fs::path& path, std::string_view what) {
  const Owned<char> address(g_filename_to_uri(path.c_str(), nullptr, nullptr));
  if (!address) return fail("Unable to open {}: {} is not an absolute path.", what, utf8_text(path));
  if (const auto error = launch(address.get())) return fail("Unable to open {}: {}", what, error->message);
  return {};
}

Result<void> open_url_in_browser(const std::string& url) {
  const auto error = launch(url);
  if (!error) return {};
  if (g_error_matches(error.get(), G_IO_ERROR, G_IO_ERROR_NOT_SUPPORTED))
    return fail("Aucun navigateur disponible n’a pu être ouvert. Ouvrez le lien Talvena manuellement.");
  if (g_error_matches(error.get(), G_IO_ERROR, G_IO_ERROR_PERMISSION_DENIED))
    return fail("Windows n’a pas autorisé l’ouverture du navigateur. Ouvrez le lien Talvena manuellement.");
  return fail("Le navigateur n’a pas pu être ouvert. Ouvrez le lien Talvena manuellement.");
}

}  // namespace hub
