#pragma once

#include <string_view>

namespace hub {

/// Below, equal to or above 0 as the first version is older, equal or newer. The page's own comparison: "1.0" equals
/// "1.0.0", and a component counts as its leading number.
int compare_hub_versions(std::string_view a, std::string_view b);

}  // namespace hub
