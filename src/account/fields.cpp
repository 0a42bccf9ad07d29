#include "account/fields.hpp"

#include "base/digest.hpp"
#include "base/text.hpp"
#include "base/uuid.hpp"

namespace hub {
namespace {

std::unexpected<Failure> invalid(std::string_view label) { return fail("{} is invalid.", label); }

}  // namespace

Result<std::string> validate_bounded_text_field(std::string_view text, std::string_view label, std::size_t max_size) {
  text = trim_white_space(text);
  if (text.empty() || text.size() > max_size || has_control_character(text)) return invalid(label);
  return std::string(text);
}

Result<void> validate_device_identity(std::string_view text) {
  if (!is_ascii_identifier(text, "_-", 128)) return fail("Device identity is invalid.");
  return {};
}

Result<void> require_canonical_uuid(std::string_view text, std::string_view label) {
  if (!parse_uuid(trim_white_space(text))) return invalid(label);
  if (!is_canonical_uuid_text(text)) return fail("{} is not canonical.", label);
  return {};
}

Result<void> validate_sha256_hex(std::string_view text, std::string_view label) {
  if (!is_sha256_hex(text)) return invalid(label);
  return {};
}

Result<Instant> check_timestamp_window(std::string_view text, std::string_view label, std::chrono::seconds window,
                                       Instant current) {
  const auto instant = parse_rfc3339(text);
  if (!instant) return invalid(label);
  if (*instant <= current || *instant > current + window) return fail("{} is outside its allowed window.", label);
  return *instant;
}

Result<Instant> check_timestamp_not_future(std::string_view text, std::string_view label, Instant current) {
  const auto instant = parse_rfc3339(text);
  if (!instant) return invalid(label);
  if (*instant > current + clock_tolerance) return fail("{} is in the future.", label);
  return *instant;
}

}  // namespace hub
