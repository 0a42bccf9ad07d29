#include "operations/operation_lock.hpp"

#include <gtest/gtest.h>

#include "base/json.hpp"
#include "support/sandbox.hpp"

namespace hub {
namespace {

TEST(OperationLock, ASecondHolderIsRefusedAndLeavesTheRecord) {
  const TemporaryFolder data;
  const auto holder = [&] {
    return *parse_json(read_file(data / "P/operation.lock", 4096).value()).value().find("operationId")->if_text();
  };
  {
    const auto first = acquire_operation_lock(data / "P", "the first, with a long name");
    ASSERT_TRUE(first);
    EXPECT_EQ(acquire_operation_lock(data / "P", "second").error().message,
              "Another operation is already running for this package and target.");
    EXPECT_EQ(holder(), "the first, with a long name");
    EXPECT_TRUE(acquire_operation_lock(data / "Q", "other package"));
  }
  EXPECT_TRUE(acquire_operation_lock(data / "P", "third"));
  EXPECT_EQ(holder(), "third");

  fs::rename(data / "P/operation.lock", data / "file");
  fs::create_symlink(data / "file", data / "P/operation.lock");
  EXPECT_EQ(acquire_operation_lock(data / "P", "x").error().message, "Package operation lock must be a regular file.");
}

TEST(OperationLock, AnotherProcessIsRefusedUntilTheHolderIsGone) {
  const TemporaryFolder data;
  int held[2];
  ASSERT_EQ(pipe(held), 0);
  const pid_t holder = fork();
  if (holder == 0) {
    const auto lock = acquire_operation_lock(data / "P", "holder");
    if (write(held[1], lock ? "y" : "n", 1) == 1) pause();
    _exit(1);
  }
  char answer = 0;
  ASSERT_EQ(read(held[0], &answer, 1), 1);
  EXPECT_EQ(answer, 'y');
  EXPECT_EQ(acquire_operation_lock(data / "P", "second").error().message,
            "Another operation is already running for this package and target.");
  kill(holder, SIGKILL);
  waitpid(holder, nullptr, 0);
  EXPECT_TRUE(acquire_operation_lock(data / "P", "second"));
}

TEST(OperationLock, StateFolders) {
  const ScopedVariable root("TALVENA_HUB_OPERATION_STATE_DIR", "/state");
  const fs::path community = "/srv/sim/Packages/Community";
  const fs::path target = "/state/9ae01f00618dcdbd5a428869f96cae769b9702252befbd6d3ed1857dba5d2093";
  EXPECT_EQ(package_operation_folder(community, "Foo").value(), target / "Foo");
  EXPECT_EQ(bundle_operation_folder(community, "{2432198E-7E23-5E0C-85F9-C43AB7B2B36D}").value(),
            target / "_bundles/2432198e-7e23-5e0c-85f9-c43ab7b2b36d");
  EXPECT_EQ(bundle_operation_folder(community, "Foo").error().message,
            "Bundle operation requires a valid add-on identity.");
  // Its lock file would lie among the bundles and stop their recovery for good.
  EXPECT_EQ(package_operation_folder(community, "_Bundles").error().message, "Invalid package name.");
}

}  // namespace
}  // namespace hub
