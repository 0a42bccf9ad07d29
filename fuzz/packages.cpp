// Looks for bytes that break the readers of archives and manifests. clang-19 and libclang-rt-19-dev build it:
//   cmake --preset fuzz && cmake --build --preset fuzz --target fuzz-packages && mkdir -p build/fuzz/found
//   build/fuzz/bin/fuzz-packages -max_len=6000 -dict=fuzz/packages.dict build/fuzz/found fuzz/inputs
// What it finds interesting can join fuzz/inputs, smallest first: -merge=1 -use_counters=0 -max_len=1200 fuzz/inputs
// FOUND

#include "support/any_bytes.hpp"

extern "C" int LLVMFuzzerTestOneInput(const char* bytes, std::size_t size) {
  hub::read_any_bytes({bytes, size});
  return 0;
}
