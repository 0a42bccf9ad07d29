#pragma once
// The one loop that copies a stream into a file, for package downloads, local archives and Hub installers alike. The
// caller supplies the wording, and whatever else happens with each chunk.

#include "operations/progress.hpp"
#include "platform/files.hpp"

namespace hub {

/// The next bytes, valid until the next call; empty at the end.
using ChunkReader = std::move_only_function<Result<std::string_view>()>;

struct ChunkCopy {
  ChunkReader read;
  std::uint64_t offset = 0;    // what the file holds already
  std::uint64_t max_size = 0;  // a chunk that would pass it is not written
  std::string too_large;
  std::function<std::string(const Failure&)> read_failure, write_failure;
  std::function<void(std::string_view chunk, std::uint64_t file_size)> after_chunk;
};

/// The file's size at the end of the stream. What was written before a failure stays in the file. A cancellation wins
/// over the read failure that it causes.
Result<std::uint64_t> copy_chunks_to_file(ChunkCopy copy, FileWriter& file, InstallProgressReporter& reporter);

}  // namespace hub
