#pragma once
// Opens a folder, a file or a URL with the user's default application (GIO), without a shell and without waiting for
// it.

#include "base/result.hpp"
#include "base/text.hpp"

namespace hub {

/// Shows a folder in the file manager, or opens a file. "Unable to open folder: " stands before the cause, or what else
/// the path is.
Result<void> open_in_explorer(const fs::path& path, std::string_view what = "folder");

/// The address is the caller's to check. A failure tells the user what to do instead.
Result<void> open_url_in_browser(const std::string& url);

}  // namespace hub
