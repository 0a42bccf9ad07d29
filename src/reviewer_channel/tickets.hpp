#pragma once
// Download tickets for private candidates. Nothing is cached or retried.

#include <stop_token>

#include "base/url.hpp"
#include "reviewer_channel/channel_records.hpp"

namespace hub {

/// The ticket is for this candidate and run, has not expired, and meets the rules of check_reviewer_candidate(). A
/// failure has the service's code when the authorisation is gone for good, and no other has a code.
Result<HubReviewerDownloadTicket> request_reviewer_download_ticket(std::string_view candidate_id,
                                                                   std::string_view native_run_id,
                                                                   std::stop_token cancelled = {});

/// A fresh download URL. The new ticket must keep the candidate and the receipt binding of the initial one.
Result<Url> renew_reviewer_download_ticket(const HubReviewerDownloadTicket& initial, std::stop_token cancelled = {});

/// Only the channel's storage host, over HTTPS.
Result<Url> check_private_candidate_url(std::string_view text);

}  // namespace hub
