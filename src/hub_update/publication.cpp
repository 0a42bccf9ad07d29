#include "hub_update/publication.hpp"

#include "base/limits.hpp"
#include "base/settings.hpp"
#include "base/signature.hpp"
#include "hub_update/hub_version.hpp"
#include "hub_update/update_cache.hpp"
#include "hub_update/update_receipt.hpp"
#include "platform/program_version.hpp"

namespace hub {
namespace {

using namespace std::chrono_literals;

constexpr std::size_t max_publication_size = 64 * limits::kib, max_installer_size = 512 * limits::mib;

struct UpdateSignature {
  std::string algorithm, key_id, canonicalization, signed_payload_sha256, value;
  static constexpr RecordRules rules = update_record_rules;
};
BOOST_DESCRIBE_STRUCT(UpdateSignature, (), (algorithm, key_id, canonicalization, signed_payload_sha256, value))

struct Envelope {
  std::string schema_version;
  Json signed_payload;
  UpdateSignature signature;
  static constexpr RecordRules rules = update_record_rules;
};
BOOST_DESCRIBE_STRUCT(Envelope, (), (schema_version, signed_payload, signature))

std::string publication_url() {
  return fmt::format("https://{}/media/talvena-hub/updates/production.json", settings::web_host);
}

Result<Ed25519PublicKey> pinned_update_key() {
  if (!decode_base64(settings::update_public_key)) return fail("Invalid pinned Hub update key.");
  const auto bytes = decode_base64_array<32>(settings::update_public_key);
  if (!bytes) return fail("Missing pinned Hub update key.");
  const auto key = parse_ed25519_public_key(*bytes);
  if (!key) return fail("Invalid update public key");
  return *key;
}

Result<void> verify_signature(const Envelope& envelope, const Ed25519PublicKey& key) {
  const auto& signature = envelope.signature;
  if (envelope.schema_version != "talvena-hub-update-1" || signature.algorithm != "Ed25519" ||
      signature.canonicalization != "RFC8785" || signature.key_id != settings::update_key_id)
    return fail("Hub update signature contract is not trusted.");
  TRY(const auto bytes, canonical_json_bytes(envelope.signed_payload));
  if (sha256_lower_hex(bytes) != signature.signed_payload_sha256)
    return fail("Hub update payload checksum is invalid.");
  const auto value = decode_base64_array<64>(signature.value);
  if (!value) return fail("Invalid update signature");
  if (!verify_ed25519_strict(key, bytes, *value)) return fail("Hub update signature verification failed.");
  return {};
}

Result<void> check_dates(const Release& release, Instant current) {
  const auto published = parse_rfc3339(release.published_at), expires = parse_rfc3339(release.expires_at);
  if (!published) return fail("Invalid publication date");
  if (!expires) return fail("Invalid expiry date");
  if (*published > current + 5min || *expires <= current || *expires <= *published ||
      *published < *expires - std::chrono::days(185))
    return fail("The signed Hub update publication has expired or has invalid dates.");
  return {};
}

Result<void> check_installer(const Installer& installer, std::string_view version) {
  if (installer.size_bytes == 0 || installer.size_bytes > max_installer_size || !is_sha256_hex(installer.sha256))
    return fail("Invalid signed Hub installer size or checksum.");
  TRY(const auto url, check_pinned_release_origin(installer.download_url));
  const auto name = fmt::format("{}{}{}", installer_prefix, version, installer_suffix);
  if (installer.file_name != name || url.path != "/media/com_talvena_hub/downloads/" + name)
    return fail("Hub installer path does not match its signed release identity.");
  return {};
}

Result<Release> verify_hub_update_envelope(std::string_view body, const Ed25519PublicKey& key, Instant current) {
  if (!is_valid_utf8(body)) return fail("Hub update manifest is not UTF-8");
  TRY(auto document, parse_bounded_json(body, max_publication_size, "Hub update"));
  const auto envelope = read_record<Envelope>(std::move(document));
  if (!envelope) return fail("Invalid Hub update envelope.");
  TRY(verify_signature(*envelope, key));

  auto release = read_record<Release>(envelope->signed_payload);
  if (!release) return fail("Invalid signed Hub release.");
  if (release->app_id != settings::application_id || release->channel != "production" ||
      release->platform != "windows-x64")
    return fail("Hub release identity, channel or platform is incompatible.");
  TRY(parse_hub_version(release->version));
  TRY(check_dates(*release, current));
  TRY(check_installer(release->installer, release->version));
  return release;
}

Result<Release> fetch_signed_hub_release(std::stop_token cancelled) {
  TRY(const auto key, pinned_update_key());
  TRY(auto url, check_pinned_release_origin(publication_url()));
  auto timeouts = update_http_limits;
  timeouts.whole = 120s;
  auto response = send_request({.url = std::move(url),
                                .headers = {{"Accept", "application/json"}, {"Cache-Control", "no-cache"}},
                                .limits = timeouts,
                                .cancelled = std::move(cancelled)});
  if (!response) return fail("Le service de mise à jour est momentanément inaccessible.");
  if (response->status() / 100 != 2) return fail("Hub update service returned HTTP {}.", response->status());
  const auto body = response->read_all(max_publication_size);
  if (!body) return fail("Unable to read the Hub update publication.");
  if (!*body) return fail("Hub update manifest is too large.");
  return verify_hub_update_envelope(**body, key, now());
}

Result<bool> is_newer(const Release& release) {
  TRY(const auto offered, parse_hub_version(release.version));
  TRY(const auto running, parse_hub_version(running_program_version()));
  return offered > running;
}

}  // namespace

Result<Url> check_pinned_release_origin(std::string_view text) {
  const auto url = parse_url(text);
  if (!url && !text.contains('\\')) return fail("Invalid Hub update URL.");
  if (!url || text.contains('%') || text != fmt::format("https://{}{}", settings::web_host, url->path))
    return fail("Hub update URL is outside the pinned release origin.");
  return *url;
}

Result<Release> fetch_newer_hub_release(std::stop_token cancelled) {
  TRY(auto release, fetch_signed_hub_release(std::move(cancelled)));
  TRY(const bool newer, is_newer(release));
  if (!newer) return fail("Le Hub utilise déjà cette version ou une version plus récente.");
  return release;
}

Result<Json> check_verified_hub_update() {
  TRY(const auto release, fetch_signed_hub_release({}));
  TRY(const bool newer, is_newer(release));
  const auto failed = find_failed_hub_update();
  const Json platform = Json::Object{{"id", release.platform},
                                     {"fileName", release.installer.file_name},
                                     {"downloadUrl", release.installer.download_url},
                                     {"sizeBytes", release.installer.size_bytes},
                                     {"sha256", release.installer.sha256}};
  return Json(Json::Object{
      {"status", "ready"},
      {"currentVersion", running_program_version()},
      {"url", publication_url()},
      {"checkedAt", now_rfc3339()},
      {"message", newer ? fmt::format("La version {} est disponible.", release.version) : "Votre Hub est à jour."},
      {"updateAvailable", newer},
      {"release", Json::Object{{"schemaVersion", "talvena-hub-release-1"},
                               {"appId", release.app_id},
                               {"name", "Talvena Hub"},
                               {"channel", release.channel},
                               {"version", release.version},
                               {"catalogVersion", ""},
                               {"minHubVersion", "0.0.0"},
                               {"platforms", Json::Array{platform}}}},
      {"platform", platform},
      {"installerCheck", Json::Object{{"status", "verified"}, {"message", "Publication Talvena signée et vérifiée."}}},
      {"failedUpdate", failed ? Json(Json::Object{{"id", failed->id},
                                                  {"version", failed->version},
                                                  {"reason", failed->reason},
                                                  {"sha256", failed->sha256}})
                              : Json()},
  });
}

}  // namespace hub
