#pragma once
// The sizes that readers accept. A writer refuses what its reader would.

#include <cstddef>

namespace hub::limits {

inline constexpr std::size_t kib = 1024, mib = 1024 * kib;

inline constexpr std::size_t install_manifest = 128 * mib;
inline constexpr std::size_t registry = 256 * mib;
inline constexpr std::size_t bundle_journal = 256 * mib;
inline constexpr std::size_t candidate_state = 256 * mib;
inline constexpr std::size_t operation_journal = 1 * mib;
inline constexpr std::size_t simulator_config = 1 * mib;
inline constexpr std::size_t catalog_state = 64 * kib;
inline constexpr std::size_t catalog_index = 16 * mib;
inline constexpr std::size_t account_metadata = 1 * mib;
inline constexpr std::size_t account_response = 1 * mib;
inline constexpr std::size_t publication = 4 * mib;
inline constexpr std::size_t package_archive = 12 * 1024 * mib;

}  // namespace hub::limits
