#include "downloads/transfer.hpp"

#include <algorithm>

#include "platform/jobs.hpp"
#include "reports/download_events.hpp"

namespace hub {
namespace {

using namespace std::chrono;
using Clock = steady_clock;

constexpr milliseconds report_interval{200};

/// How much lateness the next chunks may make up for. Without it every late wake-up and every write would lower the
/// rate, by several percent on a busy machine.
constexpr milliseconds pacing_slack{100};

constexpr std::uint64_t divide_rounding_up(std::uint64_t a, std::uint64_t b) { return a / b + (a % b != 0); }

}  // namespace

std::uint64_t regular_file_size(const fs::path& file) {
  const auto status = inspect(file);
  return status && status->kind == EntryKind::file ? status->size : 0;
}

TransferRate transfer_rate_and_eta(std::uint64_t offset, std::uint64_t size, std::uint64_t total, milliseconds active) {
  const auto time = static_cast<std::uint64_t>(active.count());
  const auto rate = size > offset && active >= report_interval ? (size - offset) * 1000 / time : 0;
  if (rate == 0) return {.elapsed_seconds = time / 1000};
  return {rate, time / 1000, divide_rounding_up(total - std::min(size, total), rate)};
}

Result<std::uint64_t> stream_transfer_to_file(ChunkReader read, const Transfer& transfer,
                                              InstallProgressReporter& reporter) {
  const auto& [path, offset, total, texts] = transfer;
  if (offset > total) return fail("{} resume offset exceeds its expected size.", texts.label);
  TRY(auto file, FileWriter::open(path, offset ? Opening::append : Opening::replace)
                     .or_say("Unable to open temporary package cache: "));
  TRY(stop_if_operation_cancelled(reporter));

  // A pause ends the transfer, so all of its time is active time.
  const auto start = Clock::now();
  auto reported = start;
  const auto report = [&](std::uint64_t size, const std::string& message) {
    reported = Clock::now();
    const auto rate = transfer_rate_and_eta(offset, size, total, duration_cast<milliseconds>(reported - start));
    emit_install_progress(reporter, {.stage = "download",
                                     .progress = size == total ? 58 : 16 + size * 42 / total,
                                     .message = message,
                                     .bytes_processed = size,
                                     .total_bytes = total,
                                     .cache_hit = false,
                                     .bytes_per_second = rate.bytes_per_second,
                                     .elapsed_seconds = rate.elapsed_seconds,
                                     .estimated_seconds_remaining = rate.estimated_seconds_remaining});
  };
  const auto unable_to = [&](std::string_view verb) {
    return [&, verb](const Failure& cause) {
      return fmt::format("Unable to {} {}: {}", verb, texts.label, cause.message);
    };
  };
  ChunkCopy copy{.read = std::move(read),
                 .offset = offset,
                 .max_size = total,
                 .too_large = fmt::format("{} exceeds its expected size.", texts.label),
                 .read_failure = unable_to("read"),
                 .write_failure = unable_to("write"),
                 .after_chunk = [&](std::string_view, std::uint64_t size) {
                   if (Clock::now() - reported >= report_interval) report(size, texts.running);
                 }};

  report(offset, texts.running);
  TRY(const auto size, copy_chunks_to_file(std::move(copy), file, reporter));
  TRY(file.close().or_say(fmt::format("Unable to finalize {}: ", texts.label)));
  if (size != total) return fail("{} ended before its expected size was received.", texts.label);
  report(size, texts.ended);
  return size;
}

Clock::time_point PacingState::admit(std::size_t size, Clock::time_point current) {
  const auto start = deadline ? std::max(*deadline, current - pacing_slack) : current;
  deadline = start + nanoseconds(divide_rounding_up(size * 1'000'000'000, rate));
  return *deadline;
}

Result<std::string_view> PacedResponseReader::peek() {
  if (unread.empty()) {
    const auto arrived = response.read();
    if (!arrived) return fail("the package connection was interrupted.");
    unread = *arrived;
  }
  return unread;
}

Result<std::string_view> PacedResponseReader::operator()() {
  TRY(const auto ready, peek());
  if (ready.empty()) return ready;
  if (history && record_download_start(*history)) history = nullptr;
  // Small chunks keep a paced download's progress smooth; an unpaced one is faster with large writes.
  const auto chunk = pacing.rate ? unread.substr(0, transfer_chunk_size) : unread;
  unread.remove_prefix(chunk.size());
  if (pacing.rate) sleep_until(pacing.admit(chunk.size(), Clock::now()), interrupted);
  if (interrupted.stop_requested()) return fail("hub-download-paused");
  return chunk;
}

}  // namespace hub
