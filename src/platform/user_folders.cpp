#include "platform/user_folders.hpp"

#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>

#include "platform/files.hpp"

namespace hub {
namespace {

fs::path follow_own_link(const fs::path& path) {
  struct stat found{};
  const bool is_own = lstat(path.c_str(), &found) == 0 && S_ISLNK(found.st_mode) && found.st_uid == geteuid();
  return is_own ? canonical_path(path).value_or(path) : path;
}

/// The user may have moved all data, or one folder, to a larger disk and put a symlink in its place. Those who refuse
/// links, because somebody else could replace them, get the real folder.
fs::path real_folder(const fs::path& folder) {
  return follow_own_link(follow_own_link(folder.parent_path()) / folder.filename());
}

Result<fs::path> below_local_data(std::string_view name, std::string_view missing) {
  for (const char* const variable : {"LOCALAPPDATA", "APPDATA", "HOME"})
    if (const char* const base = std::getenv(variable)) return real_folder(fs::path(base) / "Talvena Hub" / name);
  return fail("{}", missing);
}

Result<fs::path> below_local_data_alone(std::string_view path) {
  const char* const base = std::getenv("LOCALAPPDATA");
  if (!base) return fail("Local application data is unavailable.");
  return fs::path(base) / path;
}

Result<fs::path> data_folder(const char* own_variable, std::string_view name, std::string_view missing) {
  if (const char* const folder = std::getenv(own_variable)) return follow_own_link(folder);
  return below_local_data(name, missing);
}

}  // namespace

void set_default_data_folders() {
  const auto set = [](const char* variable) {
    const char* const value = std::getenv(variable);
    return value && *value;
  };
  fs::path folder;
  if (set("XDG_DATA_HOME")) folder = std::getenv("XDG_DATA_HOME");
  if (!folder.is_absolute()) {  // as the XDG Base Directory specification says
    if (!set("HOME")) return;
    folder = fs::path(std::getenv("HOME")) / ".local/share";
  }
  ignore(create_folders(folder), "whoever needs the folder first says why there is none");
  const auto resolved = canonical_path(folder);
  setenv("LOCALAPPDATA", resolved.value_or(folder).c_str(), /*replace=*/0);
}

Result<fs::path> resolve_operation_state_root() {
  return data_folder("TALVENA_HUB_OPERATION_STATE_DIR", "Operations",
                     "Unable to locate the Talvena Hub operation state folder.");
}

Result<fs::path> resolve_registry_folder() {
  return data_folder("TALVENA_HUB_REGISTRY_DIR", "Registry",
                     "Unable to locate the Talvena Hub native registry folder.");
}

Result<fs::path> documentation_root_folder() {
  return data_folder("TALVENA_HUB_DOCUMENTATION_DIR", "Documentation",
                     "Unable to locate a local application data folder for Creator documentation.");
}

Result<fs::path> resolve_package_cache_folder() {
  return data_folder("TALVENA_HUB_CACHE_DIR", "PackageCache",
                     "Unable to locate a local application data folder for the download cache.");
}

Result<fs::path> resolve_installer_cache_folder() {
  return data_folder("TALVENA_HUB_INSTALLER_CACHE_DIR", "InstallerCache",
                     "Unable to locate a local application data folder for the installer cache.");
}

Result<fs::path> resolve_hub_account_folder() {
  return data_folder("TALVENA_HUB_ACCOUNT_DIR", "AccountProduction",
                     "Unable to locate the Hub account metadata folder.");
}

Result<fs::path> resolve_catalog_state_folder() {
  return data_folder("TALVENA_HUB_CREATOR_SECURITY_STATE_DIR", "CreatorSecurity",
                     "Unable to locate the catalog trust state folder.");
}

Result<fs::path> resolve_diagnostics_folder() {
  return below_local_data("Diagnostics", "Unable to locate diagnostics folder.");
}

Result<fs::path> resolve_window_folder() {
  return below_local_data("Window", "Unable to locate a local application data folder for the window.");
}

Result<fs::path> resolve_program_folder() { return below_local_data_alone("talvena-hub"); }

Result<fs::path> signed_update_cache_root() {
  TRY(const auto root, below_local_data_alone("Talvena Hub/SignedUpdateCacheProduction"));
  return real_folder(root);
}

}  // namespace hub
