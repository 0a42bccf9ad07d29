#include "catalog/catalog_state.hpp"

#include <algorithm>

#include "base/limits.hpp"
#include "base/record.hpp"
#include "base/text.hpp"
#include "base/time.hpp"
#include "platform/file_lock.hpp"
#include "platform/state_file.hpp"
#include "platform/user_folders.hpp"

namespace hub {
namespace {

constexpr std::string_view file_name = "catalog-state.json", schema = "talvena-hub-catalog-state-1";
constexpr std::string_view unable_to_save = "Unable to save the catalog trust state: ";

struct AcceptedCatalog {
  std::string catalog_id;
  std::uint64_t sequence = 0;
  std::string signed_payload_sha256;
  std::string accepted_at;
};
BOOST_DESCRIBE_STRUCT(AcceptedCatalog, (), (catalog_id, sequence, signed_payload_sha256, accepted_at))

struct CatalogState {
  std::string schema_version;
  std::vector<AcceptedCatalog> catalogs;
};
BOOST_DESCRIBE_STRUCT(CatalogState, (), (schema_version, catalogs))

/// Only a missing file means that nothing was accepted yet. Treating a damaged one so would lift the rollback
/// protection.
Result<CatalogState> read_state(const fs::path& file) {
  TRY(auto state,
      read_record_file<CatalogState>(file, limits::catalog_state, {.not_regular = "it is not a regular file"}));
  if (!state) return CatalogState{std::string(schema), {}};
  if (state->schema_version != schema) return fail("unknown schema {}", state->schema_version);
  return *std::move(state);
}

}  // namespace

Result<void> accept_catalog_sequence(std::string_view catalog_id, std::uint64_t sequence,
                                     std::string_view signed_payload_sha256) {
  TRY(const auto folder, resolve_catalog_state_folder());
  TRY(create_folders(folder).or_say(unable_to_save));
  TRY(const auto lock, FileLock::wait(folder / ".sequence.lock", LockMode::exclusive).or_say(unable_to_save));
  const auto file = folder / file_name;
  // Only the user can mend it, so the message says where it is.
  TRY(auto state,
      read_state(file).or_say(fmt::format("Unable to read the catalog trust state \"{}\": ", utf8_text(file))));

  const auto known = std::ranges::find(state.catalogs, catalog_id, &AcceptedCatalog::catalog_id);
  auto& accepted = known == state.catalogs.end() ? state.catalogs.emplace_back() : *known;
  if (sequence < accepted.sequence)
    return fail("Catalog trust sequence went back from {} to {}; the older catalog was refused.", accepted.sequence,
                sequence);
  if (sequence == accepted.sequence) {
    if (signed_payload_sha256 == accepted.signed_payload_sha256) return {};
    return fail("Catalog trust sequence {} was reused for another catalog.", sequence);
  }
  accepted = {std::string(catalog_id), sequence, std::string(signed_payload_sha256), now_rfc3339()};
  return write_state_file(file, {write_record(state, Layout::indented)}, limits::catalog_state,
                          {.too_large = "too many catalogs"})
      .or_say(unable_to_save);
}

}  // namespace hub
