#include "platform/external_open.hpp"

#include <gtest/gtest.h>

#include <chrono>
#include <fstream>
#include <thread>

#include "platform/files.hpp"
#include "platform/testing.hpp"

namespace hub {
namespace {

TEST(ExternalOpen, StartsTheProgramThatTheUserHasForIt) {
  const TemporaryFolder home;
  const ScopedVariable applications("XDG_DATA_HOME", home.path().c_str()), settings("XDG_CONFIG_HOME", "/nonexistent"),
      shared("XDG_DATA_DIRS", "/nonexistent"), defaults("XDG_CONFIG_DIRS", "/nonexistent");
  const auto opened = home / "opened", program = home / "program";
  fs::create_directory(home / "applications");
  std::ofstream(program) << "#!/bin/sh\necho \"$1\" >> " << opened.string() << "\n";
  fs::permissions(program, fs::perms::owner_all);
  std::ofstream(home / "applications/mimeinfo.cache")
      << "[MIME Cache]\nx-scheme-handler/https=test.desktop;\ninode/directory=test.desktop;\n";
  std::ofstream(home / "applications/test.desktop")
      << "[Desktop Entry]\nType=Application\nName=Test\nExec=" << program.string() << " %u\n";

  const auto expect_opened = [&](const std::string& lines) {
    for (int i = 0; i < 500 && read_file(opened, 1000).value_or("") != lines; ++i)
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    EXPECT_EQ(read_file(opened, 1000).value_or(""), lines);
  };
  const std::string address = "https://www.example.org/a?b=%20&c=$HOME;d#e";
  EXPECT_TRUE(open_url_in_browser(address));
  expect_opened(address + "\n");
  EXPECT_TRUE(open_in_explorer(home.path()));
  expect_opened(address + "\n" + home.path().string() + "\n");

  EXPECT_EQ(open_url_in_browser("gopher://www.example.org/").error().message,
            "Aucun navigateur disponible n’a pu être ouvert. Ouvrez le lien Talvena manuellement.");
  EXPECT_TRUE(open_in_explorer(home / "gone").error().message.starts_with("Unable to open folder: "));
}

}  // namespace
}  // namespace hub
