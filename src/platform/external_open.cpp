#include "platform/external_open.hpp"

#include <gio/gio.h>

#include "platform/glib_owned.hpp"

namespace hub {
namespace {

/// Why the handler for this URI was not started; nothing when it was.
Owned<GError> launch(const char* address) {
  GError* error = nullptr;
  g_app_info_launch_default_for_uri(address, nullptr, &error);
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
