#include "catalog/versions.hpp"

#include <gtest/gtest.h>

namespace hub {
namespace {

TEST(Versions, CompareAsThePageDoes) {
  struct Case {
    std::string_view a, b;
    int order;
  };
  const Case cases[] = {{"1.0.12", "1.0.9", 1}, {"1.0", "1.0.0", 0},   {"", "0.0", 0},     {"1.0.1", "1.0", 1},
                        {"10-beta", "10", 0},   {"beta", "0.0.1", -1}, {"1. 2", "1.2", 0}, {"-1", "0", -1}};
  for (const auto& [a, b, order] : cases) {
    EXPECT_EQ(compare_hub_versions(a, b), order) << a << " and " << b;
    EXPECT_EQ(compare_hub_versions(b, a), -order) << a << " and " << b;
  }
}

}  // namespace
}  // namespace hub
