#include "packages/documentation_binding.hpp"

#include <algorithm>
#include <unordered_set>

#include "base/path_rules.hpp"
#include "base/uuid.hpp"
#include "packages/documentation_rules.hpp"

namespace hub {
namespace {

constexpr std::string_view label = "Canonical documentation file";

bool has_exactly(const Json& object, std::initializer_list<std::string_view> keys) {
  return object.if_object()->size() == keys.size() &&
         std::ranges::all_of(keys, [&](std::string_view key) { return object.find(key) != nullptr; });
}

/// What must not occur twice among the documents of one package.
struct Taken {
  std::unordered_set<std::string> ids, sources, paths;
};

Result<CanonicalDocumentationFile> read_texts(const Json& entry) {
  if (!entry.if_object()) return fail("Canonical documentation file must be an object.");
  if (!has_exactly(entry, {"id", "sourceId", "source", "path", "role", "title"}))
    return fail("Canonical documentation file contains unsupported fields.");
  CanonicalDocumentationFile file;
  TRY(file.id, require_manifest_string(entry, "id", label));
  TRY(file.source_id, require_manifest_string(entry, "sourceId", label));
  TRY(file.source, require_manifest_string(entry, "source", label));
  TRY(file.path, require_manifest_string(entry, "path", label));
  TRY(file.role, require_manifest_string(entry, "role", label));
  TRY(file.title, require_manifest_string(entry, "title", label));
  return file;
}

/// Such a file would be installed into the simulator.
bool documentation_source_inside_mapping(const std::vector<PackageMapping>& mappings, std::string_view source) {
  return std::ranges::any_of(mappings, [&](const PackageMapping& mapping) {
    return strip_root_folder_prefix(mapping.source, source).has_value();
  });
}

Result<void> check_document(const CanonicalDocumentationFile& file, const std::vector<PackageMapping>& mappings,
                            Taken& taken) {
  if (!is_documentation_id(file.id) || !taken.ids.insert(ascii_lower(file.id)).second)
    return fail("Canonical documentation file id is invalid or duplicated.");

  const auto source_id = parse_uuid(file.source_id);
  if (!source_id) return fail("Canonical documentation sourceId must be a UUID.");
  if (format_uuid(*source_id) != file.source_id)
    return fail("Canonical documentation sourceId must be lowercase canonical UUID.");

  if (!is_normalized_path(file.source)) return fail("Canonical documentation source path is unsafe or non-canonical.");
  if (!strip_root_folder_prefix("sources/" + file.source_id, file.source) ||
      documentation_source_inside_mapping(mappings, file.source) ||
      !taken.sources.insert(collision_key(file.source)).second)
    return fail("Canonical documentation source must be unique, source-bound and outside every MSFS package mapping.");

  if (!is_normalized_path(file.path))
    return fail("Canonical documentation destination path is unsafe or non-canonical.");
  if (character_count(file.path) > 240 || std::ranges::count(file.path, '/') >= 32 ||
      !is_passive_documentation_path(file.path) || !documentation_extension_check(file.source, file.path) ||
      !taken.paths.insert(collision_key(file.path)).second)
    return fail("Canonical documentation destination is unsupported, duplicated or does not match its source type.");

  if (!is_documentation_role(file.role)) return fail("Canonical documentation role is unsupported.");
  if (!is_documentation_title(file.title)) return fail("Canonical documentation title is invalid.");
  return {};
}

Result<const Json::Array*> read_list(const Json& section) {
  if (!section.if_object()) return fail("Canonical documentation must be an object.");
  if (!has_exactly(section, {"schemaVersion", "files"}))
    return fail("Canonical documentation contains unsupported fields.");
  TRY(const auto schema, require_manifest_string(section, "schemaVersion", "Canonical documentation"));
  if (schema != "hub-documentation-1") return fail("Unsupported canonical documentation schema.");
  const auto* list = section.find("files")->if_array();
  if (!list) return fail("Canonical documentation files must be an array.");
  if (list->empty() || list->size() > max_documents)
    return fail("Canonical documentation must contain between 1 and {} files.", max_documents);
  return list;
}

}  // namespace

Result<std::optional<CanonicalDocumentationBinding>> read_canonical_documentation_binding(
    const Json* section, const CanonicalManifestFiles& files, const InstallationContract& contract) {
  if (!section) return std::nullopt;
  if (!is_bundle_profile(contract.profile))
    return fail("Creator documentation is supported only by package profiles v2.");
  TRY(const auto* const list, read_list(*section));

  CanonicalDocumentationBinding binding;
  Taken taken;
  std::uint64_t total = 0;
  for (const auto& entry : *list) {
    TRY(auto file, read_texts(entry));
    TRY(check_document(file, contract.mappings, taken));
    const auto found = files.find(file.source);
    if (found == files.end()) return fail("Canonical documentation source is absent from files[]: {}.", file.source);
    file.sha256 = lower_hex(found->second.sha256);
    file.byte_size = found->second.byte_size;
    if (file.byte_size > max_document_bytes)
      return fail("Canonical documentation file exceeds the {} byte limit: {}.", max_document_bytes, file.source);
    total += file.byte_size;
    if (total > max_documentation_bytes)
      return fail("Canonical documentation exceeds the {} byte total limit.", max_documentation_bytes);
    binding.push_back(std::move(file));
  }
  std::ranges::sort(binding, {}, &CanonicalDocumentationFile::path);
  return binding;
}

}  // namespace hub
