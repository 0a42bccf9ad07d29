#pragma once
// The commands of this layer, and what the page sends about the download caches.

#include "base/command.hpp"
#include "downloads/cache_pruning.hpp"

namespace hub {

struct PruneDownloadCacheRequest {
  std::uint64_t max_bytes = max_package_cache_bytes;
  std::optional<std::string> given_up;  // the SHA-256 of a package whose partial file is no longer wanted
  static constexpr RecordRules rules{.array_form = true, .may_be_missing = {"max_bytes", "given_up"}};
};
BOOST_DESCRIBE_STRUCT(PruneDownloadCacheRequest, (), (max_bytes, given_up))

std::vector<Command> download_commands();

}  // namespace hub
