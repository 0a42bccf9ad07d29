#include "hub_update/application_lock.hpp"

#include <gtest/gtest.h>

#include "support/sandbox.hpp"

namespace hub {
namespace {

TEST(ApplicationLock, HubsShareItAndTheInstallerTakesItExclusively) {
  const TemporaryFolder data;
  const ScopedVariable local("LOCALAPPDATA", data.path().c_str());
  {
    const auto one = acquire_application_lock(LockMode::shared), other = acquire_application_lock(LockMode::shared);
    EXPECT_TRUE(one && other);
    const auto helper = acquire_application_lock(LockMode::exclusive);
    EXPECT_TRUE(is_locked_elsewhere(helper.error()));
    EXPECT_EQ(helper.error().message,
              "La mise à jour du Hub est déjà en cours, ou une autre instance est encore ouverte.");
  }
  EXPECT_TRUE(acquire_application_lock(LockMode::exclusive));
}

TEST(ApplicationLock, RefusesASymlink) {
  const TemporaryFolder data;
  const ScopedVariable local("LOCALAPPDATA", data.path().c_str());
  ASSERT_TRUE(acquire_application_lock(LockMode::shared));
  const auto file = data / "Talvena Hub/SignedUpdateCacheProduction/application.lock";
  const auto refusal = [] { return acquire_application_lock(LockMode::shared).error().message; };
  fs::create_hard_link(file, data / "second name");
  EXPECT_EQ(refusal(), "Linked Hub installers are refused.");
  fs::remove(file);
  fs::create_symlink(data / "second name", file);
  EXPECT_EQ(refusal(), "Hub installer must be a regular file.");
  fs::remove(file);
  fs::create_directory(file);
  EXPECT_EQ(refusal(), "Unable to coordinate Hub restart");
}

}  // namespace
}  // namespace hub
