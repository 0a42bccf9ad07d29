#include "catalog/envelope.hpp"

#include <algorithm>

#include "base/limits.hpp"
#include "base/url.hpp"
#include "catalog/creator_signature.hpp"
#include "catalog/signed_members.hpp"

namespace hub {
namespace {

bool is_profile_of_schema(std::string_view profile, std::string_view schema) {
  if (schema == "publication-envelope-1") return profile == "tvpkg-1" || profile == "install-recipe-1";
  return schema == "publication-envelope-2" && is_bundle_profile(profile);
}

/// A trusted origin, and the one path that the download broker serves: .../packages/UUID/UUID/SHA256.tvpkg.
bool is_package_address(std::string_view text, std::string_view package_sha256) {
  const auto url = parse_production_https_url(text, "package download");
  if (!url || url->query || url->fragment) return false;
  const auto folder = fs::path(url->path).parent_path();
  const std::string first = folder.parent_path().filename(), second = folder.filename();
  return is_uuid_text(first) && is_uuid_text(second) &&
         url->path == fmt::format("/api/v2/creator/objects/packages/{}/{}/{}.tvpkg", first, second, package_sha256);
}

Result<VerifiedPublication> read_envelope(const Json& document, const CompactPublicationDescriptor& descriptor) {
  TRY(require_signed_text(document, "publicationId", descriptor.publication_id));
  TRY(signed_object(document, "signature"));
  TRY(const auto payload, signed_object(document, "signedPayload"));
  TRY(require_signed_text(*payload, "issuer", "talvena"));
  TRY(require_signed_text(*payload, "publicationId", descriptor.publication_id));
  TRY(const auto identity, signed_object(*payload, "packageIdentity"));
  TRY(require_signed_text(*identity, "addonId", descriptor.addon_id));
  TRY(require_signed_text(*identity, "addonVersionId", descriptor.addon_version_id));
  TRY(require_signed_text(*identity, "version", descriptor.version));
  TRY(require_signed_text(*payload, "packageProfile", descriptor.package_profile));
  TRY(require_signed_text(*payload, "minimumHubVersion", descriptor.minimum_hub_version));
  TRY(const auto schema, signed_text(document, "schemaVersion"));
  TRY(require_signed(is_profile_of_schema(descriptor.package_profile, schema), "schemaVersion"));

  VerifiedPublication publication{.descriptor = descriptor};
  TRY(publication.package_sha256, signed_text(*payload, "packageSha256", is_sha256_hex));
  TRY(publication.package_byte_size, signed_number(*payload, "packageByteSize", 1, limits::package_archive));
  TRY(publication.canonical_manifest_sha256, signed_text(*payload, "canonicalManifestSha256", is_sha256_hex));
  TRY(const auto artifact, signed_object(*payload, "publishedArtifact"));
  TRY(publication.public_url, signed_text(*artifact, "publicUrl"));
  TRY(require_signed(is_package_address(publication.public_url, publication.package_sha256), "publicUrl"));
  TRY(signed_object(*payload, "installation"));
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
  const auto& payload = *document.find("signedPayload");
  TRY(publication.contract, read_installation_contract(*payload.find("installation")));
  TRY(require_signed(publication.contract.profile == descriptor.package_profile, "installation").or_say(invalid));
  TRY(check_targets(payload, publication).or_say(invalid));
  TRY(verify_creator_signature(payload, *document.find("signature"), "Creator publication"));
  return publication;
}

}  // namespace hub
