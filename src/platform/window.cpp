#include "platform/window.hpp"

#include <algorithm>
#include <atomic>
#include <clocale>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <utility>
#include <vector>

#include <gdk/gdkwayland.h>
#include <gdk/gdkx.h>
#include <webkit2/webkit2.h>

#include "platform/external_open.hpp"
#include "platform/glib_owned.hpp"
#include "platform/web_sandbox.hpp"

namespace hub {
namespace {

constexpr const char* page_origin = "talvena://localhost/";

// Room for the title bar and, as GDK's work area on Wayland is the whole monitor, for the desktop's panel.
constexpr int frame_height = 90;

// A call is a script message, "ID JSON", and its answer a call of hubAnswer(). WebKit's own replies are unsafe: it
// reads their JSCValue in a shared JavaScript VM, which it replaces after 10 idle seconds, so a late reply corrupts
// memory. Ids are random, so that the answer to a page that was since reloaded finds no call.
constexpr const char* bridge_script = R"js({
  const waiting = new Map()
  window.hubCall = (json) => new Promise((resolve) => {
    const id = crypto.randomUUID()
    waiting.set(id, resolve)
    webkit.messageHandlers.hub.postMessage(`${id} ${json}`)
  })
  window.hubAnswer = (id, json) => {
    waiting.get(id)?.(json)
    waiting.delete(id)
  }
})js";

// Longer answers are fetched through the page's URL scheme: as a script's argument, every MiB blocks the GTK thread for
// 15 to 30 ms.
constexpr std::size_t max_inline_answer = 256 * 1024;
constexpr std::string_view long_answers = "/answers/";

/// A FIFO of tasks for the GTK thread, run in slices of 4 ms so that the window stays responsive.
class MainThreadWork {
 public:
  using Task = std::move_only_function<void()>;

  void add(Task task) {
    const std::lock_guard hold(mutex_);
    tasks_.push_back(std::move(task));
    if (tasks_.size() == 1) g_idle_add_full(G_PRIORITY_DEFAULT, on_idle, this, nullptr);
  }

 private:
  static gboolean on_idle(gpointer self) { return static_cast<MainThreadWork*>(self)->run_some(); }

  bool run_some() {
    const auto deadline = g_get_monotonic_time() + 4000;
    std::unique_lock hold(mutex_);
    while (!tasks_.empty() && g_get_monotonic_time() < deadline) {
      // Popped only when done: with an empty queue, add() would register a second idle callback.
      auto& task = tasks_.front();
      hold.unlock();
      task();
      hold.lock();
      tasks_.pop_front();
    }
    return !tasks_.empty();
  }

  std::mutex mutex_;
  std::deque<Task> tasks_;
};

void finish(WebKitURISchemeRequest* request, PageFile file) {
  auto* const content = new std::string(std::move(file.content));
  const auto drop = [](gpointer text) { delete static_cast<std::string*>(text); };
  auto* const bytes = g_bytes_new_with_free_func(content->data(), content->size(), drop, content);
  const Owned<GInputStream> stream(g_memory_input_stream_new_from_bytes(bytes));
  const Owned<WebKitURISchemeResponse> response(
      webkit_uri_scheme_response_new(stream.get(), static_cast<gint64>(g_bytes_get_size(bytes))));
  g_bytes_unref(bytes);

  auto* const headers = soup_message_headers_new(SOUP_MESSAGE_HEADERS_RESPONSE);
  soup_message_headers_append(headers, "Content-Type", file.content_type.c_str());  // the page reads it from here
  if (!file.policy.empty()) soup_message_headers_append(headers, "Content-Security-Policy", file.policy.c_str());
  webkit_uri_scheme_response_set_content_type(response.get(), file.content_type.c_str());
  webkit_uri_scheme_response_set_http_headers(response.get(), headers);
  webkit_uri_scheme_request_finish_with_response(request, response.get());
}

gboolean decide_navigation(WebKitWebView*, WebKitPolicyDecision* decision, WebKitPolicyDecisionType type, gpointer) {
  if (type == WEBKIT_POLICY_DECISION_TYPE_RESPONSE) return FALSE;
  auto* const action =
      webkit_navigation_policy_decision_get_navigation_action(WEBKIT_NAVIGATION_POLICY_DECISION(decision));
  const char* const to = webkit_uri_request_get_uri(webkit_navigation_action_get_request(action));
  if (type == WEBKIT_POLICY_DECISION_TYPE_NAVIGATION_ACTION && g_str_has_prefix(to, page_origin)) return FALSE;
  webkit_policy_decision_ignore(decision);
  return TRUE;
}

// The context menu shows only for editing and copying text: it must not open, reload or save parts of the page.
gboolean hides_menu(WebKitWebView*, WebKitContextMenu*, GdkEvent*, WebKitHitTestResult* at, gpointer) {
  if (webkit_hit_test_result_context_is_editable(at)) return FALSE;
  return !webkit_hit_test_result_context_is_selection(at) || webkit_hit_test_result_context_is_link(at) ||
         webkit_hit_test_result_context_is_image(at);
}

/// The desktop's languages, best first, as the web view takes them: fr_FR and fr, but not fr_FR.UTF-8.
std::vector<const char*> languages() {
  std::vector<const char*> names;
  for (auto name = g_get_language_names(); *name; ++name)
    if (!std::strpbrk(*name, ".@")) names.push_back(*name);
  names.push_back(nullptr);
  return names;
}

/// The GSettings that hold GNOME's color-scheme, which GTK 3 ignores. Null on other desktops.
GSettings* find_gnome_style() {
  auto* const schemas = g_settings_schema_source_get_default();
  auto* const schema =
      schemas ? g_settings_schema_source_lookup(schemas, "org.gnome.desktop.interface", TRUE) : nullptr;
  if (!schema) return nullptr;
  const bool has_style = g_settings_schema_has_key(schema, "color-scheme");
  g_settings_schema_unref(schema);
  return has_style ? g_settings_new("org.gnome.desktop.interface") : nullptr;
}

/// The web process decodes pictures and parses HTML from add-on authors.
void confine_web_process(WebKitWebContext* context) {
  const auto probe = probe_web_sandbox();
  webkit_web_context_set_sandbox_enabled(context, probe.has_value());
  if (!probe) std::fprintf(stderr, "Talvena Hub runs its page without a sandbox: %s\n", probe.error().message.c_str());
}

bool open_display(const std::string& program) {
  static const bool opened = [&] {
    // The desktop's language is for the web view's own menus and dialogs, and for typing; numbers stay as they are.
    gtk_disable_setlocale();
    std::setlocale(LC_CTYPE, "");
    std::setlocale(LC_MESSAGES, "");
    g_set_prgname(program.c_str());  // by which the desktop finds the icon
    return gtk_init_check(nullptr, nullptr);
  }();
  return opened;
}

struct Size {
  int width, height;
};

/// Reduces the size to what the window can fill on that monitor.
Size fit(Size size, GdkMonitor* monitor) {
  GdkRectangle area{0, 0, G_MAXINT, G_MAXINT};
  gdk_monitor_get_workarea(monitor, &area);
  return {std::min(size.width, area.width), std::min(size.height, std::max(0, area.height - frame_height))};
}

bool prefers_dark(GtkSettings* desktop) {
  gboolean prefers = FALSE;
  g_object_get(desktop, "gtk-application-prefer-dark-theme", &prefers, nullptr);
  return prefers;
}

}  // namespace

struct Window::State {
  WindowSettings settings;
  PageRequests requests;
  GtkWidget* window = nullptr;
  GtkCssProvider* colours = nullptr;
  GtkSettings* desktop = gtk_settings_get_default();
  const bool desktop_prefers_dark = prefers_dark(desktop);
  GSettings* gnome_style = find_gnome_style();
  WebKitWebView* view = nullptr;
  Result<int> outcome = 0;
  std::atomic<bool> open = true;
  MainThreadWork work;

  struct Event {
    std::string name, json;
  };
  bool page_listens = false;
  std::vector<Event> waiting;
  std::map<std::string, std::string, std::less<>> answers;  // long ones by their path, each given out once

  /// From any thread. A task is dropped once the window is destroyed: an error dialog may still run the main loop.
  void post(MainThreadWork::Task task) {
    work.add([this, task = std::move(task)]() mutable {
      if (open) task();
    });
  }

  void create();
  void limit_size();
  void create_view();
  void allow_automation(WebKitWebContext* context);
  bool is_dark() const;
  void apply_theme();

  void serve(WebKitURISchemeRequest* request);
  void run_script(const char* body, std::initializer_list<std::pair<const char*, std::string_view>> arguments);
  void take_call(JSCValue* message);
  void answer_call(const std::string& id, std::string json);
  void send(const Event& event);
  void on_load_started();
  void on_page_crash();
};

// ---- the window ----------------------------------------------------------------------------------------------------

void Window::State::create() {
  window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
  gtk_window_set_title(GTK_WINDOW(window), settings.title.c_str());
  auto* const display = gtk_widget_get_display(window);
  auto* const primary = gdk_display_get_primary_monitor(display);  // null on Wayland
  const auto size = fit({settings.width, settings.height}, primary ? primary : gdk_display_get_monitor(display, 0));
  gtk_window_set_default_size(GTK_WINDOW(window), size.width, size.height);
  if (size.height < settings.min_height) gtk_window_maximize(GTK_WINDOW(window));  // a scaled desktop
  const auto closes = +[](GtkWidget*, State* state) {
    state->open = false;
    gtk_main_quit();
  };
  g_signal_connect(window, "destroy", G_CALLBACK(closes), this);
  colours = gtk_css_provider_new();
  gtk_style_context_add_provider_for_screen(gtk_widget_get_screen(window), GTK_STYLE_PROVIDER(colours),
                                            GTK_STYLE_PROVIDER_PRIORITY_APPLICATION);
  create_view();
  apply_theme();
  const auto changed = G_CALLBACK(+[](State* state) { state->post([state] { state->apply_theme(); }); });
  g_signal_connect_swapped(desktop, "notify::gtk-theme-name", changed, this);
  if (gnome_style) g_signal_connect_swapped(gnome_style, "changed::color-scheme", changed, this);
  limit_size();
  g_signal_connect_swapped(gtk_widget_get_screen(window), "monitors-changed",
                           G_CALLBACK(+[](State* state) { state->post([state] { state->limit_size(); }); }), this);
  gtk_container_add(GTK_CONTAINER(window), GTK_WIDGET(view));
  webkit_web_view_load_uri(view, page_origin);
  gtk_widget_show_all(window);
}

/// The smallest size fits every monitor: the user may move the window to any, and cannot reach what lies outside.
void Window::State::limit_size() {
  auto* const display = gtk_widget_get_display(window);
  Size smallest{settings.min_width, settings.min_height};
  for (int i = 0; i < gdk_display_get_n_monitors(display); ++i)
    smallest = fit(smallest, gdk_display_get_monitor(display, i));
  gtk_widget_set_size_request(GTK_WIDGET(view), smallest.width, smallest.height);
}

void Window::State::create_view() {
  const Owned<WebKitWebsiteDataManager> data(webkit_website_data_manager_new(
      "base-data-directory", settings.storage.c_str(), "base-cache-directory", settings.cache.c_str(), nullptr));
  auto* const context = webkit_web_context_new_with_website_data_manager(data.get());
  confine_web_process(context);
  webkit_web_context_set_cache_model(context, WEBKIT_CACHE_MODEL_DOCUMENT_BROWSER);  // caches fewer decoded images
  webkit_web_context_set_preferred_languages(context, languages().data());
  const auto serve_page = [](WebKitURISchemeRequest* request, gpointer state) {
    static_cast<State*>(state)->serve(request);
  };
  webkit_web_context_register_uri_scheme(context, "talvena", serve_page, this, nullptr);
  auto* const security = webkit_web_context_get_security_manager(context);
  webkit_security_manager_register_uri_scheme_as_secure(security, "talvena");
  webkit_security_manager_register_uri_scheme_as_cors_enabled(security, "talvena");

  auto* const scripts = webkit_user_content_manager_new();
  const auto called = +[](WebKitUserContentManager*, WebKitJavascriptResult* message, State* state) {
    state->take_call(webkit_javascript_result_get_js_value(message));
  };
  g_signal_connect(scripts, "script-message-received::hub", G_CALLBACK(called), this);
  webkit_user_content_manager_register_script_message_handler(scripts, "hub");
  webkit_user_content_manager_add_script(
      scripts, webkit_user_script_new(bridge_script, WEBKIT_USER_CONTENT_INJECT_TOP_FRAME,
                                      WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_START, nullptr, nullptr));

  // Without GPU compositing the page starts sooner and scrolls better, but WebDriver cannot take screenshots.
  const auto acceleration =
      settings.automation ? WEBKIT_HARDWARE_ACCELERATION_POLICY_ALWAYS : WEBKIT_HARDWARE_ACCELERATION_POLICY_NEVER;
  view = WEBKIT_WEB_VIEW(
      g_object_new(WEBKIT_TYPE_WEB_VIEW, "web-context", context, "user-content-manager", scripts, "settings",
                   webkit_settings_new_with_settings("hardware-acceleration-policy", acceleration, nullptr),
                   "is-controlled-by-automation", static_cast<gboolean>(settings.automation), nullptr));
  g_signal_connect(view, "decide-policy", G_CALLBACK(decide_navigation), nullptr);
  g_signal_connect(view, "context-menu", G_CALLBACK(hides_menu), nullptr);
  const auto loads = +[](WebKitWebView*, WebKitLoadEvent event, State* state) {
    if (event == WEBKIT_LOAD_STARTED) state->on_load_started();
  };
  g_signal_connect(view, "load-changed", G_CALLBACK(loads), this);
  const auto died = +[](WebKitWebView*, WebKitWebProcessTerminationReason, State* state) { state->on_page_crash(); };
  g_signal_connect(view, "web-process-terminated", G_CALLBACK(died), this);
  if (settings.automation) allow_automation(context);
}

void Window::State::allow_automation(WebKitWebContext* context) {
  g_signal_connect_swapped(view, "close", G_CALLBACK(gtk_widget_destroy), window);
  webkit_web_context_set_automation_allowed(context, TRUE);
  const auto started = +[](WebKitWebContext*, WebKitAutomationSession* session, State* state) {
    const auto give_view = +[](WebKitAutomationSession*, State* held) { return held->view; };
    g_signal_connect(session, "create-web-view", G_CALLBACK(give_view), state);
  };
  g_signal_connect(context, "automation-started", G_CALLBACK(started), this);
}

bool Window::State::is_dark() const {
  if (settings.theme) return settings.theme == Theme::dark;
  g_autofree char* theme = nullptr;
  g_object_get(desktop, "gtk-theme-name", &theme, nullptr);
  if (desktop_prefers_dark || (theme && ascii_lower(theme).ends_with("-dark"))) return true;
  g_autofree char* style = gnome_style ? g_settings_get_string(gnome_style, "color-scheme") : nullptr;
  return g_strcmp0(style, "prefer-dark") == 0;
}

// The window and the web view have the page's colour before there is a page: else a light frame precedes a dark one.
void Window::State::apply_theme() {
  const bool dark = is_dark();
  // This also changes the page's prefers-color-scheme. Every set reloads the whole GTK theme.
  if (dark != prefers_dark(desktop)) g_object_set(desktop, "gtk-application-prefer-dark-theme", dark, nullptr);

  const auto& colour = dark ? settings.dark_background : settings.light_background;
  gtk_css_provider_load_from_data(colours, fmt::format("window {{ background: {}; }}", colour).c_str(), -1, nullptr);
  GdkRGBA background;
  gdk_rgba_parse(&background, colour.c_str());
  webkit_web_view_set_background_color(view, &background);
}

// ---- the page ------------------------------------------------------------------------------------------------------

void Window::State::serve(WebKitURISchemeRequest* request) {
  const std::string_view path = webkit_uri_scheme_request_get_path(request);
  if (!path.starts_with(long_answers)) return finish(request, requests.file(path));
  if (const auto found = answers.find(path); found != answers.end())
    return finish(request, {std::move(answers.extract(found).mapped()), "application/json", {}});
  const Owned<GError> gone(g_error_new_literal(G_IO_ERROR, G_IO_ERROR_NOT_FOUND, "This answer was given already."));
  webkit_uri_scheme_request_finish_error(request, gone.get());
}

void Window::State::run_script(const char* body,
                               std::initializer_list<std::pair<const char*, std::string_view>> arguments) {
  GVariantDict values;
  g_variant_dict_init(&values, nullptr);
  // A GVariant must be UTF-8, and a message may quote a file name that is not.
  for (const auto& [name, text] : arguments)
    g_variant_dict_insert_value(&values, name,
                                g_variant_new_take_string(g_utf8_make_valid(text.data(), std::ssize(text))));
  // WebKit only reads the floating reference, and would leave it to nobody.
  const Owned<GVariant> sunk(g_variant_ref_sink(g_variant_dict_end(&values)));
  webkit_web_view_call_async_javascript_function(view, body, -1, sunk.get(), nullptr, nullptr, nullptr, nullptr,
                                                 nullptr);
}

void Window::State::take_call(JSCValue* message) {
  const Owned<char> owned(jsc_value_to_string(message));
  const std::string_view text = owned.get();
  const auto space = text.find(' ');
  requests.call(text.substr(space + 1), [this, id = std::string(text.substr(0, space))](std::string json) {
    post([this, id, json = std::move(json)]() mutable { answer_call(id, std::move(json)); });
  });
}

void Window::State::answer_call(const std::string& id, std::string json) {
  if (json.size() <= max_inline_answer) return run_script("hubAnswer(id, json)", {{"id", id}, {"json", json}});
  const auto path = std::string(long_answers) + id;
  answers[path] = std::move(json);
  run_script("hubAnswer(id, fetch(path).then((response) => response.text()))", {{"id", id}, {"path", path}});
}

void Window::State::send(const Event& event) {
  run_script("hubEvent(name, JSON.parse(json))", {{"name", event.name}, {"json", event.json}});
}

void Window::State::on_load_started() {
  page_listens = false;
  answers.clear();
}

void Window::State::on_page_crash() {
  if (page_listens) return webkit_web_view_reload(view);
  outcome = fail("The page of the window ended before it was ready.");
  gtk_widget_destroy(window);
}

// ---- the handle ----------------------------------------------------------------------------------------------------

Result<Window> Window::open(WindowSettings settings) {
  // The policy below leaves WebKit to set up EGL in this process, which takes 130 ms. GTK starts threads.
  if (!settings.automation) setenv(compositing_variable, own_compositing_value, /*replace=*/0);
  if (!open_display(settings.name)) return fail("Unable to open the window: no display is available.");
  auto* const state = new State{.settings = std::move(settings)};
  state->create();
  return Window(state);
}

Result<void> Window::set_icon(std::string_view image) const {
  const Owned<GInputStream> bytes(
      g_memory_input_stream_new_from_data(image.data(), static_cast<gssize>(image.size()), nullptr));
  GError* refused = nullptr;
  const Owned<GdkPixbuf> picture(gdk_pixbuf_new_from_stream(bytes.get(), nullptr, &refused));
  const Owned<GError> error(refused);
  if (error) return fail("{}", error->message);
  gtk_window_set_icon(GTK_WINDOW(state_->window), picture.get());
  return {};
}

Result<int> Window::run(PageRequests requests) const {
  state_->requests = std::move(requests);
  gtk_main();
  return state_->outcome;
}

void Window::send_event(std::string_view name, std::string json) const {
  state_->post([state = state_, event = State::Event{std::string(name), std::move(json)}]() mutable {
    if (state->page_listens) state->send(event);
    else state->waiting.push_back(std::move(event));
  });
}

void Window::page_listens() const {
  state_->post([state = state_] {
    state->page_listens = true;
    for (const auto& event : std::exchange(state->waiting, {})) state->send(event);
  });
}

void Window::set_theme(std::optional<Theme> theme) const {
  state_->post([state = state_, theme] {
    state->settings.theme = theme;
    state->apply_theme();
  });
}

void Window::present(std::string activation) const {
  state_->post([state = state_, activation = std::move(activation)] {
    auto* const display = gtk_widget_get_display(state->window);
    if (activation.empty()) {
      // Without a time, GTK takes that of the last input here, and KWin leaves the window behind the one used since.
      auto* const surface = gtk_widget_get_window(state->window);
      const auto now = GDK_IS_X11_WINDOW(surface) ? gdk_x11_get_server_time(surface) : GDK_CURRENT_TIME;
      return gtk_window_present_with_time(GTK_WINDOW(state->window), now);
    }
    if (GDK_IS_WAYLAND_DISPLAY(display)) gdk_wayland_display_set_startup_notification_id(display, activation.c_str());
    else if (GDK_IS_X11_DISPLAY(display)) gdk_x11_display_set_startup_notification_id(display, activation.c_str());
    gtk_window_present(GTK_WINDOW(state->window));
    gdk_notify_startup_complete();
  });
}

bool Window::is_open() const { return state_->open; }

void Window::close(Result<int> outcome) const {
  state_->post([state = state_, outcome = std::move(outcome)] {
    state->outcome = outcome;
    gtk_widget_destroy(state->window);
  });
}

void show_error_dialog(const std::string& program, const std::string& title, const std::string& text) {
  if (!open_display(program)) return;
  auto* const dialog =
      gtk_message_dialog_new(nullptr, GTK_DIALOG_MODAL, GTK_MESSAGE_ERROR, GTK_BUTTONS_CLOSE, "%s", title.c_str());
  gtk_message_dialog_format_secondary_text(GTK_MESSAGE_DIALOG(dialog), "%s", text.c_str());
  const auto fit_for_paths = [](GtkWidget* label, gpointer) {
    gtk_label_set_selectable(GTK_LABEL(label), TRUE);
    gtk_label_set_line_wrap_mode(GTK_LABEL(label), PANGO_WRAP_WORD_CHAR);  // paths are long words
    auto* const style = pango_attr_list_new();
    pango_attr_list_insert(style, pango_attr_insert_hyphens_new(FALSE));  // a hyphen would read as part of the path
    gtk_label_set_attributes(GTK_LABEL(label), style);
    pango_attr_list_unref(style);
  };
  gtk_container_foreach(GTK_CONTAINER(gtk_message_dialog_get_message_area(GTK_MESSAGE_DIALOG(dialog))), fit_for_paths,
                        nullptr);
  gtk_widget_grab_focus(gtk_dialog_get_widget_for_response(GTK_DIALOG(dialog), GTK_RESPONSE_CLOSE));
  gtk_window_set_title(GTK_WINDOW(dialog), title.c_str());
  gtk_window_set_skip_taskbar_hint(GTK_WINDOW(dialog), FALSE);  // it is the program's only window
  gtk_window_set_position(GTK_WINDOW(dialog), GTK_WIN_POS_CENTER);
  gtk_dialog_run(GTK_DIALOG(dialog));
  gtk_widget_destroy(dialog);
}

}  // namespace hub
