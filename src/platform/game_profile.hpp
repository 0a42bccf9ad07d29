#pragma once
// The Windows user profile of a game. On Linux each Steam game has its own, in a Proton prefix. Native, Flatpak and
// Snap Steam are searched, with all their libraries; what cannot be read is skipped. Nothing is cached or written.
//
// Where the profile's variable (APPDATA) is set, the profile is an invented one and Steam is never looked at: this
// keeps the demonstration and the tests away from a real simulator.

#include <optional>
#include <string_view>

#include "base/text.hpp"

namespace hub {

struct GameProfile {
  fs::path folder;        // what the variable means to the game
  fs::path prefix;        // empty in an invented profile
  fs::path flatpak_home;  // what Flatpak's Steam sees as the home folder; else empty
};

/// The folder that `variable` names; if it is unset, the roaming folder in the prefix of `steam_app` that was used
/// last. `steam_app` is empty for a game that Steam does not sell.
std::optional<GameProfile> find_game_profile(const char* variable, std::string_view steam_app);

/// Translates an absolute path that the game wrote: a Windows path with a drive letter, or a POSIX path in an invented
/// profile. Nothing for other paths and unknown drives. The result need not exist.
std::optional<fs::path> path_from_game(const GameProfile& profile, std::string_view text);

}  // namespace hub
