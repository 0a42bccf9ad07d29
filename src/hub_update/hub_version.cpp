#include "hub_update/hub_version.hpp"

#include "base/text.hpp"

namespace hub {

Result<HubVersion> parse_hub_version(std::string_view text) {
  HubVersion version{};
  for (auto& part : version) {
    const auto digits = &part == &version.back() ? text : text.substr(0, text.find('.'));
    const auto number = parse_decimal(digits);
    if (!number || digits.size() > 10 || (digits.size() > 1 && digits.starts_with('0')))
      return fail("Invalid Hub release version.");
    part = *number;
    text.remove_prefix(std::min(digits.size() + 1, text.size()));
  }
  return version;
}

}  // namespace hub
