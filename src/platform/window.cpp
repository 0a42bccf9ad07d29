#include "platform/window.hpp"

#include <atomic>
#include <clocale>
#include <cstdio>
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

#include "platform/web_sandbox.hpp"

namespace hub {
namespace {

constexpr const char* page_origin = "talvena://localhost/";

// Longer answers are fetched through the page's URL scheme: in a script reply, every MiB blocks the GTK thread for 15
// to 30 ms.
constexpr std::size_t longest_reply = 256 * 1024;
constexpr std::string_view long_answers = "/answers/";

struct Unref {
  void operator()(gpointer object) const { g_object_unref(object); }
};
template <class T>
using Owned = std::unique_ptr<T, Unref>;

/// A FIFO of tasks for the GTK thread, run in slices of 4 ms so that the window stays responsive.
class MainThreadWork {
 public:
  using Task = std::move_only_function<void()>;

  void add(Task task) {
    const std::lock_guard hold(mutex_);
    tasks_.push_back(std::move(task));
    if (tasks_.size() == 1) g_idle_add_full(G_PRIORITY_DEFAULT, go_on, this, nullptr);
  }

 private:
  static gboolean go_on(gpointer self) { return static_cast<MainThreadWork*>(self)->run_some(); }

  bool run_some() {
    const auto enough = g_get_monotonic_time() + 4000;
    std::unique_lock hold(mutex_);
    while (!tasks_.empty() && g_get_monotonic_time() < enough) {
      auto& task =
          tasks_.front();  // popped only when done: with an empty queue, add() would register a second idle callback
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

void on_main_thread(MainThreadWork::Task task) {
  static auto& work = *new MainThreadWork;
  work.add(std::move(task));
}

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

/// Answers alert() and confirm() under the window's title; WebKit's own dialog would show the page's address instead.
gboolean show_script_dialog(WebKitWebView*, WebKitScriptDialog* request, GtkWindow* window) {
  const auto type = webkit_script_dialog_get_dialog_type(request);
  if (type != WEBKIT_SCRIPT_DIALOG_ALERT && type != WEBKIT_SCRIPT_DIALOG_CONFIRM) return FALSE;
  const auto flags = static_cast<GtkDialogFlags>(GTK_DIALOG_MODAL | GTK_DIALOG_DESTROY_WITH_PARENT);
  const auto buttons = type == WEBKIT_SCRIPT_DIALOG_CONFIRM ? GTK_BUTTONS_OK_CANCEL : GTK_BUTTONS_OK;
  auto* const dialog = gtk_message_dialog_new(window, flags, GTK_MESSAGE_OTHER, buttons, "%s",
                                              webkit_script_dialog_get_message(request));
  gtk_window_set_title(GTK_WINDOW(dialog), gtk_window_get_title(window));
  // Dropping the last reference lets the page go on; a confirmation that was never set counts as declined.
  g_object_set_data_full(G_OBJECT(dialog), "request", webkit_script_dialog_ref(request),
                         [](gpointer held) { webkit_script_dialog_unref(static_cast<WebKitScriptDialog*>(held)); });
  const auto answered = +[](GtkWidget* shown, int response, WebKitScriptDialog* asked) {
    if (webkit_script_dialog_get_dialog_type(asked) == WEBKIT_SCRIPT_DIALOG_CONFIRM)
      webkit_script_dialog_confirm_set_confirmed(asked, response == GTK_RESPONSE_OK);
    webkit_script_dialog_close(asked);
    gtk_widget_destroy(shown);
  };
  g_signal_connect(dialog, "response", G_CALLBACK(answered), request);
  gtk_widget_show(dialog);
  return TRUE;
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

  struct Event {
    std::string name, json;
  };
  bool page_listens = false;
  std::vector<Event> waiting;
  std::map<std::string, std::string, std::less<>> answers;  // long ones by their path, each given out once
  std::uint64_t last_answer = 0;

  void create();
  void create_view();
  void allow_automation(WebKitWebContext* context);
  bool is_dark() const;
  void apply_theme();

  void serve(WebKitURISchemeRequest* request);
  void take_call(JSCValue* call, WebKitScriptMessageReply* reply);
  void answer_call(JSCContext* context, WebKitScriptMessageReply* reply, std::string json);
  void send(const Event& event);
  void page_begins();
  void page_died();
};

// ---- the window ----------------------------------------------------------------------------------------------------

void Window::State::create() {
  window = GTK_WIDGET(g_object_ref(gtk_window_new(GTK_WINDOW_TOPLEVEL)));
  gtk_window_set_title(GTK_WINDOW(window), settings.title.c_str());
  gtk_window_set_default_size(GTK_WINDOW(window), settings.width, settings.height);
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
  const auto changed = G_CALLBACK(+[](State* state) { state->apply_theme(); });
  g_signal_connect_swapped(desktop, "notify::gtk-theme-name", changed, this);
  if (gnome_style) g_signal_connect_swapped(gnome_style, "changed::color-scheme", changed, this);
  gtk_widget_set_size_request(GTK_WIDGET(view), settings.min_width, settings.min_height);
  gtk_container_add(GTK_CONTAINER(window), GTK_WIDGET(view));
  webkit_web_view_load_uri(view, page_origin);
  gtk_widget_show_all(window);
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
  const auto called = +[](WebKitUserContentManager*, JSCValue* call, WebKitScriptMessageReply* reply, State* state) {
    state->take_call(call, reply);
    return TRUE;
  };
  g_signal_connect(scripts, "script-message-with-reply-received::hub", G_CALLBACK(called), this);
  webkit_user_content_manager_register_script_message_handler_with_reply(scripts, "hub", nullptr);

  // Without GPU compositing the page starts sooner and scrolls better, but WebDriver cannot take screenshots.
  const auto acceleration =
      settings.automation ? WEBKIT_HARDWARE_ACCELERATION_POLICY_ALWAYS : WEBKIT_HARDWARE_ACCELERATION_POLICY_NEVER;
  view = WEBKIT_WEB_VIEW(
      g_object_new(WEBKIT_TYPE_WEB_VIEW, "web-context", context, "user-content-manager", scripts, "settings",
                   webkit_settings_new_with_settings("hardware-acceleration-policy", acceleration, nullptr),
                   "is-controlled-by-automation", static_cast<gboolean>(settings.automation), nullptr));
  g_object_ref_sink(view);  // tasks from other threads may still arrive after the window is destroyed
  g_signal_connect(view, "decide-policy", G_CALLBACK(decide_navigation), nullptr);
  g_signal_connect(view, "context-menu", G_CALLBACK(hides_menu), nullptr);
  g_signal_connect(view, "script-dialog", G_CALLBACK(show_script_dialog), window);
  const auto loads = +[](WebKitWebView*, WebKitLoadEvent event, State* state) {
    if (event == WEBKIT_LOAD_STARTED) state->page_begins();
  };
  g_signal_connect(view, "load-changed", G_CALLBACK(loads), this);
  const auto died = +[](WebKitWebView*, WebKitWebProcessTerminationReason, State* state) { state->page_died(); };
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
  if (dark != prefers_dark(desktop))  // every set reloads the whole GTK theme
    g_object_set(desktop, "gtk-application-prefer-dark-theme", dark,
                 nullptr);  // also changes the page's prefers-color-scheme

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
  const std::unique_ptr<GError, decltype(&g_error_free)> gone(
      g_error_new_literal(G_IO_ERROR, G_IO_ERROR_NOT_FOUND, "This answer was given already."), g_error_free);
  webkit_uri_scheme_request_finish_error(request, gone.get());
}

void Window::State::take_call(JSCValue* call, WebKitScriptMessageReply* reply) {
  auto* const context = JSC_CONTEXT(g_object_ref(jsc_value_get_context(call)));
  webkit_script_message_reply_ref(reply);
  const std::unique_ptr<char, decltype(&g_free)> text(jsc_value_to_string(call), g_free);
  requests.call(text.get(), [this, context, reply](std::string json) {
    on_main_thread(
        [this, context, reply, json = std::move(json)]() mutable { answer_call(context, reply, std::move(json)); });
  });
}

void Window::State::answer_call(JSCContext* context, WebKitScriptMessageReply* reply, std::string json) {
  if (json.size() > longest_reply) {
    const auto path = fmt::format("{}{}", long_answers, ++last_answer);
    answers[path] = std::exchange(json, fmt::format(R"({{"at":"{}"}})", path));
  }
  const Owned<JSCValue> value(jsc_value_new_string(context, json.c_str()));
  webkit_script_message_reply_return_value(reply, value.get());
  webkit_script_message_reply_unref(reply);
  g_object_unref(context);
}

void Window::State::send(const Event& event) {
  GVariantDict data;
  g_variant_dict_init(&data, nullptr);
  g_variant_dict_insert(&data, "name", "s", event.name.c_str());
  g_variant_dict_insert(&data, "json", "s", event.json.c_str());
  webkit_web_view_call_async_javascript_function(view, "window.hubEvent(name, JSON.parse(json))", -1,
                                                 g_variant_dict_end(&data), nullptr, nullptr, nullptr, nullptr,
                                                 nullptr);
}

void Window::State::page_begins() {
  page_listens = false;
  answers.clear();
}

void Window::State::page_died() {
  if (page_listens) return webkit_web_view_reload(view);
  outcome = fail("The page of the window ended before it was ready.");
  gtk_widget_destroy(window);
}

// ---- the handle ----------------------------------------------------------------------------------------------------

Result<Window> Window::open(WindowSettings settings) {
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
  const std::unique_ptr<GError, decltype(&g_error_free)> error(refused, g_error_free);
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
  on_main_thread([state = state_, event = State::Event{std::string(name), std::move(json)}]() mutable {
    if (state->page_listens) state->send(event);
    else state->waiting.push_back(std::move(event));
  });
}

void Window::page_listens() const {
  on_main_thread([state = state_] {
    state->page_listens = true;
    for (const auto& event : std::exchange(state->waiting, {})) state->send(event);
  });
}

void Window::set_theme(std::optional<Theme> theme) const {
  on_main_thread([state = state_, theme] {
    state->settings.theme = theme;
    state->apply_theme();
  });
}

void Window::come_forward(std::string activation) const {
  on_main_thread([state = state_, activation = std::move(activation)] {
    auto* const display = gtk_widget_get_display(state->window);
    if (activation.empty()) return gtk_window_present(GTK_WINDOW(state->window));
    if (GDK_IS_WAYLAND_DISPLAY(display)) gdk_wayland_display_set_startup_notification_id(display, activation.c_str());
    else if (GDK_IS_X11_DISPLAY(display)) gdk_x11_display_set_startup_notification_id(display, activation.c_str());
    gtk_window_present(GTK_WINDOW(state->window));
    gdk_notify_startup_complete();
  });
}

bool Window::is_open() const { return state_->open; }

void Window::close(Result<int> outcome) const {
  on_main_thread([state = state_, outcome = std::move(outcome)] {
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
