#pragma once
// One line for every finished operation on a package, beside its journal. No untrusted text is written to it.

#include "operations/operation_journal.hpp"

namespace hub {

/// Outcomes: completed, rolled-back, recovered. Callers go on when this fails.
Result<void> append_operation_history(const fs::path& folder, const DurableOperationJournal& journal,
                                      std::string_view outcome);

/// Appends the outcome if it can, and clears the journal.
Result<void> end_operation_journal(const fs::path& folder, const DurableOperationJournal& journal,
                                   std::string_view outcome);

}  // namespace hub
