#include "registry/registry_file.hpp"

#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>

#include "base/limits.hpp"
#include "base/uuid.hpp"
#include "platform/user_folders.hpp"

namespace hub {
namespace {

constexpr std::string_view schema = "talvena-native-install-registry-2";
constexpr std::string_view first_schema = "talvena-native-install-registry-1";
constexpr auto integrity_states =
    std::to_array<std::string_view>({"repair", "current", "unknown", "incomplete", "unavailable"});

/// Whether something had to change.
bool repair(NativeRegistryEntry& entry) {
  bool changed = false;
  if (!parse_uuid(trim_white_space(entry.installation_id))) {
    entry.installation_id = derive_installation_id(entry.addon_id, entry.target_path, entry.package_name);
    changed = true;
  }
  if (!entry.creator_addon_id && entry.creator_publication_id && parse_uuid(entry.addon_id)) {
    entry.creator_addon_id = entry.addon_id;
    changed = true;
  }
  if (std::ranges::find(integrity_states, entry.integrity_state) == integrity_states.end()) {
    entry.integrity_state = "unknown";
    changed = true;
  }
  return changed;
}

std::unexpected<Failure> too_large() { return fail("Native install registry exceeds the size limit."); }

/// A failure with an errno means that the file is unreadable, one without that its content is invalid.
Result<NativeRegistry> load(const fs::path& file, const EntryFilter& keep) {
  const auto bytes = read_file(file, limits::registry);
  if (!bytes && bytes.error().system_code == EFBIG) return too_large();
  if (!bytes) return std::unexpected(bytes.error());
  return parse_native_registry(*bytes, keep);
}

void sort_entries(std::vector<NativeRegistryEntry>& entries) {
  std::vector<std::pair<std::array<std::string, 2>, std::size_t>> order;
  for (const auto& entry : entries)
    order.push_back({{to_lower(entry.target_path), to_lower(entry.package_name)}, order.size()});
  std::ranges::sort(order);
  std::vector<NativeRegistryEntry> sorted;
  sorted.reserve(entries.size());
  for (const auto& [names, place] : order) sorted.push_back(std::move(entries[place]));
  entries = std::move(sorted);
}

/// Hands out the file's text in pieces, since the whole may take hundreds of megabytes. Refuses what the reader would.
Result<void> serialize(NativeRegistryDocument document, const std::function<Result<void>(std::string_view)>& take) {
  document.schema_version = schema;
  document.updated_at = now_rfc3339();
  auto entries = std::exchange(document.entries, {});
  sort_entries(entries);
  auto text = write_record(document, Layout::indented);
  text.resize(text.rfind(']'));  // of the entries, the last member
  std::size_t size = 0;
  const auto hand_out = [&]() -> Result<void> {
    size += text.size();
    if (size > limits::registry) return too_large();
    TRY(take(text));
    text.clear();
    return {};
  };
  for (const auto& entry : entries) {
    if (&entry != entries.data()) text += ',';
    new_json_line(text, 2);
    record::Type<NativeRegistryEntry>::write(text, entry, Layout::indented, 2);
    if (text.size() >= limits::mib) TRY(hand_out());
  }
  text += entries.empty() ? "]\n}" : "\n  ]\n}";
  return hand_out();
}

Result<void> write_update(const fs::path& file, NativeRegistryDocument document) {
  constexpr std::string_view unwritten = "Unable to write native install registry update: ";
  TRY(auto update,
      FileWriter::open(file, Opening::replace).or_say("Unable to create native install registry update: "));
  TRY(serialize(std::move(document), [&](std::string_view piece) { return update.write(piece).or_say(unwritten); }));
  TRY(update.flush().or_say("Unable to flush native install registry update: "));
  return update.close().or_say(unwritten);
}

/// A hard link saves the copy, since the file is about to be replaced. Either gets a temporary name first, so that the
/// backup is whole at every moment.
Result<void> back_up(const fs::path& file, const fs::path& backup) {
  const fs::path aside = backup.string() + ".tmp";
  TRY(remove_tree(aside));  // mostly there is none
  if (!link_file(file, aside)) TRY(copy_file_to_free_place(file, aside));
  TRY(replace_file_write_through(aside, backup));
  return remove_file_if_present(aside);  // rename() keeps both names of one file, which a failed write may have left
}

}  // namespace

NativeRegistry empty_native_registry() { return {{std::string(schema), now_rfc3339(), {}}, true}; }

Result<NativeRegistry> parse_native_registry(std::string_view bytes, const EntryFilter& keep) {
  constexpr std::string_view invalid = "Native install registry is invalid: ";
  NativeRegistry registry;
  std::vector<NativeRegistryEntry> entries;
  const auto take_entry = [&](Json object) -> Result<void> {
    TRY(auto entry, read_record<NativeRegistryEntry>(std::move(object)));
    registry.needs_rewrite |= repair(entry);
    if (!keep || keep(entry)) entries.push_back(std::move(entry));
    return {};
  };
  TRY(auto rest, parse_json_in_parts(bytes, "entries", take_entry).or_say(invalid));
  auto& document = registry.document;
  TRY(document, read_record<NativeRegistryDocument>(std::move(rest)).or_say(invalid));
  if (document.schema_version != schema && document.schema_version != first_schema)
    return fail("Unsupported native install registry schema: {}.", document.schema_version);
  registry.needs_rewrite |= document.schema_version == first_schema;
  document.schema_version = schema;
  document.entries = std::move(entries);
  return registry;
}

Result<NativeRegistry> read_native_registry(const EntryFilter& keep) {
  TRY(const auto folder, resolve_registry_folder());
  const auto file = folder / "installed.json";
  auto registry = load(file, keep);
  if (registry) {
    registry->is_backed_up = false;
    return registry;
  }
  const bool absent = is_not_found(registry.error());
  if (!absent && registry.error().system_code)
    return std::move(registry).or_say(fmt::format("Unable to read native install registry \"{}\": ", utf8_text(file)));

  auto backup = load(folder / "installed.json.bak", keep);
  if (backup) {
    backup->needs_rewrite = true;
    return backup;
  }
  const bool unreadable = backup.error().system_code != 0;
  if (!absent && unreadable) return registry;
  if (!absent)
    return fail("{} The backup registry is also unusable: {}", registry.error().message, backup.error().message);
  if (is_not_found(backup.error())) return empty_native_registry();
  if (!unreadable) return backup;
  return std::move(backup).or_say(fmt::format("Unable to read native install registry \"{}.bak\": ", utf8_text(file)));
}

std::optional<RegistryRevision> native_registry_revision() {
  const auto folder = resolve_registry_folder();
  if (!folder) return std::nullopt;
  const auto status = inspect(*folder / "installed.json");
  return status ? std::optional(RegistryRevision{status->size, status->modified}) : std::nullopt;
}

Result<void> check_native_registry_size(NativeRegistryDocument document) {
  return serialize(std::move(document), [](std::string_view) { return Result<void>(); });
}

Result<void> write_native_registry(NativeRegistry registry) {
  TRY(const auto folder, resolve_registry_folder());
  TRY(create_folders(folder).or_say("Unable to create native install registry folder: "));
  const auto file = folder / "installed.json";
  const auto update = folder / fmt::format("installed.{}.{}.tmp", getpid(), unix_milliseconds());
  const auto publish = [&]() -> Result<void> {
    TRY(write_update(update, std::move(registry.document)));
    if (!registry.is_backed_up)
      TRY(back_up(file, folder / "installed.json.bak").or_say("Unable to back up native install registry: "));
    return replace_file_write_through(update, file).or_say("Unable to publish native install registry: ");
  };
  auto published = publish();
  if (!published) ignore(remove_file(update), "nobody reads it");
  return published;
}

Result<void> remove_abandoned_registry_updates() {
  TRY(const auto folder, resolve_registry_folder());
  TRY(const auto entries, list_folder(folder));
  for (const auto& entry : entries)
    if (entry.name.starts_with("installed.") && entry.name.ends_with(".tmp")) TRY(remove_file(folder / entry.name));
  return {};
}

}  // namespace hub
