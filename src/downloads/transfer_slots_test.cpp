#include "downloads/transfer_slots.hpp"

#include <future>

#include <gtest/gtest.h>

#include "support/progress_log.hpp"

namespace hub {
namespace {

using namespace std::chrono_literals;

TEST(TransferSlots, RefuseOtherLimits) {
  LoggedOperation operation;
  for (const auto& [key, limit] : {std::pair{"", 1u}, {"account:a", 2u}, {"cache:a", 0u}})
    EXPECT_EQ(acquire_transfer_slot(key, limit, operation.reporter).error().message,
              "Invalid native transfer admission.");
}

TEST(TransferSlots, TheStrictestLimitAppliesUntilReleaseOrCancellation) {
  for (const auto& [held, wanted, cancelled] : {std::tuple{1u, 1u, false}, {1u, 0u, true}, {0u, 1u, false}}) {
    LoggedOperation first("first"), second("second");
    auto slot = std::optional(acquire_transfer_slot("account:a", held, first.reporter).value());
    EXPECT_TRUE(try_acquire_transfer_slot("account:b"));
    if (held == 0) {
      EXPECT_TRUE(acquire_transfer_slot("account:a", 0, second.reporter));
    }
    auto waiting =
        std::async(std::launch::async, [&] { return acquire_transfer_slot("account:a", wanted, second.reporter); });
    EXPECT_EQ(waiting.wait_for(30ms), std::future_status::timeout);
    if (cancelled) second.cancel();
    else slot.reset();
    EXPECT_EQ(waiting.get().has_value(), !cancelled);
  }
}

}  // namespace
}  // namespace hub
