#include "catalog/versions.hpp"

#include <algorithm>

namespace hub {
namespace {

/// Consumes the first component and returns its number. Digits beyond a double's precision are lost here as they are in
/// the page.
double take_number(std::string_view& version) {
  auto piece = version.substr(0, version.find('.'));
  version.remove_prefix(std::min(version.size(), piece.size() + 1));
  piece.remove_prefix(std::min(piece.size(), piece.find_first_not_of(" \t\n\v\f\r")));
  const bool negative = piece.starts_with('-');
  if (negative || piece.starts_with('+')) piece.remove_prefix(1);
  double number = 0;
  for (const char c : piece) {
    if (c < '0' || c > '9') break;
    number = number * 10 + (c - '0');
  }
  return negative ? -number : number;
}

}  // namespace

int compare_hub_versions(std::string_view a, std::string_view b) {
  while (!a.empty() || !b.empty()) {
    const double left = take_number(a), right = take_number(b);
    if (left != right) return left < right ? -1 : 1;
  }
  return 0;
}

}  // namespace hub
