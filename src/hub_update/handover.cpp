#include "hub_update/handover.hpp"

#include "base/uuid.hpp"
#include "hub_update/helper.hpp"
#include "hub_update/installer.hpp"
#include "hub_update/update_cache.hpp"
#include "operations/activity_gate.hpp"
#include "platform/child_process.hpp"
#include "platform/user_folders.hpp"

namespace hub {
namespace {

constexpr std::chrono::seconds helper_timeout(150);

/// The installer replaces one file. A Hub that runs from anywhere else would close and come back unchanged.
Result<FileReader> open_installed_hub() {
  const auto running = running_executable();
  if (!running) return fail("Unable to locate the running Hub");
  TRY(const auto folder, resolve_program_folder());
  if (*running != canonical_path(folder).value_or(folder) / hub_executable_name)
    return fail("Cette version du Hub se met à jour avec un nouvel installateur Talvena.");
  return open_update_file_no_follow(*running);
}

Result<FileReader> make_helper_copy(const FileReader& hub, const fs::path& path) {
  TRY(const auto expected, sha256_of_open_file(hub));
  TRY(copy_file_to_free_place(hub.path(), path).or_say("Unable to copy update helper: "));
  constexpr std::string_view unsaved = "Unable to save update helper: ";
  TRY(auto file, FileWriter::open(path, Opening::keep).or_say(unsaved));
  TRY(file.flush().or_say(unsaved));
  TRY(file.close().or_say(unsaved));
  TRY(auto copy, open_update_file_no_follow(path));
  TRY(const auto found, sha256_of_open_file(copy));
  if (found != expected) return fail("Update helper integrity verification failed");
  TRY(make_executable(copy).or_say("Unable to prepare update helper: "));
  return copy;
}

Result<void> launch_update_helper(const Release& release) {
  TRY(const auto folder, open_release_folder(release));
  TRY(const auto installer, open_verified_cached_installer(folder, release));
  TRY(const auto hub, open_installed_hub());
  TRY(const auto handoff,
      open_locked_cache_directory(folder.path() / fmt::format("{}{}", handoff_prefix, format_uuid(random_uuid()))));
  TRY(const auto copy, make_helper_copy(hub, handoff / update_helper_name));

  auto helper =
      ChildProcess::start(handoff.path() / update_helper_name,
                          {std::string(update_helper_switch), std::to_string(getpid()), release.installer.sha256},
                          {.image = &copy, .pipes_output = true});
  if (!helper) return fail("Impossible de préparer le redémarrage du Hub.");
  if (trim_white_space(helper->read_line(helper_timeout)) == update_ready_line) return {};
  helper->kill();
  return fail("La préparation du redémarrage a échoué. Le Hub reste ouvert.");
}

}  // namespace

Result<void> launch_verified_hub_update(const Application& application) {
  TRY(auto activity, HubUpdateActivity::begin());
  TRY(const auto release, fetch_newer_hub_release());
  TRY(launch_update_helper(release));
  activity.keep();
  application.exit(0);
  return {};
}

}  // namespace hub
