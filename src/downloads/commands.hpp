#pragma once
// The commands of this layer, and what the page sends about the download caches.

#include "base/command.hpp"

namespace hub {

struct PruneDownloadCacheRequest {
  std::uint64_t max_bytes = 0;
  static constexpr RecordRules rules = request_rules;
};
BOOST_DESCRIBE_STRUCT(PruneDownloadCacheRequest, (), (max_bytes))

std::vector<Command> download_commands();

}  // namespace hub
