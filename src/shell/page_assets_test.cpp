#include "shell/page_assets.hpp"

#include <gmock/gmock.h>

namespace hub {
namespace {

// "<!doctype html>" and "run()" as Brotli's uncompressed blocks.
constexpr PageAsset assets[] = {
    {"/index.html", "text/html", {"\x0b\x07\x80<!doctype html>\x03", 19}, ""},
    {"/hub-appearance.js", "text/javascript", {"\x0b\x02\x80run()\x03", 9}, "digest-a="},
    {"/help/index.html", "text/html", "", ""},
    {"/about.html", "text/html", "", ""},
    {"/assets/index-1.js", "text/javascript", "", "digest-b="},
};

TEST(PageAssets, AnswerEveryPathOfThePagesOrigin) {
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"/", "/index.html"},
      {"", "/index.html"},
      {"/assets/index-1.js/", "/assets/index-1.js"},
      {"/hub%2Dappearance.js", "/hub-appearance.js"},
      {"/help", "/help/index.html"},
      {"/about", "/about.html"},
      {"/settings", "/index.html"},
      {"/missing.js", "/index.html"},
      {"/%ff%zz", "/index.html"},
      {"/assets/../hub-appearance.js", "/index.html"},
  };
  for (const auto& [request, asset] : cases) EXPECT_EQ(resolve_asset(assets, request).path, asset) << request;
}

TEST(PageAssets, PagesAloneCarryThePolicyWithTheDigestsOfAllScripts) {
  const auto page = page_file(assets, "/missing.js");
  EXPECT_EQ(page.content, "<!doctype html>");
  EXPECT_EQ(page.content_type, "text/html");
  EXPECT_EQ(page.policy,
            "default-src 'self'; base-uri 'self'; object-src 'none'; frame-src 'none'; form-action 'none'; "
            "script-src 'self' 'sha256-digest-a=' 'sha256-digest-b='; style-src 'self'; font-src 'self' data:; "
            "img-src 'self' asset: data: blob: https://www.talvena.example.com https://api.talvena.example.com "
            "https://packages.talvena.example.com https://downloads.talvena.example.com; "
            "connect-src 'self' ipc: https://www.talvena.example.com https://api.talvena.example.com "
            "https://packages.talvena.example.com https://downloads.talvena.example.com");
  const auto script = page_file(assets, "/hub-appearance.js");
  EXPECT_EQ(script.content, "run()");
  EXPECT_EQ(script.policy, "");
}

}  // namespace
}  // namespace hub
