#pragma once
// Brings one package archive from the service into a partial file, under the account's policy. Each of three attempts
// asks for a new ticket and resumes from what the file holds. A pause or an HTTP 429 gives up the connection and the
// account's slot, and costs no attempt. The file outlives every failure; its digest is for the caller to check.
//
// A reviewer's private candidate has no policy or slot, and may be redirected within the channel's storage host.

#include "downloads/transfer.hpp"

namespace hub {

struct HubReviewerDownloadTicket;

struct SignedPackageIdentity {
  std::string sha256;
  std::uint64_t byte_size = 0;
};

struct PackageDownload {
  std::string url;
  SignedPackageIdentity identity;
  fs::path file;
  TransferTexts texts;
  DownloadStartRecorder* history = nullptr;
  const HubReviewerDownloadTicket* private_ticket = nullptr;  // the run's first, for a private candidate
};

/// The size of the complete file.
Result<std::uint64_t> download_package_archive(const PackageDownload& download, InstallProgressReporter& reporter);

struct ResponseHead {
  int status = 0;
  std::optional<std::uint64_t> content_length;
  std::string_view content_range;
};

struct ResponseVerdict {
  enum Action { receive, retry, wait_for_server, give_up };
  Action action;
  std::string failure;            // with `retry` and `give_up`
  bool discards_partial = false;  // the download starts anew
  bool operator==(const ResponseVerdict&) const = default;
};

/// What to do with the response to a request for the bytes from `offset` on.
ResponseVerdict judge_package_response(const ResponseHead& head, std::uint64_t offset, std::uint64_t signed_size,
                                       bool is_private = false);

/// 1 to 30 seconds, whatever the Retry-After header says.
std::chrono::seconds parse_retry_after_seconds(std::string_view header);

}  // namespace hub
