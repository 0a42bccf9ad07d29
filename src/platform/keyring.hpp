#pragma once
// The desktop's Secret Service, for the keys of platform/secret_store. It may be absent, locked or frozen, and none of
// these can be told from a missing item. Each call gives up after 3 s, plus 60 s for an unlock dialog.
//
// Where APPDATA is set the profile is a test or a demonstration, and the keyring counts as absent.

#include <optional>
#include <string>

namespace hub {

/// Asks the user to unlock the keyring at most once in a process.
std::optional<std::string> find_keyring_secret(const std::string& id);

/// True when the default collection is unlocked, took the text and gives it back. Never asks the user.
bool store_keyring_secret(const std::string& id, const std::string& label, const std::string& secret);

/// Best effort: the item stays in a keyring that cannot be reached.
void remove_keyring_secret(const std::string& id);

}  // namespace hub
