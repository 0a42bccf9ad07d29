#include "platform/external_open.hpp"

#include <gtest/gtest.h>

#include "support/sandbox.hpp"

namespace hub {
namespace {

TEST(ExternalOpen, StartsTheDefaultApplication) {
  const TemporaryFolder folder;
  const RecordingDesktop desktop;
  const std::string address = "https://www.example.org/a?b=%20&c=$HOME;d#e";
  EXPECT_TRUE(open_url_in_browser(address));
  EXPECT_EQ(desktop.opened(1), address + "\n");
  const ScopedVariable own(compositing_variable, own_compositing_value);  // which the program must not inherit
  EXPECT_TRUE(open_in_explorer(folder.path()));
  EXPECT_EQ(desktop.opened(2), address + "\n" + folder.path().string() + "\n");
}

TEST(ExternalOpen, AsksXdgOpenWhereGioKnowsNoProgram) {
  const RecordingDesktop desktop;
  const TemporaryFolder programs;
  const ScopedVariable path("PATH", programs.path().c_str());
  const auto no_browser = "Aucun navigateur disponible n’a pu être ouvert. Ouvrez le lien Talvena manuellement.";
  EXPECT_EQ(open_url_in_browser("gopher://a").error().message, no_browser);  // there is no xdg-open

  const ScopedVariable own(compositing_variable, own_compositing_value);
  const auto put_xdg_open = [&](std::string_view end) {
    put_file(programs / "xdg-open", fmt::format("#!/bin/sh\necho \"$1${}\" >>'{}'\n{}\n", compositing_variable,
                                                utf8_text(programs / "opened"), end));
    fs::permissions(programs / "xdg-open", fs::perms::owner_all);
  };
  put_xdg_open("exit 4");
  EXPECT_EQ(open_url_in_browser("gopher://b").error().message, no_browser);
  put_xdg_open("exit 0");
  EXPECT_TRUE(open_url_in_browser("gopher://c"));
  EXPECT_TRUE(open_in_explorer(programs / "gone").error().message.starts_with("Unable to open folder: "));
  put_xdg_open("exec /bin/sleep 6");  // as long as the browser runs
  EXPECT_TRUE(open_url_in_browser("gopher://d"));
  EXPECT_EQ(read_file(programs / "opened", 1000), "gopher://b\ngopher://c\ngopher://d\n");
}

}  // namespace
}  // namespace hub
