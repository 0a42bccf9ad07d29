#pragma once
// A small secret at rest: the file NAME.sealed, encrypted with AES-256-GCM and replaced durably. Its key lies in the
// desktop's keyring, or else in the file NAME.key. Such a key keeps the secret out of searches and pasted files, not
// from the user's own processes. A key from the keyring stays in memory, so a keyring that locks later loses nothing.
//
// Callers serialise their accesses to one secret.

#include "base/result.hpp"
#include "base/text.hpp"

namespace hub {

struct SecretPlace {
  fs::path folder;
  std::string name;
  std::string keyring_label;  // what the user sees in the keyring; empty keeps the key in the file
};

/// `context` is authenticated, not stored: a secret opens only with the text that it was written with.
///
/// Three kinds of failure: is_not_found() when there is no secret, is_secret_invalid() when nothing will ever open it,
/// and any other when it or its key is out of reach, which may pass. A key that may be in the keyring never counts as
/// lost. Without the file the keyring is not asked.
Result<std::string> read_secret(const SecretPlace& place, std::string_view context);
bool is_secret_invalid(const Failure& failure);

/// Keeps the present key if it is at hand, else makes a new one. A failure leaves the previous secret.
Result<void> write_secret(const SecretPlace& place, std::string_view secret, std::string_view context);

/// A secret that does not exist counts as removed.
Result<void> remove_secret(const SecretPlace& place);

}  // namespace hub
