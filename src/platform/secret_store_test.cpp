#include "platform/secret_store.hpp"

#include "support/kill_loop.hpp"

namespace hub {
namespace {

TEST(SecretStore, TellsMissingFromInvalidFromUnreachable) {
  const TemporaryFolder folder;
  const SecretPlace place{folder / "new", "s"};
  EXPECT_TRUE(is_not_found(read_secret(place, "mine").error()));
  EXPECT_TRUE(remove_secret(place));
  ASSERT_TRUE(write_secret(place, "the secret", "mine"));
  EXPECT_EQ(read_secret(place, "mine"), "the secret");
  EXPECT_TRUE(is_secret_invalid(read_secret(place, "yours").error()));

  const auto file = place.folder / "s.sealed";
  const auto sealed = read_file(file, 1000).value();
  ASSERT_TRUE(write_secret(place, "the secret", "mine"));
  EXPECT_NE(read_file(file, 1000), sealed) << "AES-GCM with a repeated nonce gives the key away";
  for (std::size_t at = 0; at < sealed.size(); ++at) {
    put_file(file, sealed.substr(0, at));
    EXPECT_TRUE(is_secret_invalid(read_secret(place, "mine").error())) << "cut at " << at;
    auto flipped = sealed;
    flipped[at] ^= 1;
    put_file(file, flipped);
    EXPECT_FALSE(read_secret(place, "mine")) << "flipped at " << at;
  }

  put_file(file, sealed);
  fs::remove(place.folder / "s.key");
  EXPECT_TRUE(is_secret_invalid(read_secret(place, "mine").error()));
  const ScopedVariable no_keyring("APPDATA", folder.path().c_str());
  const auto out_of_reach = read_secret({place.folder, "s", "in the keyring"}, "mine").error();
  EXPECT_FALSE(is_not_found(out_of_reach) || is_secret_invalid(out_of_reach));
  ASSERT_TRUE(write_secret(place, "another", "mine"));
  EXPECT_EQ(read_secret(place, "mine"), "another");
  EXPECT_TRUE(remove_secret(place));
  EXPECT_TRUE(fs::is_empty(place.folder));
}

TEST(SecretStore, AnInterruptedFirstWriteLeavesTheSecretOrNone) {
  survive_every_interruption({
      .prepare = [](const fs::path&) {},
      .operation = [](const fs::path& folder) { return write_secret({folder, "s"}, "first", ""); },
      .recovery = [](const fs::path&) { return Result<void>(); },
      .check =
          [](const fs::path& folder, Ending ending) {
            const auto secret = read_secret({folder, "s"}, "");
            EXPECT_TRUE(secret ? *secret == "first" : is_not_found(secret.error()) && ending != Ending::succeeded);
          },
  });
}

}  // namespace
}  // namespace hub
