#include "operations/operation_lock.hpp"

#include <unistd.h>

#include <algorithm>

#include "base/path_rules.hpp"
#include "base/record.hpp"
#include "base/uuid.hpp"
#include "operations/managed_folder.hpp"
#include "platform/user_folders.hpp"

namespace hub {
namespace {

/// Who took the lock last, for people who look at the file. Nothing reads it.
struct OperationLockRecord {
  std::string created_at = now_rfc3339();
  std::string operation_id;
  std::uint64_t process_id = static_cast<std::uint64_t>(getpid());
  std::string schema_version = "talvena-operation-lock-1";
};
BOOST_DESCRIBE_STRUCT(OperationLockRecord, (), (created_at, operation_id, process_id, schema_version))

}  // namespace

Result<fs::path> target_operation_folder(const fs::path& community_folder) {
  TRY(const auto root, resolve_operation_state_root());
  return root / sha256_lower_hex(utf8_text(community_folder));
}

Result<fs::path> package_operation_folder(const fs::path& community_folder, std::string_view package_name) {
  TRY(const auto name, validate_package_name(package_name));
  // That folder holds the states of the bundles.
  if (ascii_case_insensitive_equals(name, bundle_states_folder)) return fail("Invalid package name.");
  TRY(const auto target, target_operation_folder(community_folder));
  return target / name;
}

Result<fs::path> bundle_operation_folder(const fs::path& community_folder, std::string_view addon_id) {
  const auto id = parse_uuid(addon_id);
  if (!id) return fail("Bundle operation requires a valid add-on identity.");
  TRY(const auto target, target_operation_folder(community_folder));
  return target / bundle_states_folder / format_uuid(*id);
}

Result<OperationLock> acquire_operation_lock(const fs::path& state_folder, std::string_view operation_id) {
  TRY(create_folders(state_folder).or_say("Unable to create operation state folder: "));
  TRY(require_real_directory(state_folder, "operation state folder"));
  const auto file = state_folder / "operation.lock";
  TRY(const auto status, inspect_if_present(file).or_say("Unable to inspect package operation lock: "));
  if (status && status->kind != EntryKind::file) return fail("Package operation lock must be a regular file.");

  auto lock = FileLock::try_now(file, LockMode::exclusive);
  if (!lock && is_locked_elsewhere(lock.error()))
    return fail("Another operation is already running for this package and target.");
  TRY(auto held, std::move(lock).or_say("Unable to open package operation lock: "));

  // Emptied only now: a refused attempt leaves the record of the one who holds the lock.
  const OperationLockRecord record{.operation_id = std::string(operation_id)};
  if (held.file().truncate(0)) ignore(held.file().write(write_record(record)), "a full disk must not stop a recovery");
  return held;
}

Result<std::vector<LockedPackage>> lock_packages_in_order(const fs::path& community_folder,
                                                          std::vector<std::string> names,
                                                          std::string_view operation_id) {
  std::ranges::stable_sort(names, {}, to_lower);
  std::vector<LockedPackage> locked;
  for (auto& name : names) {
    TRY(auto folder, package_operation_folder(community_folder, name));
    TRY(auto lock, acquire_operation_lock(folder, operation_id));
    locked.push_back({std::move(name), std::move(folder), std::move(lock)});
  }
  return locked;
}

}  // namespace hub
