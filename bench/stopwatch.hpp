#pragma once

#include <algorithm>
#include <chrono>
#include <vector>

namespace hub {

/// The median of several runs, in seconds.
double median_time(int runs, auto&& run) {
  std::vector<double> times;
  for (int i = 0; i < runs; ++i) {
    const auto start = std::chrono::steady_clock::now();
    run();
    times.push_back(std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
  }
  std::ranges::sort(times);
  return times[times.size() / 2];
}

}  // namespace hub
