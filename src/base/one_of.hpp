#pragma once
// Membership tests. g++ 12 has no std::ranges::contains.

#include <algorithm>
#include <initializer_list>

namespace hub {

template <class T, std::ranges::range Range>
bool is_one_of(const T& value, const Range& values) {
  return std::ranges::find(values, value) != std::ranges::end(values);
}

/// is_one_of(status, {401, 403})
template <class T, class Listed>
bool is_one_of(const T& value, std::initializer_list<Listed> values) {
  return std::ranges::find(values, value) != values.end();
}

}  // namespace hub
