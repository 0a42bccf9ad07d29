#include "install_queue/queue_client.hpp"

#include "base/one_of.hpp"
#include "base/uuid.hpp"
#include "platform/boot_time.hpp"

namespace hub {
namespace {

struct LastAnswer {
  Instant date;
  std::chrono::nanoseconds received;  // since the boot
};

std::optional<LastAnswer>& last_answer() {  // guarded by install_queue_lock()
  static auto& answer = *new std::optional<LastAnswer>;
  return answer;
}

Result<Json> send_install_queue_request(const QueueAccountContext& context, std::string_view method,
                                        std::string_view suffix, const Json& body = {}) {
  constexpr ExchangeTexts texts{.unanswered = "Installation list is unavailable offline.",
                                .refused = "Installation list is temporarily unavailable."};
  TRY(const auto origin, approve_queue_origin(context.metadata));
  const AccountRequest request{.method = method,
                               .url = account_endpoint_url(origin, fmt::format("install-queue{}", suffix)),
                               .body = body.is_null() ? "" : write_record(body)};
  TRY(auto response, send_account_request(context, request, texts));
  if (const auto date = parse_http_date(response.header("Date").value_or("")))
    last_answer() = {*date, time_since_boot()};
  if (is_one_of(response.status(), {404, 409, 410}))
    return refuse("list_changed", "Installation list changed. Refresh it before continuing.");
  TRY(auto data, read_account_record<Json>(response, texts));
  TRY(ensure_account_unchanged(context.metadata));
  const auto* const schema = data.find<std::string>("schemaVersion");
  if (!schema || *schema != "hub-install-queue-1") return fail("Unsupported installation list response.");
  return data;
}

Result<QueueItem> read_answered_item(const Json& answer, std::string_view what) {
  const auto* const member = answer.find("item");
  if (!member) return fail("Missing {}", what);
  auto item = read_record<QueueItem>(*member);
  if (!item) return fail("Invalid {}", what);
  TRY(validate_queue_item(*item));
  return item;
}

}  // namespace

Instant service_time() {
  const auto& last = last_answer();
  return last ? last->date + (time_since_boot() - last->received) : now();
}

Result<QueueAccountContext> resolve_queue_account_context(std::stop_token cancelled) {
  TRY(auto session, refresh_hub_account_session(std::move(cancelled)));
  TRY(approve_queue_origin(session.metadata));
  return session;
}

Result<QueueAccountContext> resolve_queue_account_context(const LocalQueue& local, std::stop_token cancelled) {
  TRY(auto context, resolve_queue_account_context(std::move(cancelled)));
  if (derive_queue_scope(context.metadata) != local.scope) return fail_authorization_expired();
  return context;
}

Result<HubAccountMetadata> read_queue_account() {
  TRY(auto account, read_hub_account_metadata());
  if (!account) return fail_authorization_expired();
  return *std::move(account);
}

Result<Url> approve_queue_origin(const HubAccountMetadata& account) {
  TRY(auto origin, parse_approved_account_origin(account.base_url, "Queue account origin"));
  if (!is_production_web_host(origin)) return fail("Installation list is unavailable for this account origin.");
  return origin;
}

Result<QueueState> fetch_queue_state(const QueueAccountContext& context) {
  TRY(auto answer, send_install_queue_request(context, "GET", ""));
  return build_queue_state_view(context.metadata.device_id, std::move(answer));
}

Result<QueueState> put_queue_preferences(const QueueAccountContext& context, const std::vector<QueueTarget>& targets) {
  Json::Array ids;
  for (const auto& target : targets) ids.push_back(target.simulator_id);
  TRY(auto answer, send_install_queue_request(context, "PUT", "/preferences", Json::Object{{"simulatorIds", ids}}));
  TRY(auto state, build_queue_state_view(context.metadata.device_id, std::move(answer)));
  if (!queue_targets_confirmed_by_server(targets, state))
    return fail("Installation destinations were not confirmed by the server.");
  return state;
}

Result<GrantedClaim> post_queue_claim(const QueueAccountContext& context, const std::string& id) {
  TRY(const auto answer, send_install_queue_request(context, "POST", "/claim", Json::Object{{"id", id}}));
  TRY(auto item, read_answered_item(answer, "claimed item"));
  if (item.id != id) return fail("Claim identity mismatch.");
  const auto* const token = answer.find("item")->find<std::string>("leaseToken");
  return GrantedClaim{std::move(item), token ? *token : ""};
}

Result<QueueItem> post_queue_item_status(const QueueAccountContext& context, const LocalClaim& claim,
                                         const std::string& status, const std::optional<std::string>& reason_code,
                                         std::string_view subject) {
  // The id comes from a file, and goes into the path of an authenticated request.
  if (!is_canonical_uuid_text(claim.item.id)) return fail("Invalid installation list item.");
  const Json body = Json::Object{
      {"leaseToken", claim.lease_token}, {"reasonCode", reason_code ? Json(*reason_code) : Json()}, {"status", status}};
  TRY(const auto answer, send_install_queue_request(context, "POST", fmt::format("/{}/status", claim.item.id), body));
  TRY(auto item, read_answered_item(answer, fmt::format("{} acknowledgement", subject)));
  TRY(check_queue_publication_identity(claim.item, item));
  return item;
}

}  // namespace hub
