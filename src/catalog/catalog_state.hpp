#pragma once
// Rollback protection: the last accepted index, kept on disk. An older one, though validly signed, could bring back
// what was revoked.

#include <cstdint>
#include <string_view>

#include "base/result.hpp"

namespace hub {

/// Succeeds once the index is on record. Refuses a lower sequence than the recorded one, and the same sequence for
/// another payload. Call it after the signature was verified and before anything uses the index; several processes may.
Result<void> accept_catalog_sequence(std::string_view catalog_id, std::uint64_t sequence,
                                     std::string_view signed_payload_sha256);

}  // namespace hub
