#include "platform/external_open.hpp"

#include <chrono>
#include <cstdlib>
#include <future>
#include <memory>

#include <gdk/gdk.h>

#include "platform/glib_owned.hpp"

namespace hub {
namespace {

/// Without an activation token, Wayland desktops open the program behind the Hub's window. Only the GTK thread may ask
/// the display for one, while looking for the program and starting it reads the disk.
char* request_activation_token(GAppLaunchContext*, GAppInfo* program, GList* files) {
  if (!gdk_display_get_default()) return nullptr;
  struct Request {
    Owned<GAppInfo> program;
    Owned<GList> files;
    std::promise<Owned<char>> token;
  };
  const auto answer = [](gpointer data) -> gboolean {
    const std::unique_ptr<Request> request(static_cast<Request*>(data));
    const Owned<GdkAppLaunchContext> context(gdk_display_get_app_launch_context(gdk_display_get_default()));
    request->token.set_value(Owned<char>(g_app_launch_context_get_startup_notify_id(
        G_APP_LAUNCH_CONTEXT(context.get()), request->program.get(), request->files.get())));
    return G_SOURCE_REMOVE;
  };
  const auto share = [](gconstpointer object, gpointer) { return g_object_ref(const_cast<gpointer>(object)); };
  auto* const request = new Request{
      Owned<GAppInfo>(G_APP_INFO(g_object_ref(program))), Owned<GList>(g_list_copy_deep(files, share, nullptr)), {}};
  auto token = request->token.get_future();
  g_idle_add_full(G_PRIORITY_DEFAULT, answer, request, nullptr);
  const bool came = token.wait_for(std::chrono::seconds(2)) == std::future_status::ready;  // not when the window closes
  return came ? token.get().release() : nullptr;
}

Owned<GAppLaunchContext> create_launch_context() {
  const auto set_up = [](gpointer context_class, gpointer) {
    static_cast<GAppLaunchContextClass*>(context_class)->get_startup_notify_id = request_activation_token;
  };
  static const GType type =
      g_type_register_static_simple(G_TYPE_APP_LAUNCH_CONTEXT, "HubLaunchContext", sizeof(GAppLaunchContextClass),
                                    set_up, sizeof(GAppLaunchContext), nullptr, GTypeFlags{});
  Owned<GAppLaunchContext> context(G_APP_LAUNCH_CONTEXT(g_object_new(type, nullptr)));
  if (g_strcmp0(std::getenv(compositing_variable), own_compositing_value) == 0)
    g_app_launch_context_unsetenv(context.get(), compositing_variable);
  return context;
}

/// Why the handler for this URI was not started; nothing when it was.
Owned<GError> launch(const char* address) {
  GError* error = nullptr;
  g_app_info_launch_default_for_uri(address, create_launch_context().get(), &error);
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
  const auto error = launch(url.c_str());
  if (!error) return {};
  if (g_error_matches(error.get(), G_IO_ERROR, G_IO_ERROR_NOT_SUPPORTED))
    return fail("Aucun navigateur disponible n’a pu être ouvert. Ouvrez le lien Talvena manuellement.");
  if (g_error_matches(error.get(), G_IO_ERROR, G_IO_ERROR_PERMISSION_DENIED))
    return fail("Windows n’a pas autorisé l’ouverture du navigateur. Ouvrez le lien Talvena manuellement.");
  return fail("Le navigateur n’a pas pu être ouvert. Ouvrez le lien Talvena manuellement.");
}

}  // namespace hub
