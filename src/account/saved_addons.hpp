#pragma once
// The account's list of saved add-ons. Only the staging site offers it, and the origin rule of this profile refuses
// that site: for a paired account both commands end with "Saved add-ons are available on staging only.".

#include "account/session.hpp"

namespace hub {

enum class SavedAddonsMode { query, add, remove };

/// Those of the ids that are saved, after the change if there is one.
Result<std::vector<std::string>> send_saved_addons_request(const std::vector<std::string>& ids, SavedAddonsMode mode);

/// Its exchange with the service, once the ids and the origin have been checked.
Result<std::vector<std::string>> exchange_saved_addons(const Url& origin, const AccountSession& session,
                                                       const std::vector<std::string>& ids, SavedAddonsMode mode);

}  // namespace hub
