// The rival of bench/start.mjs: a window of the Hub's size that holds a web view with next to nothing in it. Like the
// Hub it sandboxes its web process and draws without the GPU and sets none up, which starts sooner than the default.

#include <cstdlib>

#include <webkit2/webkit2.h>

int main() {
  setenv("WEBKIT_DISABLE_COMPOSITING_MODE", "1", /*replace=*/1);
  gtk_init(nullptr, nullptr);
  auto* const context = webkit_web_context_new_ephemeral();
  webkit_web_context_set_sandbox_enabled(context, TRUE);
  auto* const settings = webkit_settings_new_with_settings("hardware-acceleration-policy",
                                                           WEBKIT_HARDWARE_ACCELERATION_POLICY_NEVER, nullptr);
  auto* const view = g_object_new(WEBKIT_TYPE_WEB_VIEW, "web-context", context, "settings", settings, nullptr);
  auto* const window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
  gtk_window_set_default_size(GTK_WINDOW(window), 1280, 820);
  gtk_container_add(GTK_CONTAINER(window), GTK_WIDGET(view));
  // One line of text and a gradient, whose many colours tell the benchmark that the page is painted.
  webkit_web_view_load_html(WEBKIT_WEB_VIEW(view), "<body style='background: linear-gradient(90deg, red, blue)'>Empty",
                            nullptr);
  gtk_widget_show_all(window);
  gtk_main();
}
