#pragma once
// This user's ECDSA P-256 key. It is created at first use, and its private half does not leave this file's functions.
// It is sealed by platform/secret_store without the keyring, which it must outlive.

#include "base/digest.hpp"
#include "base/result.hpp"

namespace hub {

/// What to do when the key's files are damaged beyond recovery. A key that merely cannot be read is never replaced.
enum class LostKey { fail, replace };

/// The DER SubjectPublicKeyInfo with the uncompressed point: 91 bytes.
Result<std::string> export_device_public_key(LostKey lost);

/// r and s, 32 bytes each, big-endian.
Result<std::string> sign_with_device_key(const Digest& digest);

}  // namespace hub
