#include "base/url.hpp"

#include <gtest/gtest.h>

namespace hub {
namespace {

TEST(Url, ParsesEveryComponent) {
  const auto url = parse_url("HTTPS://WWW.Talvena.Example.com:443/a/../b%20c/é?#").value();
  EXPECT_EQ(url.text(), "https://www.talvena.example.com/b%20c/%c3%a9?#");
  EXPECT_EQ(url.with_path("/x").text(), "https://www.talvena.example.com/x");
  EXPECT_FALSE(parse_url("https://a.example/x")->query);
  for (const std::string_view text : {"https://127.0.0.1/", "https://1.0xg/", "https://a.example/%2ea?/%2e%2e"})
    EXPECT_EQ(parse_url(text).value_or(Url()).text(), text);
  EXPECT_EQ(parse_url("http://u:p@a.example:81/?q=1")->text(), "http://u:p@a.example:81/?q=1");
  EXPECT_EQ(parse_url("http://a.example:81/")->origin(), "http://a.example:81");
  EXPECT_EQ(parse_url("https://bücher.example")->text(), "https://xn--bcher-kva.example/");
  EXPECT_EQ(parse_url("https://[::1]:8443/")->origin(), "https://[::1]:8443");
}

TEST(Url, RefusesWhatBrowsersWouldRepair) {
  for (const std::string_view text : {"",
                                      "www.talvena.example.com",
                                      "/path",
                                      "https://",
                                      "https:///a.example/",
                                      "https:a.example",
                                      "https:/a.example/",
                                      "https:/a.example/://a.example/",
                                      " https://a.example/",
                                      "https://a.example/\n",
                                      "https://a.example/a b",
                                      "https://a.example\\@b.example/",
                                      "https://0x7f.1/",
                                      "https://127.1/",
                                      "https://127.0x.0x.0x1/",
                                      "https://a.0x/",
                                      "https://1.2.3.4./",
                                      "https://1.2.3.4.5/",
                                      "https://a.example/%2e%2e/../b",
                                      "https://a.example/a/%2E./..?q",
                                      "https://2130706433/",
                                      "https://%61.example/",
                                      "https://１２７.0.0.1/",
                                      "https://é／b.example/",
                                      "https://a.example/%2e%2E/b",
                                      "https://a.example/.%2e/b",
                                      "https://a.example:99999/",
                                      "https://a.example:x/"})
    EXPECT_FALSE(parse_url(text)) << text;
}

TEST(Url, CatalogAddressesAreTheMakers) {
  const auto refusal = [](std::string_view text) {
    const auto url = parse_production_https_url(text, "package download");
    return url ? "" : url.error().message;
  };
  EXPECT_EQ(refusal("https://packages.talvena.example.com/a?b"), "");
  EXPECT_EQ(refusal("https://API.talvena.example.com:443/a"), "");
  EXPECT_EQ(refusal("https://staging.talvena.example.com/a"),
            "package download cannot contact staging from the production Hub.");
  for (const std::string_view text :
       {"http://api.talvena.example.com/", "https://api.talvena.example.com:8443/",
        "https://u@api.talvena.example.com/", "https://api.talvena.example.com.evil.example/",
        "https://api.talvena.example.com./", "https://evil.example#@api.talvena.example.com/",
        "https://reviews.talvena.example.com/", "nonsense"})
    EXPECT_EQ(refusal(text), "URL origin is not trusted by Talvena Hub.") << text;
}

TEST(Url, AccountAddressesAreTheMakersSite) {
  const std::string credentials = "L must use a credential-free HTTPS URL.",
                    origin = "L must use an approved Talvena account origin.", invalid = "L is invalid.";
  const std::pair<std::string_view, std::string> cases[] = {
      {"https://WWW.talvena.example.com:443/a?b#c", ""},
      {"https://talvena.example.com", ""},
      {"http://www.talvena.example.com/", credentials},
      {"https://u@www.talvena.example.com/", credentials},
      {"https://u:p@www.talvena.example.com/", credentials},
      {"https://:p@www.talvena.example.com/", credentials},
      {"https://www.talvena.example.com:8443/", origin},
      {"https://staging.talvena.example.com:8443/", origin},
      {"https://api.talvena.example.com/", origin},
      {"https://www.talvena.example.com./", origin},
      {"https://127.0.0.1/", origin},
      {"https://staging.talvena.example.com/", "Ce profil du Hub accepte uniquement le site Talvena en production."},
      {"https://www.talvena.example.com/\n", invalid},
      {"talvena", invalid},
  };
  for (const auto& [text, expected] : cases) {
    const auto url = parse_approved_account_origin(text, "L");
    EXPECT_EQ(url ? "" : url.error().message, expected) << text;
  }
}

}  // namespace
}  // namespace hub
