#pragma once
// Which files a package may carry, and where: pure checks of one path, its sizes and its first bytes.

#include <cstdint>
#include <string_view>

#include "base/json.hpp"

namespace hub {

inline constexpr std::uint64_t max_package_entries = 200000;
inline constexpr std::uint64_t max_entry_bytes = 12884901888;    // 12 GiB
inline constexpr std::uint64_t max_package_bytes = 25769803776;  // 24 GiB

enum class ContentPolicyMode {
  strict,        // no scripts and programs at all
  simulator,     // scripts and WebAssembly only where the simulator runs them
  unrestricted,  // for files that a person reviewed
};

/// What the signed inventory says a file was reviewed as.
enum class FileReviewClass { script, webassembly, none };

ContentPolicyMode mode_for(FileReviewClass review_class);

Result<void> check_entry_limits(std::string_view path, std::uint64_t size, std::uint64_t packed_size,
                                ContentPolicyMode mode);
Result<void> check_entry_content_policy(std::string_view path, std::uint64_t size, std::uint64_t packed_size,
                                        ContentPolicyMode mode);

/// The magic bytes of an executable or a script, whatever the file is called.
bool has_forbidden_signature(std::string_view first_bytes);
/// `first_bytes`: eight, or all of a shorter file.
Result<void> check_entry_signature(std::string_view path, std::string_view first_bytes, FileReviewClass review_class);

// Entries of the signed inventory.
Result<FileReviewClass> read_file_content_class(const Json& file);
Result<void> check_html_ui_script_declaration(std::string_view path, const Json& file);
Result<void> check_simulator_wasm_declaration(std::string_view path, const Json& file);

Result<void> check_simulator_wasm_placement(std::string_view source, std::string_view destination);

struct PayloadTotals {
  std::uint64_t size = 0, packed_size = 0;
};
Result<void> add_entry_sizes(PayloadTotals& totals, std::uint64_t size, std::uint64_t packed_size);
Result<void> check_total_payload_limits(const PayloadTotals& totals);

}  // namespace hub
