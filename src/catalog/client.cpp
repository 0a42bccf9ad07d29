#include "catalog/client.hpp"

#include <map>
#include <mutex>

#include "base/digest.hpp"
#include "base/limits.hpp"
#include "base/settings.hpp"
#include "base/text.hpp"
#include "base/url.hpp"
#include "catalog/catalog_state.hpp"
#include "platform/http_client.hpp"

namespace hub {
namespace {

constexpr std::string_view index_path = "/api/v2/creator/catalog-index.json",
                           publications_path = "/api/v2/creator/publications/", index_label = "compact Creator catalog";

struct LoadedIndex {
  std::string entity_tag;
  std::shared_ptr<const CompactIndex> index;
  CreatorCatalogResponse answer;
};

struct ClientState {
  std::mutex accepting;  // held from verifying a response until it is stored; taken before the other mutex
  std::mutex mutex;
  std::map<std::string, std::shared_ptr<const LoadedIndex>> last;  // by address
  std::map<std::string, std::string, std::less<>> addresses;       // by trust id; an install may ask hours later
};

ClientState& client_state() {
  static auto& state = *new ClientState;
  return state;
}

std::shared_ptr<const LoadedIndex> last_index_of(const std::string& address) {
  auto& state = client_state();
  const std::lock_guard lock(state.mutex);
  const auto found = state.last.find(address);
  return found == state.last.end() ? nullptr : found->second;
}

void remember(const std::shared_ptr<const LoadedIndex>& loaded) {
  auto& state = client_state();
  const std::lock_guard lock(state.mutex);
  state.addresses.insert_or_assign(loaded->answer.trust.trust_id, loaded->answer.catalog_url);
  state.last.insert_or_assign(loaded->answer.catalog_url, loaded);
}

Result<std::string> find_catalog_refresh_source(std::string_view trust_id) {
  auto& state = client_state();
  const std::lock_guard lock(state.mutex);
  const auto address = state.addresses.find(trust_id);
  if (address == state.addresses.end())
    return fail("Catalog trust proof is missing; refresh the catalog before installing.");
  return address->second;
}

Result<Url> check_compact_catalog_route(std::string_view address) {
  auto url = parse_production_https_url(address, "");
  if (!url || url->path != index_path || url->query || url->fragment)
    return fail("Compact Creator catalog URL does not match its fixed route.");
  return url;
}

struct FetchedDocument {
  bool not_modified = false;
  std::string body, entity_tag;
};

struct ServiceRefusal {
  std::string error, message;
  static constexpr RecordRules rules{.closed = true};
};
BOOST_DESCRIBE_STRUCT(ServiceRefusal, (), (error, message))

std::string media_type(const HttpResponse& response) {
  const auto type = response.header("Content-Type").value_or("");
  return ascii_lower(trim_white_space(type.substr(0, type.find(';'))));
}

/// The service explicitly says that it has no catalogue yet.
bool is_not_committed_response(HttpResponse& response) {
  if (response.status() != 503 || media_type(response) != "application/json") return false;
  const auto body = response.read_all(4096);
  if (!body || !*body) return false;
  const auto refusal = parse_record<ServiceRefusal>(**body);
  return refusal && refusal->error == "creator_catalog_not_committed" && !trim_white_space(refusal->message).empty();
}

std::unexpected<Failure> unable_to_fetch(const Failure& failure) {
  return fail("Unable to fetch the Creator document: {}.", describe_http_failure(failure.http));
}

Result<FetchedDocument> fetch_creator_document(const Url& url, std::size_t max_size, const std::string& entity_tag,
                                               std::stop_token cancelled) {
  HttpRequest request{
      .url = url, .headers = {{"Accept", "application/json"}, {"Cache-Control", "no-cache"}}, .cancelled = cancelled};
  if (!entity_tag.empty()) request.headers.push_back({"If-None-Match", entity_tag});
  request.limits.whole = std::chrono::seconds(60);
  auto response = send_request(std::move(request));
  if (!response) return unable_to_fetch(response.error());
  if (response->status() == 304) return FetchedDocument{.not_modified = true};
  if (response->status() != 200) {
    if (is_not_committed_response(*response)) return fail("creator_catalog_not_committed");
    return fail("Creator document service returned HTTP {}.", response->status());
  }
  // The login page of a public network, or an announcement of maintenance.
  if (media_type(*response) == "text/html") return fail("Creator document service returned a web page.");
  auto body = response->read_all(max_size);
  if (!body) return unable_to_fetch(body.error());
  if (!*body) return fail("Creator document exceeds the {} byte limit.", max_size);
  return FetchedDocument{.body = **std::move(body), .entity_tag = std::string(response->header("ETag").value_or(""))};
}

Result<std::shared_ptr<const CompactIndex>> verify_index_text(std::string_view text, std::string_view label,
                                                              std::string_view wrong_schema) {
  TRY(const auto document, parse_bounded_json(text, limits::catalog_index, label));
  const auto* schema = document.find("schemaVersion");
  if (!schema || *schema != Json("talvena-catalog-index-1")) return fail("{}", wrong_schema);
  TRY(auto index, verify_compact_index(document));
  return std::make_shared<const CompactIndex>(std::move(index));
}

/// Remembers the index on disk before it is trusted in memory.
Result<CatalogTrustProof> accept_index(const std::string& address, std::shared_ptr<const CompactIndex> index) {
  TRY(accept_catalog_sequence(index->catalog_id, index->sequence, index->signed_payload_sha256));
  return record_catalog_trust(address, std::move(index));
}

/// Whether a slow request or a lagging server returned an older index than the last one, which is still fresh.
bool is_superseded(const CompactIndex& index, const LoadedIndex& last) {
  if (index.catalog_id != last.index->catalog_id || index.sequence >= last.index->sequence) return false;
  const auto record = find_catalog_trust(last.answer.trust.trust_id);
  return record && record->is_fresh(CatalogTrustRecord::Clock::now());
}

struct FetchedPublication {
  std::string text;
  std::shared_ptr<const VerifiedPublication> publication;
};

Result<FetchedPublication> fetch_indexed_publication(const std::string& trust_id, std::string_view publication_id,
                                                     std::stop_token cancelled = {}) {
  TRY(const auto address, find_catalog_refresh_source(trust_id));
  TRY(const auto record, find_catalog_trust(trust_id));
  const auto* descriptor = record.index->find(publication_id);
  if (!descriptor) return fail("Publication is absent from the current compact catalog.");
  if (descriptor->revoked) return fail("This Creator publication has been revoked.");
  const auto url = parse_url(address)->with_path(fmt::format("{}{}.json", publications_path, publication_id));
  TRY(auto fetched, fetch_creator_document(url, limits::publication, {}, cancelled));
  if (fetched.body.size() != descriptor->envelope_byte_size ||
      sha256_lower_hex(fetched.body) != descriptor->envelope_sha256)
    return fail("Compact catalog changed; refresh before retrying.");
  TRY(const auto document, parse_bounded_json(fetched.body, limits::publication, "Creator publication"));
  TRY(auto verified, verify_publication_envelope(document, *descriptor));
  auto publication = std::make_shared<const VerifiedPublication>(std::move(verified));
  record_verified_publication(trust_id, publication);
  return FetchedPublication{std::move(fetched.body), std::move(publication)};
}

/// From memory if the same envelope was verified before.
Result<std::shared_ptr<const VerifiedPublication>> verified_publication(const CatalogTrustRecord& record,
                                                                        const CompactPublicationDescriptor& descriptor,
                                                                        std::stop_token cancelled = {}) {
  for (const auto& publication : record.publications)
    if (publication->descriptor.envelope_sha256 == descriptor.envelope_sha256) return publication;
  TRY(auto fetched, fetch_indexed_publication(record.trust_id, descriptor.publication_id, cancelled));
  return std::move(fetched.publication);
}

Result<std::shared_ptr<const LoadedIndex>> load_index(const std::string& address, std::string_view label,
                                                      std::stop_token cancelled = {}) {
  TRY(const auto url, check_compact_catalog_route(address));
  const auto known = last_index_of(address);
  TRY(auto fetched, fetch_creator_document(url, limits::catalog_index, known ? known->entity_tag : "", cancelled));
  if (fetched.not_modified && !known) return fail("Unsolicited compact index 304 response.");

  auto loaded = std::make_shared<LoadedIndex>();
  if (fetched.not_modified) *loaded = *known;
  else {
    constexpr std::string_view wrong_schema =
        "Compact Creator catalog schema is invalid; legacy fallback is not permitted.";
    TRY(loaded->index, verify_index_text(fetched.body, label, wrong_schema));
    loaded->entity_tag = std::move(fetched.entity_tag);
    loaded->answer = {.catalog_json = std::move(fetched.body), .catalog_url = address};
  }
  const std::lock_guard accepting(client_state().accepting);
  if (auto last = last_index_of(address); last && is_superseded(*loaded->index, *last)) {
    // Another host or process may have accepted a newer index since. An old response must not bypass that.
    TRY(accept_catalog_sequence(last->index->catalog_id, last->index->sequence, last->index->signed_payload_sha256));
    return last;
  }
  TRY(loaded->answer.trust, accept_index(address, loaded->index));
  remember(loaded);
  return loaded;
}

}  // namespace

Result<CreatorCatalogResponse> load_compact_catalog_index(const std::string& address) {
  TRY(const auto loaded, load_index(address, index_label));
  return loaded->answer;
}

Result<CreatorPublicationResponse> load_creator_publication(const std::string& trust_id,
                                                            const std::string& publication_id) {
  TRY(const auto address, find_catalog_refresh_source(trust_id));
  TRY(const auto loaded, load_index(address, index_label));
  const auto& trust = loaded->answer.trust;
  TRY(auto fetched, fetch_indexed_publication(trust.trust_id, publication_id));
  return CreatorPublicationResponse{std::move(fetched.text), address, trust};
}

Result<CatalogTrustProof> verify_submitted_catalog_document(std::string_view text, const std::string& address) {
  TRY(check_compact_catalog_route(address));
  TRY(auto index, verify_index_text(text, index_label, retired_access));
  return accept_index(address, std::move(index));
}

Result<RefreshedInstall> refresh_signed_catalog_before_install(CatalogInstallQuery query, std::stop_token cancelled) {
  constexpr std::string_view unable = "Unable to refresh the signed catalog before installing: ";
  TRY(const auto address, find_catalog_refresh_source(query.catalog_trust_id));
  TRY(const auto loaded, load_index(address, index_label, cancelled).or_say(unable));
  query.catalog_trust_id = loaded->answer.trust.trust_id;
  TRY(auto record, find_catalog_trust(query.catalog_trust_id));
  TRY(const auto descriptor, record.index->find_installable(query.addon_id, query.version,
                                                            "Addon is not installable in the refreshed catalog."));
  TRY(const auto publication, verified_publication(record, *descriptor, cancelled).or_say(unable));
  record.publications = {publication};  // the store may already have evicted it
  TRY(auto authorization, authorize_catalog_install(record, query, CatalogTrustRecord::Clock::now()));
  return RefreshedInstall{std::move(query.catalog_trust_id), publication->public_url, std::move(authorization)};
}

Result<SignedInstallAuthorization> refresh_signed_catalog_for_adoption(CatalogInstallQuery query,
                                                                       std::stop_token cancelled) {
  TRY(auto refreshed, refresh_signed_catalog_before_install(std::move(query), cancelled));
  return std::move(refreshed.authorization);
}

Result<QueueCatalogDecision> check_queue_item_in_compact_catalog(const std::string& account_base_url,
                                                                 const QueuedPublication& item,
                                                                 const std::vector<Destination>& destinations) {
  TRY(const auto site, parse_approved_account_origin(account_base_url, "Queue catalogue origin"));
  TRY(const auto loaded, load_index(site.with_path(index_path).text(), "queue compact index"));
  TRY(const auto record, find_catalog_trust(loaded->answer.trust.trust_id));
  const auto* descriptor = record.index->find(item.publication_id);
  if (!descriptor || descriptor->revoked || descriptor->addon_id != item.addon_id ||
      descriptor->addon_version_id != item.addon_version_id)
    return QueueCatalogDecision{.reason_code = "addon_unavailable"};
  TRY(check_hub_version(*descriptor));
  TRY(const auto publication, verified_publication(record, *descriptor));
  TRY(const auto detected, detect_community_targets());
  auto resolved = resolve_publication_targets(destinations, publication->contract.targets, detected);
  if (!resolved) return QueueCatalogDecision{.reason_code = std::move(resolved).error().code};
  return QueueCatalogDecision{.destinations = *std::move(resolved)};
}

}  // namespace hub
