#include "operations/chunk_copy.hpp"

namespace hub {

Result<std::uint64_t> copy_chunks_to_file(ChunkCopy copy, FileWriter& file, InstallProgressReporter& reporter) {
  for (auto size = copy.offset;;) {
    const auto chunk = copy.read();
    TRY(stop_if_operation_cancelled(reporter));
    if (!chunk) return fail("{}", copy.read_failure(chunk.error()));
    if (chunk->empty()) return size;
    size += chunk->size();
    if (size > copy.max_size) return fail("{}", copy.too_large);
    if (const auto written = file.write(*chunk); !written) return fail("{}", copy.write_failure(written.error()));
    copy.after_chunk(*chunk, size);
  }
}

}  // namespace hub
