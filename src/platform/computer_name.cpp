#include "platform/computer_name.hpp"

#include <unistd.h>

#include <climits>

#include "base/text.hpp"

namespace hub {

std::string computer_name() {
  char buffer[HOST_NAME_MAX + 1] = "";
  if (gethostname(buffer, sizeof buffer) != 0 || !is_valid_utf8(buffer)) return {};
  const std::string name(buffer);
  return name.substr(0, name.find('.'));
}

}  // namespace hub
