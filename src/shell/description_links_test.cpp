#include "shell/description_links.hpp"

#include <gtest/gtest.h>

namespace hub {
namespace {

TEST(DescriptionLink, ReachesTheBrowserInItsPlainForm) {
  const std::string longest = "https://a.example.com/" + std::string(4096 - 22, 'x');
  const std::pair<std::string, std::string> cases[] = {
      {"HTTPS://Docs.Example.COM:443/Some/Path?q=A#b", "https://docs.example.com/Some/Path?q=A#b"},
      {"https://bücher.example.org/é", "https://xn--bcher-kva.example.org/%c3%a9"},
      {"https://4.example.com/", "https://4.example.com/"},
      {longest, longest},
  };
  for (const auto& [link, address] : cases) EXPECT_EQ(public_https_address(link), address) << link;
}

TEST(DescriptionLink, IsRefusedUnlessPlainPublicAndHttps) {
  for (const std::string link : {
           "http://a.example.com/",
           "talvena-hub:install",
           "file:///etc/passwd",
           "https://a.example.com:8443/",
           "https://user@a.example.com/",
           "https://:secret@a.example.com/",
           "https://localhost/",
           "https://printer/",
           "https://printer.local/",
           "https://a.internal/",
           "https://www.example/",
           "https://192.168.1.1/",
           "https://127.0x.0x.0x1/",
           "https://[::1]/",
           "https://a_b.example.com/",
           "https://a.example.com./",
           "https://a..com/",
           "https://-a.example.com/",
           "https://a.example.com\\@b.example.com/",
           "https://a.example.com/a b",
           "https://a.example.com/a\u00a0b",
           "https://a.example.com/\u0085",
       })
    EXPECT_EQ(public_https_address(link), std::nullopt) << link;
  EXPECT_EQ(public_https_address("https://a.example.com/" + std::string(4096 - 21, 'x')), std::nullopt);
  EXPECT_EQ(open_addon_description_link("https://localhost/").error().message,
            "Ce lien de description n’est pas une adresse HTTPS autorisée.");
}

}  // namespace
}  // namespace hub
