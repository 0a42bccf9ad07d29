#pragma once
// Copies one response body, or one local archive, into a partial file: within its size, at the account's rate, with
// progress from 16 to 58.

#include "base/limits.hpp"
#include "operations/chunk_copy.hpp"
#include "platform/http_client.hpp"

namespace hub {

struct DownloadStartRecorder;

inline constexpr std::uint64_t transfer_limit = limits::package_archive;
inline constexpr std::size_t transfer_chunk_size = 64 * 1024;

struct TransferTexts {
  std::string label;           // names the source in failures
  std::string running, ended;  // progress messages
};

struct Transfer {
  fs::path file;
  std::uint64_t offset = 0;  // the file's size when it is resumed; with 0 it is emptied first
  std::uint64_t total = 0;
  TransferTexts texts;
};

/// 0 when there is no such file.
std::uint64_t regular_file_size(const fs::path& file);

/// Succeeds when the file holds exactly `total` bytes, and returns that. What arrived before a failure stays in it.
Result<std::uint64_t> stream_transfer_to_file(ChunkReader read, const Transfer& transfer,
                                              InstallProgressReporter& reporter);

struct TransferRate {
  std::optional<std::uint64_t> bytes_per_second;  // none until there is something to measure
  std::uint64_t elapsed_seconds = 0;
  std::optional<std::uint64_t> estimated_seconds_remaining;
};
TransferRate transfer_rate_and_eta(std::uint64_t offset, std::uint64_t size, std::uint64_t total,
                                   std::chrono::milliseconds active);

/// Keeps a stream at a byte rate. A slow network earns no credit, so no burst follows it.
struct PacingState {
  using Clock = std::chrono::steady_clock;

  std::uint64_t rate = 0;  // bytes per second; 0: no limit
  std::optional<Clock::time_point> deadline;

  /// When a chunk of this size, read at `current`, may be handed on.
  Clock::time_point admit(std::size_t size, Clock::time_point current);
};

/// The ChunkReader of a download. Its failures name no address, since a ticket's address is a credential.
struct PacedResponseReader {
  HttpResponse response;
  std::stop_token interrupted;  // by a pause or a cancellation; the response listens to the same token
  PacingState pacing;
  DownloadStartRecorder* history = nullptr;
  std::string_view unread = {};  // of what the response gave last

  /// What comes next, which stays unread.
  Result<std::string_view> peek();
  Result<std::string_view> operator()();
};

}  // namespace hub
