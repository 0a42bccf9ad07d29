#include "shell/application.hpp"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <iterator>
#include <mutex>

#include "account/tokens.hpp"
#include "hub_update/application_lock.hpp"
#include "operations/activity_gate.hpp"
#include "platform/single_instance.hpp"
#include "platform/state_file.hpp"
#include "platform/system_error.hpp"
#include "platform/user_folders.hpp"
#include "platform/window.hpp"
#include "shell/deep_links.hpp"
#include "shell/dispatcher.hpp"
#include "shell/page_assets.hpp"
#include "shell/page_config.hpp"
#include "shell/start_up.hpp"

namespace hub {

template <>
inline constexpr std::array<std::string_view, 2> enum_texts<Theme>{"light", "dark"};

namespace {

using PageTheme = std::optional<Theme>;

struct DeepLinkHandoffPayload {
  std::vector<std::string> urls;
  std::vector<std::string> args;
  std::string cwd;
};
BOOST_DESCRIBE_STRUCT(DeepLinkHandoffPayload, (), (urls, args, cwd))

struct PageCall {
  std::string command;
  Json args;
};
BOOST_DESCRIBE_STRUCT(PageCall, (), (command, args))

/// The links that the page asks for when it starts: those that came before it listened. Later ones are events alone.
class CurrentLinks {
 public:
  void add(std::string link) {
    const std::lock_guard hold(mutex_);
    if (!page_listens_) links_.push_back(std::move(link));
  }
  /// A page that is loaded anew must not act again on the links of the one before.
  void page_listens() {
    const std::lock_guard hold(mutex_);
    if (std::exchange(page_listens_, true)) links_.clear();
  }
  std::vector<std::string> all() {
    const std::lock_guard hold(mutex_);
    return links_;
  }

 private:
  std::mutex mutex_;
  std::vector<std::string> links_;
  bool page_listens_ = false;
};

/// The only operations on the window that the page may call.
std::vector<Command> window_commands(Window window, CurrentLinks& links, const fs::path& folder) {
  // The answer names what still runs: after a crash of the web process, the page before had started it.
  const auto ready = [window, &links]() -> Result<std::vector<std::string>> {
    links.page_listens();
    window.page_listens();
    return running_operations();
  };
  const auto set_theme = [window, folder](PageTheme theme) -> Result<void> {
    window.set_theme(theme);
    return publish_file(folder / "theme", {write_record(theme)});  // the next window opens in it
  };
  const auto current_links = [&links]() -> Result<std::vector<std::string>> { return links.all(); };
  return {
      {.name = "shell:ready", .in_order = true, .read = reads(ready)},
      {.name = "shell:set_theme", .in_order = true, .read = reads(set_theme, Argument<PageTheme>{"theme"})},
      {.name = "shell:current_links", .in_order = true, .read = reads(current_links)},
  };
}

void take_launch(Window window, CurrentLinks& links, const Launch& launch) {
  if (const auto link = opening_link(launch.arguments)) {
    links.add(*link);
    window.send_event("deep-link://new-url", write_record(std::vector{*link}));
  }
  window.present(launch.activation);
  const auto urls = collect_deep_link_arguments(launch.arguments);
  if (urls.empty()) return;
  ignore(record_second_instance_handoff(urls), "the log is for support alone");
  window.send_event("talvena-hub-deep-link",
                    write_record(DeepLinkHandoffPayload{urls, launch.arguments, launch.folder}));
}

Result<Window> open_main_window(const fs::path& folder, bool automation) {
  auto settings = main_window();
  settings.theme = parse_record<PageTheme>(read_file(folder / "theme", 16).value_or("")).value_or(PageTheme());
  settings.storage = folder / "Storage";
  settings.cache = folder / "Cache";
  settings.automation = automation;
  return Window::open(std::move(settings));
}

/// The icon is the image that the page shows beside the Hub's name.
Result<void> set_taskbar_icon(Window window) {
  const auto is_icon = [](const PageAsset& asset) { return asset.path.starts_with("/assets/128x128"); };
  const auto icon = std::ranges::find_if(page_assets(), is_icon);
  if (icon == page_assets().end()) return fail("Unable to locate the application icon.");
  return window.set_icon(page_file(page_assets(), icon->path).content)
      .or_say("Unable to load the embedded taskbar icon: ");
}

std::atomic<bool> has_failed = false;

/// Returns the process's exit status.
Result<int> run(const Launch& launch, ApplicationOptions options) {
  auto lock = acquire_application_lock(LockMode::shared);
  if (!lock) {
    if (is_locked_elsewhere(lock.error())) return 0;  // an update is being installed
    if (const auto cache = signed_update_cache_root()) lock.error().message += fmt::format(" ({})", utf8_text(*cache));
    return std::unexpected(std::move(lock).error());
  }
  TRY(const auto folder, resolve_window_folder());
  TRY(create_folders(folder).or_say("Unable to create the window's data folder: "));
  TRY(auto instance, SingleInstance::begin(folder / "instance.lock", launch).or_say("Unable to start: "));
  if (!instance) return 0;

  TRY(const auto window, open_main_window(folder, options.automation));
  if (const auto set = set_taskbar_icon(window); !set)
    std::fputs(fmt::format("Talvena Hub taskbar icon: {}\n", set.error().message).c_str(), stderr);
  // Both outlive this function, as the threads that use them do.
  auto& links = *new CurrentLinks;
  if (auto link = opening_link(launch.arguments)) links.add(*std::move(link));
  std::ranges::move(window_commands(window, links, folder), std::back_inserter(options.commands));
  const Application application{
      .emit = [window](std::string_view event, std::string payload) { window.send_event(event, std::move(payload)); },
      .exit = [window](int status) { window.close(status); },
      .abort = [window](Failure why) { window.close(std::unexpected(std::move(why))); },
  };
  auto& dispatcher = *new Dispatcher(std::move(options.commands), application, start_up);
  std::move(*instance).listen([window, &links](const Launch& later) {
    if (has_failed) std::_Exit(1);  // a new start replaces the error dialog
    if (!window.is_open()) return false;
    take_launch(window, links, later);
    return true;
  });

  auto outcome = window.run({
      .file = [](std::string_view path) { return page_file(page_assets(), path); },
      .call =
          [&](std::string_view text, PageRequests::Answer answer) {
            auto call = parse_record<PageCall>(text);
            if (!call) return answer(error_answer(call.error().message));
            dispatcher.call(std::move(call->command), std::move(call->args), std::move(answer));
          },
  });
  finish_token_exchanges(std::chrono::seconds(5));  // under the instance's lock: the next start needs the new tokens
  return outcome;
}

Launch this_launch(std::vector<std::string> arguments) {
  for (auto& argument : arguments) argument = utf8_text(argument);
  std::error_code deleted;
  Launch launch{std::move(arguments), utf8_text(fs::current_path(deleted)), {}};
  for (const char* const variable : {"DESKTOP_STARTUP_ID", "XDG_ACTIVATION_TOKEN"})
    if (const char* const token = std::getenv(variable)) launch.activation = token;
  return launch;
}

/// On standard error, and on the screen for whoever started the Hub from the desktop.
void report(const Failure& failure) {
  auto text = failure.message;
  const auto cause = system_failure(failure.system_code).error().message;
  if (failure.system_code != 0 && !text.contains(cause)) text += ": " + cause;  // some messages leave it out
  std::fputs((text + '\n').c_str(), stderr);  // not fmt::print: it throws when standard error is closed
  has_failed = true;
  const auto settings = main_window();
  show_error_dialog(settings.name, settings.title + " could not start", utf8_text(text));
}

}  // namespace

void run_application(std::vector<std::string> arguments, ApplicationOptions options) {
  set_default_data_folders();
  const auto status = run(this_launch(std::move(arguments)), std::move(options));
  if (!status) report(status.error());
  std::fflush(nullptr);
  std::_Exit(status.value_or(1));
}

}  // namespace hub
