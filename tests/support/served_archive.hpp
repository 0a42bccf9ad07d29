#pragma once
// Lets the local service offer any file as a package. Needs to run inside `service/with`.

#include "base/record.hpp"
#include "downloads/package_cache.hpp"
#include "support/service_control.hpp"

namespace hub {

/// The fetch that downloads this file. It takes the place of a revoked publication's archive, which no test installs.
inline PackageFetch serve_as_package(const fs::path& file) {
  const auto catalog = control("GET", "/catalog");
  const auto revoked =
      std::ranges::find_if(*catalog.if_array(), [](const Json& line) { return *line.find<bool>("revoked"); });
  const auto payload = control("PUT", "/catalog/publications/" + *revoked->find<std::string>("publicationId"),
                               fmt::format(R"({{"archiveFile": {}}})", write_record(file.string())));
  return {.package_name = "example-package",
          .source = *payload.find("publishedArtifact")->find<std::string>("publicUrl"),
          .expected_sha256 = *payload.find<std::string>("packageSha256"),
          .expected_size = *payload.find<std::uint64_t>("packageByteSize")};
}

}  // namespace hub
