#include "hub_update/helper.hpp"

#include <cerrno>
#include <csignal>
#include <cstdio>

#include "base/uuid.hpp"
#include "hub_update/application_lock.hpp"
#include "hub_update/hub_version.hpp"
#include "hub_update/installer.hpp"
#include "hub_update/update_cache.hpp"
#include "hub_update/update_receipt.hpp"
#include "platform/child_process.hpp"
#include "platform/program_version.hpp"

namespace hub {
namespace {

constexpr std::chrono::seconds parent_timeout(120);

/// One run, after everything has been verified.
struct Handoff {
  fs::path hub;  // the parent's executable
  Release release;
  LockedCacheDirectory folder;
  FileReader installer;
  HubUpdateReceipt receipt{.expected_version = release.version};
  std::string receipt_name = fmt::format("result-{}.json", format_uuid(random_uuid()));
};

Result<void> write_receipt(Handoff& handoff) {
  return write_update_receipt(handoff.folder, handoff.receipt_name, handoff.receipt);
}

Result<HashedFile> hash_executable(const fs::path& path) {
  TRY(const auto file, open_update_file_no_follow(path));
  return sha256_of_open_file(file);
}

/// The parent's executable, of which this program must be an exact copy.
Result<fs::path> verify_parent(const ParentProcess& parent) {
  const auto hub = parent.executable(), helper = running_executable();
  if (!hub) return fail("Unable to verify update parent image");
  if (hub->filename() != hub_executable_name) return fail("Unexpected update parent application");
  if (!helper) return fail("Unable to locate update helper");
  TRY(const auto original, hash_executable(*hub));
  TRY(const auto copy, hash_executable(*helper));
  if (copy != original) return fail("Update helper does not match its parent Hub");
  return hub;
}

Result<Handoff> verify_handoff(const ParentProcess& parent, std::string_view installer_sha256) {
  TRY(auto hub, verify_parent(parent));
  TRY(auto release, fetch_newer_hub_release());
  if (release.installer.sha256 != installer_sha256)
    return fail("The Hub publication changed before the update handoff");
  TRY(auto folder, open_release_folder(release));
  TRY(auto installer, open_verified_cached_installer(folder, release));
  return Handoff{std::move(hub), std::move(release), std::move(folder), std::move(installer)};
}

/// Refuses links anywhere on its path.
Result<FileReader> open_hub(const fs::path& hub) {
  TRY(const auto folder, open_locked_cache_directory(hub.parent_path()));
  return open_update_file_no_follow(folder / hub.filename());
}

Result<std::string> read_installed_hub_version(const fs::path& hub) {
  TRY(const auto file, open_hub(hub));
  const auto version = read_program_version(file);
  if (!version) return fail("Unable to inspect installed Hub version");
  if (!*version) return fail("Installed Hub version is unavailable");
  if (!parse_hub_version(**version)) return fail("Invalid installed Hub version resource");
  return **version;
}

/// Notes its exit code, and answers what it wrote to its standard error.
Result<std::string> run_installer(Handoff& handoff) {
  // A lease holds a writer back for 45 seconds only, and some file systems have none; the Hub may have taken longer.
  if (!handoff.installer.keep_writers_out()) return fail("It is open for writing.");
  TRY(verify_open_installer(handoff.installer, handoff.release));
  TRY(make_executable(handoff.installer));
  TRY(auto installer, ChildProcess::start(handoff.release.installer.file_name, {"/S", "/UPDATE"},
                                          {.image = &handoff.installer, .keeps_errors = true}));
  TRY(handoff.receipt.installer_exit_code, installer.wait());
  return utf8_text(installer.errors());
}

Result<void> run_verified_hub_installer(Handoff& handoff) {
  auto& receipt = handoff.receipt;
  receipt.stage = "acquiring-restart-lock";
  TRY(const auto lock, acquire_application_lock(LockMode::exclusive));
  receipt.stage = "installing";
  TRY(write_receipt(handoff));
  TRY(const auto errors, run_installer(handoff).or_say("Unable to start verified Hub installer: "));
  if (receipt.installer_exit_code != 0u)
    return fail("The Hub installer did not complete successfully: {}", trim_white_space(errors));
  receipt.stage = "verifying-installed-version";
  TRY(receipt.observed_version, read_installed_hub_version(handoff.hub));
  receipt.version_confirmed = receipt.observed_version == receipt.expected_version;
  if (!receipt.version_confirmed) return fail("The installed Hub version does not match the signed update");
  receipt.stage = "relaunching";
  return {};
}

bool relaunch_updated_hub(const fs::path& hub) { return open_hub(hub) && ChildProcess::start(hub, {}, {}); }

Result<void> run_verified_update_helper(std::uint32_t parent_id, std::string_view installer_sha256) {
  const auto parent = ParentProcess::open(parent_id);
  if (!parent && parent.error().system_code == ECHILD)
    return fail("Update helper was not started by the expected Hub process");
  if (!parent) return fail("Update parent is unavailable");
  TRY(auto handoff, verify_handoff(*parent, installer_sha256));
  TRY(write_receipt(handoff));

  std::signal(SIGPIPE, SIG_IGN);
  if (std::puts(std::string(update_ready_line).c_str()) < 0 || std::fflush(stdout) != 0)
    return fail("Unable to acknowledge update handoff");
  const bool has_closed = parent->wait_for_end(parent_timeout);
  auto result = has_closed ? run_verified_hub_installer(handoff)
                           : Result<void>(fail("The Hub did not close; no installer was started"));
  if (!result) {
    handoff.receipt.reason = result.error().message;
    ignore(write_receipt(handoff), "without a reason the next Hub still sees that the update was not completed");
  }
  if (!has_closed) return result;
  handoff.receipt.relaunch_started = relaunch_updated_hub(handoff.hub);
  if (result && !handoff.receipt.relaunch_started) result = fail("The updated Hub could not be restarted");
  handoff.receipt.outcome = result ? "completed" : "failed";
  ignore(write_receipt(handoff), "nobody is left to tell");
  return result;
}

std::optional<std::uint32_t> parse_process_id(std::string_view text) {
  const auto number = parse_decimal(text.substr(text.starts_with('+') ? 1 : 0));
  if (!number || !std::in_range<std::uint32_t>(*number)) return std::nullopt;
  return static_cast<std::uint32_t>(*number);
}

}  // namespace

bool run_update_helper_if_requested(const std::vector<std::string>& arguments) {
  if (arguments.size() < 2 || arguments[1] != update_helper_switch) return false;
  const auto parent_id = arguments.size() == 4 ? parse_process_id(arguments[2]) : std::nullopt;
  if (!parent_id) return true;
  // Seen only by somebody who starts the helper by hand: the Hub gives it no standard error.
  if (const auto result = run_verified_update_helper(*parent_id, arguments[3]); !result)
    std::fputs((result.error().message + '\n').c_str(), stderr);
  return true;
}

}  // namespace hub
