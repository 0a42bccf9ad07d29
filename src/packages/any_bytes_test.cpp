#include "support/any_bytes.hpp"

#include <gtest/gtest.h>

namespace hub {
namespace {

TEST(AnyBytes, TheFuzzerCorpusIsHandledSafely) {
  std::size_t count = 0;
  for (const auto& input : fs::directory_iterator(FUZZ_INPUTS)) {
    SCOPED_TRACE(input.path().filename());
    read_any_bytes(read_file(input.path(), 1 << 20).value());
    ++count;
  }
  EXPECT_GE(count, 200);
}

}  // namespace
}  // namespace hub
