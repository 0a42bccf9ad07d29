#include "catalog/index.hpp"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "base/limits.hpp"
#include "catalog/creator_signature.hpp"
#include "catalog/signed_members.hpp"
#include "simulators/logical_target.hpp"

namespace hub {
namespace {

constexpr std::size_t max_publications = 10000;

Result<CompactPublicationDescriptor> read_descriptor(const Json& item) {
  CompactPublicationDescriptor descriptor;
  TRY(descriptor.publication_id, signed_text(item, "publicationId", is_catalog_identifier));
  TRY(descriptor.addon_id, signed_text(item, "addonId", is_catalog_identifier));
  TRY(descriptor.addon_version_id, signed_text(item, "addonVersionId", is_catalog_identifier));
  TRY(descriptor.version, signed_text(item, "version", is_short_text<191>));
  TRY(descriptor.envelope_sha256, signed_text(item, "envelopeSha256", is_sha256_hex));
  TRY(descriptor.envelope_byte_size, signed_number(item, "envelopeByteSize", 1, limits::publication));
  TRY(descriptor.package_profile, signed_text(item, "packageProfile", is_short_text<64>));
  TRY(descriptor.minimum_hub_version, signed_text(item, "minimumHubVersion", is_short_text<191>));
  TRY(descriptor.targets, read_compatibility(item));
  return descriptor;
}

Result<void> read_revocations(const Json& payload, CompactIndex& index) {
  std::unordered_map<std::string_view, CompactPublicationDescriptor*> by_id;
  for (auto& descriptor : index.publications)
    TRY(require_signed(by_id.emplace(descriptor.publication_id, &descriptor).second, "publications"));
  TRY(const auto revoked, signed_list(payload, "revokedPublicationIds", 0, max_publications));
  for (const auto& item : *revoked) {
    const auto* id = item.if_text();
    const auto found = id ? by_id.find(*id) : by_id.end();
    TRY(require_signed(found != by_id.end() && !found->second->revoked, "revokedPublicationIds"));
    found->second->revoked = true;
    index.revoked_publication_ids.push_back(*id);
  }
  std::unordered_set<std::string> live;  // an add-on id cannot hold the separator
  for (const auto& descriptor : index.publications)
    TRY(require_signed(descriptor.revoked || live.insert(descriptor.addon_id + '\n' + descriptor.version).second,
                       "publications"));
  return {};
}

Result<CompactIndex> read_index(const Json& document) {
  CompactIndex index;
  TRY(index.catalog_id, signed_text(document, "catalogId", is_catalog_identifier));
  TRY(const auto payload, signed_object(document, "signedPayload"));
  TRY(require_signed(document.find("signature"), "signature"));
  TRY(require_signed_text(*payload, "issuer", "talvena"));
  TRY(require_signed_text(*payload, "catalogId", index.catalog_id));
  TRY(index.sequence, signed_number(*payload, "sequence", 1, greatest_signed_number));
  TRY(signed_text(*payload, "generatedAt", is_short_text<64>));
  TRY(signed_text(*payload, "legacyCatalogRawSha256", is_sha256_hex));
  TRY(signed_text(*payload, "legacyCatalogCanonicalSha256", is_sha256_hex));
  TRY(const auto publications, signed_list(*payload, "publications", 0, max_publications));
  index.publications.reserve(publications->size());
  for (const auto& item : *publications) {
    TRY(auto descriptor, read_descriptor(item));
    index.publications.push_back(std::move(descriptor));
  }
  TRY(read_revocations(*payload, index));
  return index;
}

}  // namespace

const CompactPublicationDescriptor* CompactIndex::find(std::string_view publication_id) const {
  const auto found = std::ranges::find(publications, publication_id, &CompactPublicationDescriptor::publication_id);
  return found == publications.end() ? nullptr : &*found;
}

Result<const CompactPublicationDescriptor*> CompactIndex::find_installable(std::string_view addon_id,
                                                                           std::string_view version,
                                                                           std::string_view none) const {
  bool revoked = false;
  for (const auto& descriptor : publications) {
    if (descriptor.addon_id != addon_id || descriptor.version != version) continue;
    if (!descriptor.revoked) return &descriptor;
    revoked = true;
  }
  return fail("{}", revoked ? "This Creator publication has been revoked." : none);
}

Result<std::vector<std::string_view>> read_compatibility(const Json& payload) {
  const auto* compatibility = payload.find("compatibility");
  TRY(require_signed(compatibility, "compatibility"));
  TRY(const auto schema, signed_text(*compatibility, "schemaVersion"));
  TRY(require_signed(schema == "compatibility-1", "compatibility"));
  TRY(const auto simulators, signed_list(*compatibility, "simulators", 1, 2));
  std::vector<std::string_view> targets;
  for (const auto& simulator : *simulators) {
    TRY(const auto family, signed_text(simulator, "family"));
    TRY(const auto release, signed_text(simulator, "release"));
    TRY(const auto root, signed_text(simulator, "installationRoot"));
    const auto* const kind = find_community_folder_kind(fmt::format("msfs-{}-{}", release, root));
    TRY(require_signed(family == "microsoft-flight-simulator" && kind, "compatibility"));
    targets.push_back(kind->logical_target);
  }
  return targets;
}

Result<CompactIndex> verify_compact_index(const Json& document) {
  TRY(auto index, read_index(document).or_say("Signed compact catalog is invalid: "));
  TRY(index.signed_payload_sha256,
      verify_creator_signature(*document.find("signedPayload"), *document.find("signature"), "Creator catalog"));
  return index;
}

}  // namespace hub
