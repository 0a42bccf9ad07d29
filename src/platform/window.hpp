#pragma once
// The Hub's one window and the page in it, shown by the system's web view. The page comes from the program itself, at
// talvena://localhost/: the window never shows another origin and opens no second window, so whoever calls from inside
// is the Hub's own page.
//
//   TRY(const auto window, Window::open(settings));  // appears at once, in the page's colour
//   window.send_event("progress", payload);
//   return window.run({.file = ..., .call = ...});

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "base/result.hpp"
#include "base/text.hpp"

namespace hub {

enum class Theme { light, dark };

struct WindowSettings {
  std::string name;  // that of the program's desktop entry
  std::string title;
  int width = 0, height = 0;
  int min_width = 0, min_height = 0;
  std::string light_background, dark_background;  // the page's own colours, as #rrggbb
  std::optional<Theme> theme;                     // else as the desktop
  fs::path storage, cache;                        // folders for the page's persistent storage and for its cache
  bool automation = false;                        // allows WebDriver automation
};

struct PageFile {
  std::string content;
  std::string content_type;
  std::string policy;  // the content security policy of an HTML page
};

/// What the page asks of the program.
struct PageRequests {
  /// Call exactly once, from any thread. The answer may be of any length.
  using Answer = std::move_only_function<void(std::string json)>;

  std::function<PageFile(std::string_view path)> file;
  /// The page's hubCall(json), which returns a promise of the answer.
  std::function<void(std::string_view json, Answer answer)> call;
};

/// A handle on the window, which lives as long as the process. The first three functions belong to the main thread; any
/// thread may call the others, which never wait and take effect in the order of the calls, answers included.
class Window {
 public:
  static Result<Window> open(WindowSettings settings);

  /// From the bytes of an image file.
  Result<void> set_icon(std::string_view image) const;

  /// Runs the main loop until the window is closed. Returns what close() was given, or why the page crashed.
  Result<int> run(PageRequests requests) const;

  /// Calls the page's hubEvent(name, payload). Events wait until the page listens.
  void send_event(std::string_view name, std::string json) const;
  void page_listens() const;

  void set_theme(std::optional<Theme> theme) const;
  /// Raises the window. Many desktops allow that only with an activation token.
  void present(std::string activation) const;
  /// With the process's exit status, or with the failure that ends it.
  void close(Result<int> outcome) const;
  bool is_open() const;

 private:
  struct State;
  explicit Window(State* state) : state_(state) {}
  State* state_;
};

/// Waits until the user closes the dialog; does nothing without a display. For the main thread, before a window has
/// opened or after it has closed. `program` is the name of the desktop entry.
void show_error_dialog(const std::string& program, const std::string& title, const std::string& text);

}  // namespace hub
