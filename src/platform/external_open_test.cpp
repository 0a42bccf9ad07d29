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

  EXPECT_EQ(open_url_in_browser("gopher://www.example.org/").error().message,
            "Aucun navigateur disponible n’a pu être ouvert. Ouvrez le lien Talvena manuellement.");
  EXPECT_TRUE(open_in_explorer(folder / "gone").error().message.starts_with("Unable to open folder: "));
}

}  // namespace
}  // namespace hub
