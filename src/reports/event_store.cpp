#include "reports/event_store.hpp"

#include <algorithm>

#include <fmt/format.h>

#include "base/uuid.hpp"
#include "platform/state_file.hpp"
#include "platform/user_folders.hpp"

namespace hub {
namespace {

constexpr std::size_t max_event_size = 4096, max_folder_entries = 10'000, max_batch = 100, kept_filed_events = 5000;
constexpr std::string_view pending = ".pending.json", acknowledged = ".ack.json", rejected = ".rejected.json";

constinit std::mutex history_lock;

Result<fs::path> scope_folder(const HubAccountMetadata& account, EventKind kind) {
  TRY(const auto folder, resolve_hub_account_folder());
  return folder / (kind == EventKind::start ? "DownloadStarts" : "DownloadReceipts") /
         derive_download_history_scope(account);
}

std::string file_name(const DownloadEvent& event, std::string_view state) {
  return event.event_id + std::string(state);
}

bool is_same_event(DownloadEvent a, const DownloadEvent& b) {
  a.started_at = b.started_at;
  a.completed_at = b.completed_at;
  return a == b;
}

Result<DownloadEvent> read_download_event(const fs::path& path, EventKind kind) {
  constexpr std::string_view invalid = "Download history file is invalid.";
  TRY(auto event, read_record_file<DownloadEvent>(path, max_event_size,
                                                  {.too_large = "Download history file exceeds the size limit.",
                                                   .read = "Download history file is unreadable: ",
                                                   .invalid = invalid}));
  if (!event) return fail("Download history file is unavailable.");
  const bool receipt = kind == EventKind::receipt;
  if (event->started_at.has_value() == receipt || event->cache_hit.has_value() != receipt ||
      event->completed_at.has_value() != receipt)
    return fail("{}", invalid);
  return *std::move(event);
}

/// Sorted by name; empty when there is no such folder.
Result<std::vector<FolderEntry>> list_scope_folder(const fs::path& folder) {
  auto entries = list_folder(folder);
  if (entries) return entries;
  if (is_not_found(entries.error())) return {};
  return std::move(entries).or_say("Download history folder is unreadable: ");
}

/// Makes room for new events. The newest filed ones stay: they keep a repeated operation from being reported twice.
void delete_oldest_filed_events(const fs::path& folder, const std::vector<FolderEntry>& entries) {
  std::vector<std::pair<Instant, fs::path>> filed;
  for (const auto& entry : entries) {
    const auto file = folder / entry.name;
    if (entry.name.ends_with(".tmp")) ignore(remove_file(file), "the next time tries again");
    if (!entry.name.ends_with(acknowledged) && !entry.name.ends_with(rejected)) continue;
    if (const auto status = inspect(file)) filed.emplace_back(status->modified, file);
  }
  std::ranges::sort(filed);
  for (std::size_t i = 0; i + kept_filed_events < filed.size(); ++i)
    ignore(remove_file(filed[i].second), "the next time tries again");
}

Result<void> file_event(const fs::path& folder, EventKind kind, const DownloadEvent& event, std::string_view state) {
  const auto source = folder / file_name(event, pending), target = folder / file_name(event, state);
  const bool filed_before = is_present(target);
  if (filed_before) {
    TRY(const auto filed, read_download_event(target, kind));
    if (!is_same_event(filed, event)) return fail("Download history acknowledgement conflicts.");
    if (!is_present(source)) return {};
  }
  // Not flushed: an event that is pending again after a power cut is sent again, which the service accepts.
  return (filed_before ? remove_file(source) : move_no_replace_unflushed(source, target))
      .or_say("Download history acknowledgement cannot be saved: ");
}

}  // namespace

std::string hash_download_identity_text(std::initializer_list<std::string_view> texts) {
  return sha256_lower_hex(fmt::format("{}", fmt::join(texts, std::string_view("\0", 1))));
}

std::string derive_download_history_scope(const HubAccountMetadata& account) {
  return hash_download_identity_text({"talvena-download-scope-1", account.base_url, account.device_id,
                                      std::to_string(account.user ? account.user->id : 0)});
}

Result<void> store_download_event(const HubAccountMetadata& account, EventKind kind, const DownloadEvent& event) {
  const std::lock_guard lock(history_lock);
  TRY(ensure_account_unchanged(account));
  TRY(const auto folder, scope_folder(account, kind));
  TRY(create_folders(folder).or_say("Download history folder is unavailable: "));
  for (const auto state : {pending, acknowledged, rejected}) {
    const auto path = folder / file_name(event, state);
    if (!is_present(path)) continue;
    TRY(const auto stored, read_download_event(path, kind));
    if (is_same_event(stored, event)) return {};
    return fail("Download history event identity conflicts with retained evidence.");
  }
  TRY(auto entries, list_scope_folder(folder));
  if (entries.size() >= max_folder_entries) {
    delete_oldest_filed_events(folder, entries);
    TRY(entries, list_scope_folder(folder));
  }
  if (entries.size() >= max_folder_entries)
    return fail("Download history storage limit reached. Contact Talvena support.");

  constexpr std::string_view write_failed = "Download history write failed: ";
  return publish_file(folder / file_name(event, pending), {write_record(event)},
                      {.create = "Download history cannot be saved: ",
                       .write = write_failed,
                       .flush = write_failed,
                       .publish = "Download history cannot be finalized: "},
                      fmt::format("{}.{}.tmp", event.event_id, format_uuid(random_uuid())));
}

Result<std::vector<DownloadEvent>> list_pending_download_events(const HubAccountMetadata& account, EventKind kind) {
  TRY(const auto folder, scope_folder(account, kind));
  const std::lock_guard lock(history_lock);
  TRY(const auto entries, list_scope_folder(folder));
  if (entries.size() > max_folder_entries) return fail("Download history storage exceeds the size limit.");
  std::vector<DownloadEvent> events;
  for (const auto& entry : entries) {
    if (!entry.name.ends_with(pending)) continue;
    TRY(auto event, read_download_event(folder / entry.name, kind));
    if (entry.name != file_name(event, pending)) return fail("Download history filename is invalid.");
    events.push_back(std::move(event));
    if (events.size() == max_batch) break;
  }
  return events;
}

Result<void> file_download_events(const HubAccountMetadata& account, EventKind kind,
                                  const std::vector<DownloadEvent>& sent, const std::vector<std::string>& accepted) {
  TRY(const auto folder, scope_folder(account, kind));
  const std::lock_guard lock(history_lock);
  for (const auto& event : sent) {
    const bool taken = std::ranges::find(accepted, event.event_id) != accepted.end();
    TRY(file_event(folder, kind, event, taken ? acknowledged : rejected));
  }
  return {};
}

}  // namespace hub
