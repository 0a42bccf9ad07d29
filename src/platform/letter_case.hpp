#pragma once
// Finds paths as the simulator does under Wine: in any letter case. The exact name is preferred. A name that matches
// nothing, or two other spellings, is returned as given.

#include <string>
#include <string_view>
#include <unordered_map>

#include "base/text.hpp"

namespace hub {

/// For many lookups: lists each folder once at most, and only when an exact name is missing.
class AnyCaseFinder {
 public:
  fs::path find(fs::path folder, const fs::path& relative);

 private:
  using Spellings = std::unordered_multimap<std::string, std::string>;  // by lower-case name
  const Spellings& list(const fs::path& folder);

  std::unordered_map<std::string, Spellings> listings_;
};

/// `relative` may have several components.
inline fs::path child_in_any_case(const fs::path& folder, const fs::path& relative) {
  return AnyCaseFinder().find(folder, relative);
}

}  // namespace hub
