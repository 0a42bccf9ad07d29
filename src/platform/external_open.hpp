#pragma once
// Opens a folder, a file or a URL with the user's default application, without waiting for it: GIO starts the program
// or, where it knows none, xdg-open, whose failure is awaited for five seconds. Not for the GTK thread, which gives the
// activation token: without one, Wayland desktops open the program behind the Hub's window.

#include "base/result.hpp"
#include "base/text.hpp"

namespace hub {

/// What the Hub sets for its own web view alone. The programs that it opens get this variable only with a value of the
/// user's.
inline constexpr const char* compositing_variable = "WEBKIT_DISABLE_COMPOSITING_MODE";
inline constexpr const char* own_compositing_value = "talvena-hub";

/// Shows a folder in the file manager, or opens a file. "Unable to open folder: " stands before the cause, or what else
/// the path is.
Result<void> open_in_explorer(const fs::path& path, std::string_view what = "folder");

/// The address is the caller's to check. A failure tells the user what to do instead.
Result<void> open_url_in_browser(const std::string& url);

}  // namespace hub
