#include "packages/extraction.hpp"

#include <algorithm>
#include <numeric>
#include <set>
#include <unordered_map>

#include "base/limits.hpp"
#include "platform/jobs.hpp"

namespace hub {
namespace {

Result<FileReader> open_package_archive(const fs::path& archive) {
  TRY(auto file, FileReader::open(archive).or_say("Unable to open package ZIP: "));
  TRY(const auto status, file.status().or_say("Unable to inspect package ZIP: "));
  if (status.size > limits::package_archive)
    return fail("Transfer exceeds the {} byte limit.", limits::package_archive);
  return file;
}

/// The total declared size, after checking that the disk has space for it.
Result<std::uint64_t> require_space_for(const ExtractionPlan& plan, const fs::path& folder, MakeRoom* make_room) {
  std::uint64_t total = 0, required = 0;
  for (const auto& file : plan)
    if (__builtin_add_overflow(total, file.size_bytes, &total)) return fail("Install disk space requirement overflow.");
  if (__builtin_add_overflow(total, disk_space_margin, &required))
    return fail("Install disk space requirement overflow.");
  if (make_room) make_room(required, folder);
  TRY(require_disk_space(required, folder));
  return total;
}

/// Wine enters only one of two folders that differ in letter case alone, so each folder gets its first spelling.
/// Returns the plan as it was, if it changes.
std::optional<ExtractionPlan> unify_folder_spellings(ExtractionPlan& plan) {
  std::optional<ExtractionPlan> original;
  std::unordered_map<std::string, std::string> spellings;  // of a folder's last name, by parent and key
  for (auto& file : plan) {
    std::string path;
    std::size_t start = 0;
    for (std::size_t slash; (slash = file.path.find('/', start)) != file.path.npos; start = slash + 1) {
      const auto name = std::string_view(file.path).substr(start, slash + 1 - start);
      path += spellings.try_emplace(path + collision_key(name), name).first->second;
    }
    if (file.path.compare(0, start, path) == 0) continue;
    if (!original) original = plan;
    file.path.replace(0, start, path);
  }
  return original;
}

/// Every folder once, the outer before the inner.
Result<void> create_folders_for(const ExtractionPlan& plan, const OpenFolder& staging) {
  std::set<std::string_view> folders;
  for (const auto& file : plan) {
    std::string_view path = file.path;
    for (auto slash = path.rfind('/'); slash != path.npos; slash = path.rfind('/')) {
      path = path.substr(0, slash);
      if (!folders.insert(path).second) break;
    }
  }
  for (const auto folder : folders)
    TRY(staging.create_folder(std::string(folder)).or_say("Unable to create managed directory: "));
  return {};
}

/// The combined progress of all threads.
class Progress {
 public:
  Progress(InstallProgressReporter& reporter, std::uint64_t bytes, std::size_t files)
      : reporter_(reporter), total_bytes_(bytes), total_files_(files) {
    report();
  }

  Result<void> add_bytes(std::size_t count) {
    const std::lock_guard hold(guard_);
    bytes_ += count;
    if (bytes_ > max_package_bytes) return fail("ZIP exceeds the total uncompressed size limit.");
    report();
    return {};
  }

  void add_file() {
    const std::lock_guard hold(guard_);
    ++files_;
    report();
  }

 private:
  void report() const {
    const auto part = total_bytes_ ? 22 * std::min(bytes_, total_bytes_) / total_bytes_ : 0;
    emit_install_progress(reporter_, {.stage = "extract",
                                      .progress = 66 + part,
                                      .message = "Extraction",
                                      .bytes_processed = bytes_,
                                      .total_bytes = total_bytes_,
                                      .files_processed = files_,
                                      .total_files = total_files_});
  }

  InstallProgressReporter& reporter_;
  const std::uint64_t total_bytes_, total_files_;
  std::mutex guard_;
  std::uint64_t bytes_ = 0, files_ = 0;
};

/// One thread's reader and buffers.
struct Unpacker {
  const ZipArchive& archive;
  const OpenFolder& staging;
  std::stop_token cancelled;
  Progress& progress;
  ZipReader reader{archive};
  Sha256 sum{};

  Result<void> unpack(const ValidatedArchiveEntry& file) {
    TRY(reader.open(archive.entries()[file.entry_index]).or_say("Unable to read ZIP entry: "));
    TRY(auto target, staging.create_file(file.path).or_say("Unable to create package file: "));
    std::uint64_t size = 0;
    for (;;) {
      if (cancelled.stop_requested()) return fail("Operation cancelled by user.");
      TRY(const auto piece, reader.next().or_say("Unable to extract package file: "));
      if (piece.empty()) break;
      size += piece.size();
      if (size > file.size_bytes || size > max_entry_bytes)
        return fail("ZIP entry exceeds its declared or allowed size: {}.", file.path);
      TRY(target.write(piece).or_say("Unable to write package file: "));
      sum.add(piece);
      TRY(progress.add_bytes(piece.size()));
    }
    target.begin_flush();  // starts writeback now, so that the flush before the swap has little to do
    TRY(target.close().or_say("Unable to write package file: "));
    if (size != file.size_bytes) return fail("ZIP entry size does not match its declaration: {}.", file.path);
    if (sum.finish() != file.sha256) return fail("Canonical manifest file SHA-256 mismatch: {}.", file.path);
    progress.add_file();
    return {};
  }
};

/// The largest first, so that no large file runs alone at the end.
std::vector<std::size_t> by_size(const ExtractionPlan& plan) {
  std::vector<std::size_t> order(plan.size());
  std::iota(order.begin(), order.end(), std::size_t{0});
  std::ranges::stable_sort(order, std::greater(), [&](std::size_t i) { return plan[i].size_bytes; });
  return order;
}

Result<void> unpack_files(const ZipArchive& archive, const ExtractionPlan& plan, const OpenFolder& staging,
                          std::uint64_t bytes, InstallProgressReporter& reporter) {
  Progress progress(reporter, bytes, plan.size());
  const auto order = by_size(plan);
  const auto unpacked = on_all_cores(plan.size(), [&] {
    return [&, unpacker = Unpacker{archive, staging, reporter.stop_token(), progress}](std::size_t i) mutable {
      return unpacker.unpack(plan[order[i]]);
    };
  });
  TRY(stop_if_operation_cancelled(reporter));
  return unpacked;
}

/// Consumes the plan, so that the paths of 200,000 files are not held twice.
ManagedFileInventory to_inventory(ExtractionPlan plan, std::string_view package_name) {
  ManagedFileInventory inventory;
  inventory.reserve(plan.size());
  for (auto& file : plan) {
    const auto path = std::exchange(file.path, {});
    inventory.push_back({fmt::format("{}/{}", package_name, path), lower_hex(file.sha256), file.size_bytes});
  }
  std::ranges::sort(inventory, {}, &ManagedFileInventoryEntry::path);
  return inventory;
}

}  // namespace

Result<void> require_disk_space(std::uint64_t required, const fs::path& folder) {
  TRY(const auto available, free_space(folder).or_say("Unable to inspect available install disk space: "));
  if (available >= required) return {};
  return fail("Insufficient disk space for safe staging and rollback. Required at least {} bytes, available {} bytes.",
              required, available);
}

Result<OpenedPackage> open_package(const fs::path& archive, const PackageIdentity& identity,
                                   const SignedInstallAuthorization& authorization) {
  TRY(auto file, open_package_archive(archive));
  auto opened = ZipArchive::open(std::move(file), max_package_entries);
  if (!opened && opened.error().system_code == E2BIG)
    return fail("ZIP contains too many entries (maximum {}).", max_package_entries);
  TRY(auto zip, std::move(opened).or_say("Unable to read package ZIP: "));
  TRY(auto manifest, read_canonical_package_manifest(zip, identity, authorization));
  return OpenedPackage{std::move(zip), std::move(manifest), {}};
}

Result<ExtractedPackage> extract_validated_package(OpenedPackage& package, const fs::path& staging_folder,
                                                   std::string_view package_name,
                                                   const SignedInstallAuthorization& authorization,
                                                   std::string_view logical_target, InstallProgressReporter& reporter,
                                                   MakeRoom* make_room) {
  TRY(auto plan, validate_signed_package_archive(package, package_name, authorization, logical_target));
  TRY(const auto bytes, require_space_for(plan, staging_folder, make_room));
  if (plan.empty()) return fail("Archive does not contain installable files.");
  TRY(const auto staging, OpenFolder::open(staging_folder).or_say("Unable to create managed directory: "));
  auto signed_plan = unify_folder_spellings(plan);
  TRY(create_folders_for(plan, staging));
  TRY(unpack_files(package.archive, plan, staging, bytes, reporter));

  ExtractedPackage extracted{.inventory = to_inventory(std::move(plan), package_name)};
  if (signed_plan) extracted.as_signed = to_inventory(*std::move(signed_plan), package_name);
  const auto check_requirements = is_bundle_profile(authorization.contract.profile)
                                      ? check_profile_v2_installed_requirements
                                      : check_recipe1_installed_requirements;
  TRY(check_requirements(package_name, authorization.contract, logical_target, extracted.signed_inventory()));
  return extracted;
}

}  // namespace hub
