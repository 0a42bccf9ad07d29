#include "account/pairing.hpp"

#include <gtest/gtest.h>

namespace hub {
namespace {

TEST(Pairing, ACodesExpiryPrefersTheDateAndMustLieAhead) {
  const auto expiry = [](std::optional<std::string> at, std::optional<std::uint64_t> in) {
    const auto found = resolve_device_code_expiry(at, in, *parse_rfc3339("2026-01-15T12:00:00Z"));
    return found ? format_rfc3339(*found).substr(11) : found.error().message;
  };
  const auto* const malformed = "La durée de validité du code est incorrecte. Demandez un nouveau code.";
  EXPECT_EQ(expiry({}, {}), "12:10:00+00:00");
  EXPECT_EQ(expiry({}, 30), "12:00:30+00:00");
  EXPECT_EQ(expiry("2026-01-15T14:05:00+02:00", 30), "12:05:00+00:00");
  EXPECT_EQ(expiry("600", 30), malformed);
  EXPECT_EQ(expiry({}, UINT64_MAX), malformed);
  EXPECT_EQ(expiry({}, 0), "Ce code a expiré. Demandez un nouveau code.");
}

TEST(Pairing, ReadsTheErrorCodeFromTheTopLevelOnly) {
  for (const auto& [body, status] : {std::pair(R"({"error":"authorization_pending"})", "pending"),
                                     {R"({"code":"SLOW_DOWN","error":"access_denied"})", "pending"},
                                     {R"({"error":"expired_token"})", "expired"},
                                     {R"({"code":"INVALID_DEVICE_CODE"})", "denied"},
                                     {R"({"code":"INVALID_CODE_VERIFIER"})", "denied"},
                                     {R"({"code":42,"error":"authorization_pending"})", "failure"},
                                     {R"({"data":{"code":"SLOW_DOWN"}})", "failure"},
                                     {"[]", "failure"}}) {
    const auto state = map_device_token_error(*parse_json(body), false);
    EXPECT_EQ(state ? state->status : "failure", status) << body;
  }
}

}  // namespace
}  // namespace hub
