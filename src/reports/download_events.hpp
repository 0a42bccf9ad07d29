#pragma once
// Records the download history of a paired account. An install calls these in order, for each archive:
//
//   resolve_download_history_account(), derive_download_identity(), the fetch with the recorder, and
//   record_download_receipt()
//
// A start is best effort and never disturbs the download. A receipt is part of the install, and its failure fails it,
// unless the account is no longer usable. Each stored event starts an upload in the background.

#include "catalog/publication.hpp"
#include "reports/event_store.hpp"

namespace hub {

/// Nothing when no history is kept: no account, no user, or a site without one.
Result<std::optional<HubAccountMetadata>> resolve_download_history_account();

/// Lent to one download at a time.
struct DownloadStartRecorder {
  HubAccountMetadata account;
  DownloadEvent start;  // its time is that of the first attempt to record it
  bool recorded = false;
};

/// Makes the recorder of one download. Nothing without an account, and for an install that does not come from the
/// catalogue.
Result<std::optional<DownloadStartRecorder>> derive_download_identity(const std::optional<HubAccountMetadata>& account,
                                                                      std::string_view operation_id,
                                                                      std::string_view addon_id,
                                                                      const SignedInstallAuthorization& authorization,
                                                                      std::string_view sha256);

/// Whether the start is on record. After false it may be called again.
bool record_download_start(DownloadStartRecorder& recorder);

Result<void> record_download_receipt(const std::optional<HubAccountMetadata>& account, std::string_view operation_id,
                                     std::string_view addon_id, const SignedInstallAuthorization& authorization,
                                     std::string_view sha256, std::uint64_t byte_size, bool cache_hit);

}  // namespace hub
