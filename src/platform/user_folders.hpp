#pragma once
// Where the Hub keeps its data. Each folder has an environment variable that overrides it, even when empty; otherwise
// it lies below the first of LOCALAPPDATA, APPDATA and HOME that is set. A symlink in its place is followed if it is
// the user's own. Nothing is cached and nothing created.

#include "base/result.hpp"
#include "base/text.hpp"

namespace hub {

/// Sets LOCALAPPDATA, if unset, to $XDG_DATA_HOME or ~/.local/share: created when missing and free of links, since some
/// folders are opened without following any. APPDATA is never set: it marks an invented profile (see game_profile.hpp).
/// For main(), before any thread starts.
void set_default_data_folders();

Result<fs::path> resolve_operation_state_root();
Result<fs::path> resolve_registry_folder();
Result<fs::path> documentation_root_folder();
Result<fs::path> resolve_package_cache_folder();
Result<fs::path> resolve_installer_cache_folder();
Result<fs::path> resolve_hub_account_folder();
Result<fs::path> resolve_catalog_state_folder();
Result<fs::path> resolve_diagnostics_folder();
Result<fs::path> resolve_window_folder();
/// Where the installer (desktop/setup.sh) puts the program.
Result<fs::path> resolve_program_folder();
/// Below LOCALAPPDATA alone.
Result<fs::path> signed_update_cache_root();

}  // namespace hub
