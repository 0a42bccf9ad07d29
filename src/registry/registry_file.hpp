#pragma once
// The file that says what the Hub has installed, with a copy of what it said before. A reader finds the old content or
// the new one, whenever a write is cut short.
//
// Nothing here takes the registry's lock: registry_updates does, around each read and the write that follows it.

#include "platform/files.hpp"
#include "registry/records.hpp"

namespace hub {

struct NativeRegistry {
  NativeRegistryDocument document;
  bool needs_rewrite = false;  // the file should hold something else than it does
  bool is_backed_up = true;    // false when it was read from the file itself, which the next write then keeps as backup
};

/// For a reader that will not write: may shorten each entry as it is read, or drop it by answering false. The file
/// lists are nearly all of a large registry, and keeping them costs more than parsing them.
using EntryFilter = std::function<bool(NativeRegistryEntry&)>;

NativeRegistry empty_native_registry();
Result<NativeRegistry> parse_native_registry(std::string_view bytes, const EntryFilter& keep = {});

/// Changes nothing on disk. The backup is read when the file is missing or damaged, never when it can't be opened.
Result<NativeRegistry> read_native_registry(const EntryFilter& keep = {});

/// Tells one state of the file from another without reading it.
struct RegistryRevision {
  std::uint64_t size = 0;
  Instant modified;
  bool operator==(const RegistryRevision&) const = default;
};
/// Nothing when the file is missing or cannot be inspected.
std::optional<RegistryRevision> native_registry_revision();

/// Fails as write_native_registry() would for a document beyond the size limit.
Result<void> check_native_registry_size(NativeRegistryDocument document);

/// Writes what was read and then changed: its entries in order, with the present schema and time.
Result<void> write_native_registry(NativeRegistry registry);

/// For the start: deletes the temporary files of writes that were killed, each as large as the registry.
Result<void> remove_abandoned_registry_updates();

}  // namespace hub
