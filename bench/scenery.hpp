#pragma once
// Large invented packages, named example-scenery.

#include <random>

#include "platform/jobs.hpp"
#include "support/package_examples.hpp"

namespace hub {

/// Half noise, half pattern: packs like the textures and models of real scenery.
inline std::string picture(std::size_t size, unsigned seed) {
  std::minstd_rand noise(seed);
  std::string bytes = "DDS ";  // noise alone would now and then begin like a program
  for (std::size_t i = bytes.size(); i < size; ++i)
    bytes += static_cast<char>(i % 16 < 8 ? noise() >> 8 : (i >> 12) * (i % 16));
  return bytes;
}

inline TestPackage make_package(std::size_t count, const std::function<std::size_t(std::size_t)>& size_of) {
  TestPackage package;
  package.listed.resize(count);
  package.entries.resize(count);
  const auto make = [&](std::size_t i) -> Result<void> {
    const auto name = fmt::format("example-scenery/folder {}/texture {:06}.dds", i / 100, i);
    TestEntry entry{name, picture(size_of(i), static_cast<unsigned>(i + 1))};
    package.listed[i] = {name, sha256_lower_hex(entry.content), entry.size};
    entry.content = {};
    package.entries[i] = std::move(entry);
    return {};
  };
  ignore(on_all_cores(count, make), "making it cannot fail");
  return package;
}

/// Textures and models, 1.1 GB in 3,400 files.
inline TestPackage large_scenery() {
  return make_package(3400, [](std::size_t i) -> std::size_t {
    return i % 20 == 0 ? 5'600'000 : i % 4 == 0 ? 150'000 : 2'000;
  });
}

}  // namespace hub
