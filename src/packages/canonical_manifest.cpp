#include "packages/canonical_manifest.hpp"

#include <algorithm>
#include <set>
#include <unordered_set>

#include "base/digest.hpp"
#include "base/path_rules.hpp"
#include "catalog/signed_members.hpp"
#include "packages/documentation_binding.hpp"

namespace hub {
namespace {

constexpr std::size_t max_bytes = 16777216;

// ---- reading the entry ---------------------------------------------------------------------------------------------

Result<const ZipEntry*> find_manifest_entry(const ZipArchive& archive) {
  const ZipEntry* found = nullptr;
  for (const auto& entry : archive.entries()) {
    if (entry.unreadable_reason) return fail("Unable to inspect package metadata entry: {}", entry.unreadable_reason);
    if (entry.is_folder()) continue;
    const auto path = normalize_managed_relative_path(entry.name);
    if (!path) return fail("Unsafe package metadata path: {}.", entry.name);
    if (path != canonical_manifest_name) continue;
    if (found) return fail("Package contains more than one canonical manifest metadata entry.");
    if (entry.link) return fail("Canonical manifest metadata must be an unencrypted regular file.");
    if (entry.size > max_bytes) return fail("Canonical manifest exceeds the native size limit.");
    found = &entry;
  }
  if (!found) return fail("Signed package is missing its canonical manifest at {}.", canonical_manifest_name);
  return found;
}

Result<std::string> read_manifest_text(const ZipArchive& archive, const ZipEntry& entry) {
  constexpr auto unreadable = "Unable to read canonical manifest metadata: ";
  ZipReader reader(archive);
  TRY(reader.open(entry).or_say(unreadable));
  std::string text;
  text.reserve(entry.size);
  for (;;) {
    TRY(const auto piece, reader.next().or_say(unreadable));
    if (piece.empty()) return text;
    if (text.size() + piece.size() > max_bytes) return fail("Canonical manifest exceeds the native size limit.");
    text += piece;
  }
}

// ---- its installation against the signed one -----------------------------------------------------------------------

using Names = std::initializer_list<std::string_view>;

Result<void> require_arrays(const Json& installation, Names names) {
  for (const auto name : names)
    if (!installation.find<Json::Array>(name))
      return fail("Canonical manifest installation.{} must be an array.", name);
  return {};
}

Result<void> require_signed_members(const Json& installation, const Json& signed_installation, Names names) {
  for (const auto name : names) {
    const auto* expected = signed_installation.find(name);
    if (!expected) return fail("Signed publication installation.{} binding is missing.", name);
    if (*installation.find(name) != *expected)
      return fail("Canonical manifest installation.{} does not exactly match the signed publication.", name);
  }
  return {};
}

Result<void> check_required_files(const Json& installation, const std::vector<std::string>& signed_files) {
  std::set<std::string> listed;
  for (const auto& file : *installation.find<Json::Array>("requiredFiles")) {
    auto path = file.if_text() ? normalize_managed_relative_path(*file.if_text()) : std::nullopt;
    if (!path) return fail("Canonical manifest contains an unsafe required file path.");
    listed.insert(*std::move(path));
  }
  TRY(const auto expected, check_required_file_paths(signed_files));
  if (listed != std::set(expected.begin(), expected.end()))
    return fail("Canonical manifest required files do not match the signed publication.");
  return {};
}

Result<void> check_recipe_reference(const Json& installation, const Json& signed_installation) {
  const Names members = {"profile", "recipeId", "recipeRevision", "recipeSha256"};
  const bool closed = std::ranges::all_of(*installation.if_object(), [&](const Json::Member& member) {
    return std::ranges::find(members, member.key) != members.end();
  });
  if (!closed || installation.if_object()->size() != members.size())
    return fail("Canonical install-recipe-1 installation reference contains unsupported fields.");

  struct Reference {
    std::string id, sha256;
    std::optional<std::uint64_t> revision;
    bool operator==(const Reference&) const = default;
  };
  const auto read = [](const Json& from, std::string_view label) -> Result<Reference> {
    Reference reference;
    TRY(reference.id, require_manifest_string(from, "recipeId", label));
    TRY(const auto digest, require_manifest_string(from, "recipeSha256", label));
    TRY(reference.sha256, normalize_sha256_value(digest));
    if (const auto* revision = from.find<std::uint64_t>("recipeRevision")) reference.revision = *revision;
    return reference;
  };
  TRY(const auto listed, read(installation, "Canonical manifest installation"));
  TRY(const auto expected, read(signed_installation, "Signed publication installation"));
  if (listed != expected)
    return fail("Canonical manifest recipe identity or SHA-256 does not match the signed publication.");
  return {};
}

Result<void> check_installation(const Json& installation, std::string_view package_name,
                                const InstallationContract& contract) {
  const auto& expected = contract.as_signed;
  if (contract.profile == "tvpkg-1") {
    TRY(const auto root, require_manifest_string(installation, "rootFolder", "Canonical manifest installation"));
    if (root != package_name) return fail("Canonical manifest root folder does not match the signed package name.");
    TRY(require_arrays(installation, {"requiredFiles", "dependencies", "conflicts", "targets"}));
    TRY(require_signed_members(installation, expected, {"targets", "requiredFiles", "dependencies", "conflicts"}));
    return check_required_files(installation, contract.required_files);
  }
  if (contract.profile == "tvpkg-2") {
    const Names members = {"packageMappings", "targets", "requiredFiles", "dependencies", "conflicts"};
    TRY(require_arrays(installation, members));
    return require_signed_members(installation, expected, members);
  }
  if (contract.profile == "install-recipe-1" && contract.root_folder != package_name)
    return fail("Canonical install-recipe-1 package root does not match the signed recipe.");
  return check_recipe_reference(installation, expected);
}

// ---- its files -----------------------------------------------------------------------------------------------------

Result<FileReviewClass> check_content(const Json& file, std::string_view path, std::uint64_t size, bool is_v2) {
  const auto packed_size = std::max<std::uint64_t>(size, 1);
  if (!is_v2) {
    TRY(check_entry_content_policy(path, size, packed_size, ContentPolicyMode::strict));
    return FileReviewClass::none;
  }
  TRY(const auto review_class, read_file_content_class(file));
  TRY(check_entry_content_policy(path, size, packed_size, mode_for(review_class)));
  if (review_class == FileReviewClass::none) {
    TRY(check_html_ui_script_declaration(path, file));
    TRY(check_simulator_wasm_declaration(path, file));
  }
  return review_class;
}

/// `root_folder`: the package folder in which all files of a tvpkg-1 archive lie, else empty.
Result<CanonicalManifestFiles> read_files(const Json& root, std::string_view root_folder, bool is_v2) {
  const auto* list = root.find<Json::Array>("files");
  if (!list) return fail("Canonical manifest files must be an array.");
  if (list->empty() || list->size() > max_package_entries)
    return fail("Canonical manifest file inventory has an invalid size.");

  CanonicalManifestFiles files;
  files.reserve(list->size());
  std::unordered_set<std::string> taken;
  taken.reserve(list->size());
  for (const auto& file : *list) {
    if (!file.if_object()) return fail("Canonical manifest file entry must be an object.");
    TRY(const auto written, require_manifest_string(file, "path", "Canonical manifest file"));
    auto path = normalize_managed_relative_path(written);
    if (!path) return fail("Canonical manifest contains unsafe path: {}.", written);
    if (!root_folder.empty()) {
      if (!path->starts_with(root_folder) || path->find('/') != root_folder.size())
        return fail("Canonical manifest file is outside the declared root folder: {}.", *path);
      path->erase(0, root_folder.size() + 1);
    }
    if (path->starts_with(reserved_folder))
      return fail("Canonical manifest must inventory payload files only, not reserved metadata.");
    if (!taken.insert(collision_key(*path)).second)
      return fail("Canonical manifest contains a duplicate or case/Unicode-colliding path: {}.", *path);
    const auto* execution = file.find<bool>("executionAllowed");
    if (!execution || *execution)
      return fail("Canonical manifest permits active content, which tvpkg-1 refuses: {}.", *path);
    TRY(const auto digest, require_manifest_string(file, "sha256", "Canonical manifest file"));
    TRY(const auto sha256, normalize_sha256_value(digest));
    const auto* size = file.find<std::uint64_t>("byteSize");
    if (!size) return fail("Canonical manifest file byteSize must be a non-negative integer: {}.", *path);
    TRY(const auto review_class, check_content(file, *path, *size, is_v2));
    files.emplace(*std::move(path), CanonicalManifestFile{digest_of_hex(sha256), *size, review_class});
  }
  return files;
}

Result<const Json*> require_manifest_object(const Json& root, std::string_view key) {
  const auto* member = root.find(key);
  if (!member || !member->if_object()) return fail("Canonical manifest.{} must be an object.", key);
  return member;
}

/// Whether it is a version 2 manifest.
Result<bool> read_schema(const Json& root) {
  TRY(const auto schema, require_manifest_string(root, "schemaVersion", "Canonical manifest"));
  if (schema == "canonical-package-manifest-1" || schema == "release-candidate-manifest-1") return false;
  if (schema == "canonical-package-manifest-2" || schema == "release-candidate-manifest-2") return true;
  return fail("Unsupported canonical manifest schema: {}.", schema);
}

Result<void> check_identity(const Json& root, const PackageIdentity& identity) {
  constexpr auto label = "Canonical manifest package identity";
  TRY(const auto* const written, require_manifest_object(root, "packageIdentity"));
  TRY(const auto addon_id, require_manifest_string(*written, "addonId", label));
  if (addon_id != identity.addon_id) return fail("Canonical manifest add-on identity does not match publication.");
  TRY(const auto version, require_manifest_string(*written, "version", label));
  if (version != identity.version) return fail("Canonical manifest version does not match publication.");
  return {};
}

}  // namespace

Result<CanonicalPackageManifest> read_canonical_package_manifest(const ZipArchive& archive,
                                                                 const PackageIdentity& identity,
                                                                 const SignedInstallAuthorization& authorization) {
  TRY(const auto expected, normalize_sha256_value(authorization.canonical_manifest_sha256));
  TRY(const auto* const entry, find_manifest_entry(archive));
  TRY(const auto text, read_manifest_text(archive, *entry));
  if (const auto found = sha256_lower_hex(text); found != expected)
    return fail("Canonical manifest SHA-256 mismatch. Expected {}, got {}.", expected, found);
  return parse_canonical_manifest(text, identity, authorization);
}

Result<CanonicalPackageManifest> parse_canonical_manifest(std::string_view text, const PackageIdentity& identity,
                                                          const SignedInstallAuthorization& authorization) {
  if (!is_valid_utf8(text)) return fail("Canonical manifest must be UTF-8 JSON.");
  TRY(const auto root, parse_bounded_json(text, max_bytes, "Canonical manifest"));
  if (!root.if_object()) return fail("Canonical manifest root must be an object.");
  TRY(const bool is_v2, read_schema(root));
  TRY(check_identity(root, identity));

  CanonicalPackageManifest manifest;
  TRY(const auto* const installation, require_manifest_object(root, "installation"));
  TRY(const auto profile, require_manifest_string(*installation, "profile", "Canonical manifest installation"));
  if (is_v2 != is_bundle_profile(profile))
    return fail("Canonical manifest schema does not match its installation profile.");
  const auto& contract = authorization.contract;
  if (profile != contract.profile)
    return fail("Canonical manifest installation profile does not match the signed publication.");
  TRY(check_installation(*installation, identity.package_name, contract));

  TRY(manifest.files, read_files(root, profile == "tvpkg-1" ? identity.package_name : "", is_v2));
  TRY(manifest.documentation,
      read_canonical_documentation_binding(root.find("documentation"), manifest.files, contract));
  return manifest;
}

}  // namespace hub
