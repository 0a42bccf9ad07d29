#include "catalog/envelope.hpp"

#include <algorithm>

#include "base/url.hpp"
#include "catalog/creator_signature.hpp"
#include "catalog/signed_members.hpp"

namespace hub {
namespace {

constexpr std::uint64_t largest_package = 12'884'901'888;

bool is_profile_of_schema(std::string_view profile, std::string_view schema) {
  if (schema == "publication-envelope-1") return profile == "tvpkg-1" || profile == "install-recipe-1";
  return schema == "publication-envelope-2" && (profile == "tvpkg-2" || profile == "install-recipe-2");
}

Result<void> require_text(const Json& object, std::string_view key, std::string_view expected) {
  TRY(const auto text, signed_text(object, key));
  return require_signed(text == expected, key);
}

Result<const Json*> signed_object(const Json& object, std::string_view key) {
  const auto* member = object.find(key);
  TRY(require_signed(member && member->if_object(), key));
  return member;
}

/// The same origins that the download accepts.
bool is_package_address(std::string_view text, std::string_view package_sha256) {
  const auto url = parse_production_https_url(text, "package download");
  constexpr std::string_view folder = "/api/v2/creator/objects/packages/";
  constexpr std::size_t uuid = 36;
  return url && !url->query && !url->fragment && url->path.starts_with(folder) &&
         url->path.size() == folder.size() + 2 * (uuid + 1) + package_sha256.size() + 6 &&
         is_uuid_text(std::string_view(url->path).substr(folder.size(), uuid)) &&
         is_uuid_text(std::string_view(url->path).substr(folder.size() + uuid + 1, uuid)) &&
         url->path.ends_with(fmt::format("/{}.tvpkg", package_sha256));
}

Result<VerifiedPublication> read_envelope(const Json& document, const CompactPublicationDescriptor& descriptor) {
  TRY(require_text(document, "publicationId", descriptor.publication_id));
  TRY(signed_object(document, "signature"));
  TRY(const auto payload, signed_object(document, "signedPayload"));
  TRY(require_text(*payload, "issuer", "talvena"));
  TRY(require_text(*payload, "publicationId", descriptor.publication_id));
  TRY(const auto identity, signed_object(*payload, "packageIdentity"));
  TRY(require_text(*identity, "addonId", descriptor.addon_id));
  TRY(require_text(*identity, "addonVersionId", descriptor.addon_version_id));
  TRY(require_text(*identity, "version", descriptor.version));
  TRY(require_text(*payload, "packageProfile", descriptor.package_profile));
  TRY(require_text(*payload, "minimumHubVersion", descriptor.minimum_hub_version));
  TRY(const auto schema, signed_text(document, "schemaVersion"));
  TRY(require_signed(is_profile_of_schema(descriptor.package_profile, schema), "schemaVersion"));

  VerifiedPublication publication{.descriptor = descriptor};
  TRY(publication.package_sha256, signed_text(*payload, "packageSha256", is_sha256_hex));
  TRY(publication.package_byte_size, signed_number(*payload, "packageByteSize", 1, largest_package));
  TRY(publication.canonical_manifest_sha256, signed_text(*payload, "canonicalManifestSha256", is_sha256_hex));
  TRY(const auto artifact, signed_object(*payload, "publishedArtifact"));
  TRY(publication.public_url, signed_text(*artifact, "publicUrl"));
  TRY(require_signed(is_package_address(publication.public_url, publication.package_sha256), "publicUrl"));
  TRY(const auto installation, signed_object(*payload, "installation"));
  publication.installation = *installation;
  return publication;
}

/// The same distinct targets, in any order.
bool are_same_targets(std::vector<std::string_view> a, std::vector<std::string_view> b) {
  std::ranges::sort(a);
  std::ranges::sort(b);
  return a == b && std::ranges::adjacent_find(a) == a.end();
}

Result<void> check_targets(const Json& payload, const VerifiedPublication& publication) {
  TRY(const auto named, read_compatibility(payload));
  const auto& installed = publication.contract.targets;
  return require_signed(are_same_targets(named, publication.descriptor.targets) &&
                            are_same_targets(named, {installed.begin(), installed.end()}),
                        "compatibility");
}

}  // namespace

Result<VerifiedPublication> verify_publication_envelope(const Json& document,
                                                        const CompactPublicationDescriptor& descriptor) {
  constexpr std::string_view invalid = "Signed publication is invalid: ";
  TRY(auto publication, read_envelope(document, descriptor).or_say(invalid));
  TRY(publication.contract, read_installation_contract(publication.installation));
  TRY(require_signed(publication.contract.profile == descriptor.package_profile, "installation").or_say(invalid));
  TRY(check_targets(*document.find("signedPayload"), publication).or_say(invalid));
  TRY(verify_creator_signature(*document.find("signedPayload"), *document.find("signature"), "Creator publication"));
  return publication;
}

}  // namespace hub
