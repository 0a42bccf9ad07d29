// Looks for bytes that break the readers of archives and manifests:
//   cmake --preset fuzz && cmake --build --preset fuzz
//   mkdir -p build/fuzz/found && build/fuzz/bin/fuzz-packages build/fuzz/found fuzz/inputs

#include "packages/any_bytes.hpp"

extern "C" int LLVMFuzzerTestOneInput(const char* bytes, std::size_t size) {
  hub::read_any_bytes({bytes, size});
  return 0;
}
