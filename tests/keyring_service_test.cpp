// The account's tokens with a real gnome-keyring, on a session bus of the test's own. Every HubCall is a new start of
// the Hub, which has no key in memory.

#include "support/paired_account.hpp"

namespace hub {
namespace {

class Keyring : public AccountTest {
 protected:
  Keyring() {
    // Without service folders: the bus starts nothing by itself, not even the unlock dialog.
    put_file(home / "bus.conf",
             fmt::format(R"(<busconfig><type>session</type><listen>{}</listen><policy context="default">
        <allow send_destination="*"/><allow receive_sender="*"/><allow own="*"/></policy></busconfig>)",
                         address));
    bus.emplace("/usr/bin/dbus-daemon",
                std::vector{"dbus-daemon", "--nofork", "--syslog-only", "--config-file", (home / "bus.conf").c_str()});
    EXPECT_TRUE(eventually([&] { return fs::exists(home / "bus"); }));
    put_file(home / "password", "secret");
    start_daemon("--unlock");
  }

  static bool is_daemon_on_bus() {
    return std::system(
               "gdbus call --session -d org.freedesktop.DBus -o / -m org.freedesktop.DBus.GetNameOwner "
               "org.freedesktop.secrets >/dev/null 2>&1") == 0;
  }
  void start_daemon(std::string_view option) {
    daemon.reset();
    EXPECT_TRUE(eventually([] { return !is_daemon_on_bus(); }));
    const auto command = fmt::format(
        "exec gnome-keyring-daemon --foreground --components=secrets {} <~/password >/dev/null 2>&1", option);
    daemon.emplace("/bin/sh", std::vector{"sh", "-c", command.c_str()});
    EXPECT_TRUE(eventually(is_daemon_on_bus));
  }
  /// Whether the keyring lists an item of the Hub, locked or not.
  static bool holds_a_key() {
    return std::system(
               "gdbus call --session -d org.freedesktop.secrets -o /org/freedesktop/secrets -m "
               "org.freedesktop.Secret.Service.SearchItems {} | grep -q /collection/") == 0;
  }

  static void pair(auto&& hub) {
    EXPECT_TRUE(hub.call("poll_hub_pairing", begin_pairing_through(hub)).contains(connected_message));
  }
  static bool is_connected(auto&& hub) { return hub.call("get_hub_account_status").contains(connected_message); }
  bool key_is_in_a_file() const { return fs::exists(account_folder / "session.key"); }

  /// The account cannot be used, and stays exactly as it is.
  void expect_out_of_reach() const {
    const auto before = everything_in(account_folder);
    HubCall hub;
    const auto status = hub.call("get_hub_account_status");
    EXPECT_TRUE(status.contains("La session sécurisée est absente."));
    EXPECT_FALSE(status.contains("unauthorized")) << "the page would say that downloads go on as a guest";
    EXPECT_EQ(everything_in(account_folder), before);
  }

  const TemporaryFolder home{memory_folder()};  // on a busy disk, the daemon's fsync outlasts the Hub's time limit
  const std::string address = "unix:path=" + (home / "bus").string();
  const ScopedVariable variables[7]{{"APPDATA", nullptr},
                                    {"XDG_DATA_HOME", nullptr},
                                    {"DISPLAY", nullptr},
                                    {"GNOME_KEYRING_CONTROL", nullptr},
                                    {"HOME", home.path().c_str()},
                                    {"XDG_RUNTIME_DIR", home.path().c_str()},
                                    {"DBUS_SESSION_BUS_ADDRESS", address.c_str()}};
  std::optional<BackgroundProgram> bus, daemon;
};

TEST_F(Keyring, HoldsTheKeyFromPairingUntilDisconnection) {
  pair(HubCall());
  EXPECT_TRUE(holds_a_key());
  EXPECT_FALSE(key_is_in_a_file());
  pair(HubCall());  // its new key replaces the first
  EXPECT_TRUE(is_connected(HubCall()));
  EXPECT_TRUE(HubCall().call("disconnect_hub_account").contains("a été déconnecté"));
  EXPECT_FALSE(holds_a_key());
}

TEST_F(Keyring, LockedSinceLoginDoesNotUnpair) {
  control("PATCH", "/account", R"({"tokenLifetime":30})");
  HubCall running;
  pair(running);
  start_daemon("");
  EXPECT_TRUE(is_connected(running)) << "renews with the key in its memory";
  expect_out_of_reach();
  EXPECT_TRUE(HubCall().call("sync_hub_installations", R"({"request":["scan"]})").contains(R"("status":"offline")"));
  start_daemon("--unlock");
  EXPECT_TRUE(is_connected(HubCall()));
}

TEST_F(Keyring, FrozenNeitherUnpairsNorHangs) {
  pair(HubCall());
  kill(daemon->id(), SIGSTOP);
  const auto start = std::chrono::steady_clock::now();
  expect_out_of_reach();
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(40)) << "without deadlines it takes 100 s";
  kill(daemon->id(), SIGCONT);
  EXPECT_TRUE(is_connected(HubCall()));
}

TEST_F(Keyring, ANewPairingFallsBackToAFileWhenItIsLocked) {
  pair(HubCall());
  start_daemon("");
  pair(HubCall());
  EXPECT_TRUE(key_is_in_a_file());
  EXPECT_TRUE(is_connected(HubCall()));
}

TEST_F(Keyring, WithoutABusTheKeyLiesInAFile) {
  pair(HubCall());
  const ScopedVariable no_bus("DBUS_SESSION_BUS_ADDRESS", "disabled:");
  expect_out_of_reach();
  pair(HubCall());
  EXPECT_TRUE(key_is_in_a_file());
  EXPECT_TRUE(is_connected(HubCall()));
}

TEST_F(Keyring, IsLeftAloneByATestProfile) {
  const ScopedVariable invented("APPDATA", profile.path().c_str());
  pair(HubCall());
  EXPECT_FALSE(holds_a_key());
}

}  // namespace
}  // namespace hub
