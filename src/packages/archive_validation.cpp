#include "packages/archive_validation.hpp"

#include <algorithm>
#include <unordered_set>

#include "base/path_rules.hpp"
#include "platform/jobs.hpp"

namespace hub {
namespace {

constexpr std::size_t signature_bytes = 8;

/// The first bytes of every entry, read in parallel. A read error is reported when its entry is validated.
std::vector<Result<std::string>> read_first_bytes(const ZipArchive& archive) {
  const auto& entries = archive.entries();
  std::vector<Result<std::string>> first_bytes(entries.size());
  const auto read_all = on_all_cores(entries.size(), [&] {
    return [&, reader = ZipReader(archive)](std::size_t i) mutable -> Result<void> {
      if (entries[i].unreadable_reason || entries[i].is_folder()) return {};
      if (auto found = reader.peek(entries[i], signature_bytes)) first_bytes[i] = std::string(*found);
      else first_bytes[i] = std::unexpected(std::move(found).error());
      return {};
    };
  });
  ignore(read_all, "each entry keeps its own failure");
  return first_bytes;
}

/// What one pass over the entries of an archive has seen.
class Scan {
 public:
  Scan(const ZipArchive& archive, const CanonicalManifestFiles& files)
      : archive_(archive), files_(files), first_bytes_(read_first_bytes(archive)) {
    taken_.reserve(archive.entries().size());
  }

  // Each validates one entry and records it when it is a payload file.

  Result<void> take_packed_file(std::size_t index, std::string_view package_name, ExtractionPlan& plan) {
    const auto& entry = archive_.entries()[index];
    TRY(auto path, open_entry(entry));
    if (path.empty() || path == canonical_manifest_name) return {};
    TRY(check_not_reserved(path));
    const auto root = fmt::format("{}/", package_name);
    if (!path.starts_with(root))
      return fail("Signed tvpkg-1 payload entry is outside its declared root folder: {}.", path);
    path.erase(0, root.size());
    TRY(check_entry_content_policy(path, entry.size, entry.packed_size, ContentPolicyMode::strict));
    TRY(check_first_bytes(index, path));
    TRY(check_collision(path));
    TRY(add_size(entry));
    const auto* listed = find_listed(path);
    if (!listed) return fail("Canonical manifest does not inventory package file: {}.", path);
    TRY(check_listed_size(*listed, entry, path));
    plan.push_back({std::move(path), listed->sha256, index, entry.size});
    return {};
  }

  Result<void> take_recipe_source(std::size_t index, SourceInventory& sources) {
    const auto& entry = archive_.entries()[index];
    TRY(const auto path, open_entry(entry));
    if (path.empty()) return {};
    if (path != entry.name) return fail("install-recipe-1 source path is not canonical NFC: {}.", entry.name);
    if (path == canonical_manifest_name) return {};
    TRY(check_not_reserved(path));
    TRY(check_entry_content_policy(path, entry.size, entry.packed_size, ContentPolicyMode::strict));
    TRY(check_first_bytes(index, path));
    TRY(check_collision(path));
    const auto* listed = find_listed(path);
    if (!listed) return fail("Canonical manifest does not inventory recipe source: {}.", path);
    TRY(check_listed_size(*listed, entry, path));
    TRY(add_size(entry));
    sources.push_back({entry.name, index, entry.size, entry.packed_size, listed});
    return {};
  }

  Result<void> take_mapped_source(std::size_t index, SourceInventory& sources) {
    const auto& entry = archive_.entries()[index];
    if (entry.unreadable_reason) return fail("Unable to read ZIP entry: {}", entry.unreadable_reason);
    if (entry.is_folder()) return {};
    if (entry.link) return fail("Encrypted entries and links are not allowed: {}.", entry.name);
    const auto path = normalize_managed_relative_path(entry.name);
    if (!path) return fail("Unsafe package path: {}.", entry.name);
    if (path != entry.name) return fail("Profile v2 source path is not canonical NFC: {}.", entry.name);
    const auto* listed = find_listed(*path);
    const auto mode = listed ? mode_for(listed->review_class) : ContentPolicyMode::simulator;
    TRY(check_entry_content_policy(*path, entry.size, entry.packed_size, mode));
    TRY(add_entry_sizes(totals_, entry.size, entry.packed_size));
    if (path == canonical_manifest_name) return {};
    TRY(check_not_reserved(*path));
    TRY(const auto first_bytes, first_bytes_of(index));
    TRY(check_collision(*path));
    if (!listed) return fail("Canonical manifest does not inventory profile v2 source: {}.", *path);
    TRY(check_entry_signature(*path, first_bytes, listed->review_class));
    TRY(check_listed_size(*listed, entry, *path));
    sources.push_back({entry.name, index, entry.size, entry.packed_size, listed});
    return {};
  }

  const PayloadTotals& totals() const { return totals_; }

 private:
  /// The normalised path; empty for a folder, which needs no check.
  static Result<std::string> open_entry(const ZipEntry& entry) {
    if (entry.unreadable_reason) return fail("Unable to read ZIP entry: {}", entry.unreadable_reason);
    if (entry.is_folder()) return "";
    if (entry.link) return fail("ZIP links are not allowed: {}.", entry.name);
    auto path = normalize_managed_relative_path(entry.name);
    if (!path) return fail("Unsafe package path: {}", entry.name);
    return *std::move(path);
  }

  static Result<void> check_not_reserved(std::string_view path) {
    if (path.starts_with(reserved_folder)) return fail("Unsupported reserved Talvena metadata entry: {}.", path);
    return {};
  }

  Result<std::string_view> first_bytes_of(std::size_t index) const {
    const auto& found = first_bytes_[index];
    if (!found) return fail("Unable to inspect ZIP entry content: {}", found.error().message);
    return *found;
  }

  Result<void> check_first_bytes(std::size_t index, std::string_view path) const {
    TRY(const auto first_bytes, first_bytes_of(index));
    return check_entry_signature(path, first_bytes, FileReviewClass::none);
  }

  Result<void> check_collision(std::string_view path) {
    if (!taken_.insert(collision_key(path)).second)
      return fail("ZIP contains duplicate or case/Unicode-colliding path: {}.", path);
    return {};
  }

  Result<void> add_size(const ZipEntry& entry) {
    if (__builtin_add_overflow(totals_.size, entry.size, &totals_.size))
      return fail("ZIP uncompressed size exceeds the supported integer range.");
    if (totals_.size > max_package_bytes)
      return fail("ZIP exceeds the {} byte uncompressed size limit.", max_package_bytes);
    return {};
  }

  const CanonicalManifestFile* find_listed(std::string_view path) const {
    const auto found = files_.find(path);
    return found == files_.end() ? nullptr : &found->second;
  }

  static Result<void> check_listed_size(const CanonicalManifestFile& listed, const ZipEntry& entry,
                                        std::string_view path) {
    if (listed.byte_size != entry.size) return fail("Canonical manifest size mismatch: {}.", path);
    return {};
  }

  const ZipArchive& archive_;
  const CanonicalManifestFiles& files_;
  const std::vector<Result<std::string>> first_bytes_;
  std::unordered_set<std::string> taken_;
  PayloadTotals totals_;
};

/// A file that the manifest lists and the archive lacks. `taken` holds listed files only, each once.
template <class Taken, class Path>
const std::string* find_absent(const CanonicalManifestFiles& files, const Taken& taken, Path path) {
  if (taken.size() == files.size()) return nullptr;
  std::unordered_set<std::string_view> present;
  for (const auto& file : taken) present.insert(file.*path);
  const auto absent = std::ranges::find_if(files, [&](const auto& file) { return !present.contains(file.first); });
  return &absent->first;
}

Result<ExtractionPlan> plan_packed_folder(const OpenedPackage& package, std::string_view package_name) {
  const auto& files = package.manifest.files;
  Scan scan(package.archive, files);
  ExtractionPlan plan;
  plan.reserve(package.archive.entries().size());
  for (std::size_t i = 0; i < package.archive.entries().size(); ++i) TRY(scan.take_packed_file(i, package_name, plan));
  if (const auto* absent = find_absent(files, plan, &ValidatedArchiveEntry::path))
    return fail("Canonical manifest inventories a file absent from the package: {}.", *absent);
  return plan;
}

/// The payload files of a recipe archive, validated when its first package is planned.
Result<const SourceInventory*> scan_sources(OpenedPackage& package, bool mapped) {
  if (package.sources) return &*package.sources;
  const auto& files = package.manifest.files;
  Scan scan(package.archive, files);
  SourceInventory sources;
  for (std::size_t i = 0; i < package.archive.entries().size(); ++i)
    TRY(mapped ? scan.take_mapped_source(i, sources) : scan.take_recipe_source(i, sources));
  if (mapped) TRY(check_total_payload_limits(scan.totals()));
  if (const auto* absent = find_absent(files, sources, &ArchiveSource::path))
    return fail("Canonical manifest inventories a {} source absent from the package: {}.",
                mapped ? "profile v2" : "recipe", *absent);
  std::ranges::sort(sources, {}, &ArchiveSource::path);
  return &package.sources.emplace(std::move(sources));
}

Result<ExtractionPlan> plan_recipe1(OpenedPackage& package, const InstallationContract& contract,
                                    std::string_view target) {
  TRY(const auto* const sources, scan_sources(package, false));
  TRY(check_recipe1_required_sources(contract, target, *sources));
  return expand_recipe1(contract, target, *sources);
}

Result<ExtractionPlan> plan_mapped_package(OpenedPackage& package, std::string_view package_name,
                                           const InstallationContract& contract, std::string_view target) {
  const auto mapping = std::ranges::find_if(contract.mappings, [&](const PackageMapping& mapped) {
    return mapped.target == target && mapped.destination == package_name;
  });
  if (mapping == contract.mappings.end())
    return fail("Requested package destination does not bind to exactly one signed v2 mapping.");
  TRY(const auto* const sources, scan_sources(package, true));
  return expand_mapping(contract, *mapping, *sources);
}

Result<ExtractionPlan> plan_package(OpenedPackage& package, std::string_view package_name,
                                    const InstallationContract& contract, std::string_view target) {
  if (is_bundle_profile(contract.profile)) return plan_mapped_package(package, package_name, contract, target);
  if (contract.profile == "install-recipe-1") return plan_recipe1(package, contract, target);
  return plan_packed_folder(package, package_name);
}

/// A file `A` and a folder `a` are one name to the simulator.
Result<void> check_no_file_is_a_folder(const ExtractionPlan& plan) {
  std::unordered_set<std::string> folders;
  for (const auto& file : plan) {
    auto path = collision_key(file.path);
    for (auto slash = path.rfind('/'); slash != path.npos; slash = path.rfind('/')) {
      path.resize(slash);
      if (!folders.insert(path).second) break;
    }
  }
  for (const auto& file : plan)
    if (folders.contains(collision_key(file.path)))
      return fail("ZIP contains duplicate or case/Unicode-colliding path: {}.", file.path);
  return {};
}

}  // namespace

Result<ExtractionPlan> validate_signed_package_archive(OpenedPackage& package, std::string_view package_name,
                                                       const SignedInstallAuthorization& authorization,
                                                       std::string_view logical_target) {
  TRY(auto plan, plan_package(package, package_name, authorization.contract, logical_target));
  TRY(check_no_file_is_a_folder(plan));
  return plan;
}

}  // namespace hub
