// The catalogue end to end: commands, HTTPS, signatures, the record on disk.

#include <map>
#include <random>
#include <thread>

#include <fmt/ranges.h>
#include <openssl/evp.h>

#include "base/digest.hpp"
#include "base/settings.hpp"
#include "base/text.hpp"
#include "catalog/client.hpp"
#include "platform/files.hpp"
#include "platform/http_client.hpp"
#include "support/hub_call.hpp"
#include "support/service_control.hpp"

namespace hub {
namespace {

const std::string index_path = "/api/v2/creator/catalog-index.json";
const std::string index_address = fmt::format("https://{}{}", settings::api_host, index_path);

std::string publication_path(std::string_view id) { return fmt::format("/api/v2/creator/publications/{}.json", id); }

std::string in_quotes(std::string_view text) { return write_record(std::string(text)); }

/// What the service answers just now.
std::string document(std::string_view path) {
  return send_request({.url = parse_url(index_address)->with_path(path)})->read_all(1 << 24).value().value();
}

std::string replaced(std::string text, std::string_view from, std::string_view to) {
  const auto at = text.find(from);
  EXPECT_NE(at, text.npos) << from;
  return text.replace(at, from.size(), to);
}

std::string text_member(const Json& object, std::string_view key) { return *object.find(key)->if_text(); }

/// Signs any bytes with the catalogue's published test key.
std::string sign(std::string_view message) {
  const auto seed = *decode_base64("nWGxne/9WmC6hEr0kuwsxERJxXN7MmkZcDusAxyuf2A=");
  auto* const key = EVP_PKEY_new_raw_private_key(EVP_PKEY_ED25519, nullptr,
                                                 reinterpret_cast<const unsigned char*>(seed.data()), seed.size());
  auto* const context = EVP_MD_CTX_new();
  std::string signature(64, '\0');
  std::size_t size = signature.size();
  EXPECT_EQ(EVP_DigestSignInit(context, nullptr, nullptr, nullptr, key), 1);
  EXPECT_EQ(EVP_DigestSign(context, reinterpret_cast<unsigned char*>(signature.data()), &size,
                           reinterpret_cast<const unsigned char*>(message.data()), message.size()),
            1);
  EVP_MD_CTX_free(context);
  EVP_PKEY_free(key);
  return encode_base64(signature);
}

class Catalog : public testing::Test {
 protected:
  void TearDown() override {
    control("DELETE", "/switches");
    control("PUT", "/catalog/index");
  }

  static void serve(std::string_view path, std::string_view text) {
    control("POST", "/switches", fmt::format(R"({{"path": {}, "text": {}}})", in_quotes(path), in_quotes(text)));
  }

  static std::string index_call(std::string_view address = index_address) {
    return fmt::format(R"({{"request": {{"catalogUrl": {}}}}})", in_quotes(address));
  }
  static std::string publication_call(std::string_view trust_id, std::string_view publication_id) {
    return fmt::format(R"({{"request": [{}, {}]}})", in_quotes(trust_id), in_quotes(publication_id));
  }

  /// What a newly started Hub answers to the index; empty when it is accepted.
  static std::string index_refusal() { return refusal_in(HubCall().call("fetch_creator_catalog_index", index_call())); }

  static std::string refusal_in(std::string_view answer) {
    const auto parsed = parse_json(answer).value();
    const auto* error = parsed.find("error");
    return error ? text_member(*error, "message") : "";
  }

  std::string state() const { return read_file(state_file, 1 << 16).value_or("none"); }

  TemporaryFolder folder;
  ScopedVariable variable{"LOCALAPPDATA", folder.path().c_str()};
  const fs::path state_file = folder / "Talvena Hub/CreatorSecurity/catalog-state.json";
};

TEST_F(Catalog, LoadsTheIndexAndAPublication) {
  control("DELETE", "/log");
  HubCall hub_call;
  const auto first = hub_call.value("fetch_creator_catalog_index", index_call());
  EXPECT_EQ(text_member(first, "catalogJson"), document(index_path));
  const auto trust_id = text_member(*first.find("trust"), "trustId");
  EXPECT_EQ(hub_call.value("fetch_creator_catalog_index", index_call()), first);

  const auto listed = control("GET", "/catalog").if_array()->back();
  const auto id = text_member(listed, "publicationId");
  const auto publication = hub_call.value("fetch_creator_publication", publication_call(trust_id, id));
  EXPECT_EQ(sha256_lower_hex(text_member(publication, "publicationJson")), text_member(listed, "envelopeSha256"));

  std::vector<std::uint64_t> statuses;
  const auto log = control("GET", "/log");
  for (const auto& request : *log.if_array())
    if (request.find("headers")->find("accept")) statuses.push_back(*request.find("status")->if_unsigned());
  EXPECT_EQ(statuses, (std::vector<std::uint64_t>{200, 200, 304, 304, 200}));  // the second is this test's own
}

TEST_F(Catalog, RefusesForgedIndexes) {
  ASSERT_EQ(index_refusal(), "");
  const auto accepted = state();
  const auto good = document(index_path);
  const auto parsed = parse_json(good).value();
  const auto& signature = *parsed.find("signature");
  const auto value = text_member(signature, "value"), digest = text_member(signature, "signedPayloadSha256");
  const auto sequence = *parsed.find("signedPayload")->find("sequence")->if_unsigned();
  const std::string other_payload = "Creator catalog signature does not match its payload.",
                    forged = "Creator catalog signature verification failed.",
                    stranger = "Creator catalog signature contract is not trusted.",
                    too_long = "Creator document exceeds the 16777216 byte limit.";

  const auto start = good.find(R"("signedPayload":)") + 16;
  const auto as_received = good.substr(start, good.find(R"(,"signature":)") - start);
  ASSERT_EQ(parse_json(as_received).value(), *parsed.find("signedPayload"));
  const auto small_order = encode_base64(std::string("\1") + std::string(63, '\0'));

  const std::pair<std::string, std::string> documents[] = {
      {replaced(good, R"("generatedAt":"2)", R"("generatedAt":"3)"), other_payload},
      {replaced(good, value, (value[0] == 'A' ? 'B' : 'A') + value.substr(1)), forged},
      {replaced(good, digest, (digest[0] == 'a' ? 'b' : 'a') + digest.substr(1)), other_payload},
      {replaced(good, value, small_order), forged},
      {replaced(good, value, sign(as_received)), forged},
      {replaced(replaced(good, value, sign(as_received)), digest, sha256_lower_hex(as_received)), other_payload},
      {replaced(good, "talvena-catalog-index-1", "talvena-catalog-1"),
       "Compact Creator catalog schema is invalid; legacy fallback is not permitted."},
      {good + "{}", "compact Creator catalog JSON has trailing data: trailing characters at line 1 column " +
                        std::to_string(good.size() + 1)},
  };
  for (const auto& [text, refusal] : documents) {
    serve(index_path, text);
    EXPECT_EQ(index_refusal(), refusal);
  }
  control("DELETE", "/switches");

  const std::pair<std::string, std::string> signed_anew[] = {
      {R"({"key": "stranger"})", stranger},
      {fmt::format(R"({{"key": "stranger", "signature": {{"keyId": "{}"}}}})", settings::catalog_key_id), forged},
      {R"({"payload": {"sequence": 5}})",
       fmt::format("Catalog trust sequence went back from {} to 5; the older catalog was refused.", sequence)},
      {fmt::format(R"({{"payload": {{"sequence": {}, "revokedPublicationIds": []}}}})", sequence),
       fmt::format("Catalog trust sequence {} was reused for another catalog.", sequence)},
      {R"({"payload": {"issuer": "somebody"}})", "Signed compact catalog is invalid: issuer."},
  };
  for (const auto& [changes, refusal] : signed_anew) {
    control("PUT", "/catalog/index", changes);
    EXPECT_EQ(index_refusal(), refusal) << changes;
  }
  control("PUT", "/catalog/index");

  const std::pair<std::string, std::string> answers[] = {
      {R"("bytes": 16777217)", too_long},
      {R"("bytes": 16777217, "contentLength": null)", too_long},
      {R"("bytes": 16777217, "contentLength": 16777218)", too_long},
      {R"("text": "{ }", "contentLength": 1)",
       "compact Creator catalog JSON is invalid: incomplete JSON at line 1 column 2"},
      {R"("contentLength": 16777216)", "Unable to fetch the Creator document: request failed."},
      {fmt::format(R"("redirect": "https://{}{}")", settings::web_host, index_path),
       "Creator document service returned HTTP 302."},
      {R"("text": "<html>", "headers": {"Content-Type": "text/html; charset=utf-8"})",
       "Creator document service returned a web page."},
      {R"("status": 304)", "Unsolicited compact index 304 response."},
      {R"("status": 503, "body": {"error": "creator_catalog_not_committed", "message": "Soon."})",
       "Aucun catalogue n’est disponible pour le moment. Les nouvelles installations sont indisponibles."},
      {R"("status": 503, "body": {"error": "creator_catalog_not_committed", "message": " "})",
       "Creator document service returned HTTP 503."},
  };
  for (const auto& [answer, refusal] : answers) {
    control("POST", "/switches", fmt::format(R"({{"path": "{}", {}}})", index_path, answer));
    EXPECT_EQ(index_refusal(), refusal) << answer;
  }
  control("DELETE", "/switches");

  const auto host = fmt::format("/hosts/{}", settings::api_host);
  control("PUT", host, R"({"connect": "refused"})");
  EXPECT_EQ(index_refusal(), "Unable to fetch the Creator document: network unavailable.");
  control("PUT", host, R"({"connect": "open", "certificate": "unknown-authority"})");
  EXPECT_EQ(index_refusal(), "Unable to fetch the Creator document: network unavailable (untrusted certificate).");
  control("PUT", host, R"({"certificate": "valid"})");

  EXPECT_EQ(state(), accepted);
  EXPECT_EQ(index_refusal(), "");
}

TEST_F(Catalog, VerifiesAnIndexThatThePageSupplies) {
  HubCall hub_call;
  const auto submit = [&](std::string_view text) {
    return hub_call.call("verify_catalog_document",
                         fmt::format(R"({{"request": [{}, {}]}})", in_quotes(text), in_quotes(index_address)));
  };
  const auto text = document(index_path);
  const auto trust = *hub_call.value("fetch_creator_catalog_index", index_call()).find("trust");
  EXPECT_EQ(*parse_json(submit(text))->find("ok"), trust);

  const auto retired =
      fmt::format(R"({{"error":{{"code":"native_operation_failed","message":"{}"}}}})", retired_access);
  EXPECT_EQ(submit(replaced(text, "talvena-catalog-index-1", "talvena-catalog-2")), retired);
  EXPECT_EQ(hub_call.call("fetch_creator_catalog", index_call()), retired);
}

TEST_F(Catalog, RequestsNoOtherUrl) {
  control("DELETE", "/log");
  HubCall hub_call;
  for (const std::string& address :
       {index_address + "?", index_address + "#", replaced(index_address, "https", "http"),
        replaced(index_address, settings::api_host, settings::staging_host),
        replaced(index_address, settings::api_host, "example.org"), replaced(index_address, "index", "list")})
    EXPECT_EQ(refusal_in(hub_call.call("fetch_creator_catalog_index", index_call(address))),
              "Compact Creator catalog URL does not match its fixed route.");
  EXPECT_TRUE(control("GET", "/log").if_array()->empty());
}

TEST_F(Catalog, RefusesForgedPublications) {
  const auto all = control("GET", "/catalog");
  std::vector<std::string> live;
  std::string revoked;
  for (const auto& publication : *all.if_array())
    if (*publication.find("revoked")->if_bool()) revoked = text_member(publication, "publicationId");
    else live.push_back(text_member(publication, "publicationId"));
  const auto refusal = [&](std::string_view id) {
    HubCall hub_call;
    const auto index = hub_call.value("fetch_creator_catalog_index", index_call());
    const auto trust_id = text_member(*index.find("trust"), "trustId");
    return refusal_in(hub_call.call("fetch_creator_publication", publication_call(trust_id, id)));
  };
  EXPECT_EQ(refusal(revoked), "This Creator publication has been revoked.");
  EXPECT_EQ(refusal("unheard-of"), "Publication is absent from the current compact catalog.");

  serve(publication_path(live[0]), document(publication_path(live[1])));
  EXPECT_EQ(refusal(live[0]), "Compact catalog changed; refresh before retrying.");
  for (const std::string_view length : {"4194305", "null"}) {
    control(
        "POST", "/switches",
        fmt::format(R"({{"path": "{}", "bytes": 4194305, "contentLength": {}}})", publication_path(live[0]), length));
    EXPECT_EQ(refusal(live[0]), "Creator document exceeds the 4194304 byte limit.");
  }
  control("DELETE", "/switches");

  const auto outdated = document(publication_path(live[0]));
  control("PUT", "/catalog/publications/" + live[0],
          fmt::format(R"({{"payload": {{"canonicalManifestSha256": "{:064}"}}}})", 0));
  ASSERT_EQ(document(publication_path(live[0])).size(), outdated.size()) << "else its length gives it away";
  serve(publication_path(live[0]), outdated);
  EXPECT_EQ(refusal(live[0]), "Compact catalog changed; refresh before retrying.");

  const std::pair<std::string, std::string> changes[] = {
      {fmt::format(R"({{"key": "stranger", "signature": {{"keyId": "{}"}}}})", settings::catalog_key_id),
       "Creator publication signature verification failed."},
      {R"({"payload": {"packageIdentity": {"version": "9"}}, "descriptor": {"version": "1"}})",
       "Signed publication is invalid: version."},
      {R"({"payload": {"publishedArtifact": {"publicUrl": "https://example.org/a.tvpkg"}}})",
       "Signed publication is invalid: publicUrl."},
      {R"({"payload": {"installation": {"targets": ["msfs-2020-community", "msfs-2020-community"]}}})",
       "Signed installation is invalid: targets."},
  };
  for (std::size_t i = 0; i < std::size(changes); ++i) {
    control("PUT", "/catalog/publications/" + live[i + 2], changes[i].first);
    EXPECT_EQ(refusal(live[i + 2]), changes[i].second);
  }
}

TEST_F(Catalog, KeepsItsRecordOrRefuses) {
  ASSERT_EQ(index_refusal(), "");
  const auto accepted = state();
  fs::remove(state_file);
  EXPECT_EQ(index_refusal(), "");
  EXPECT_EQ(state().substr(0, 200), accepted.substr(0, 200));  // but for the time

  fs::rename(state_file, folder / "elsewhere");
  fs::create_symlink(folder / "elsewhere", state_file);
  const auto unreadable = fmt::format("Unable to read the catalog trust state \"{}\": ", state_file.native());
  EXPECT_EQ(index_refusal(), unreadable + "it is not a regular file");
  fs::remove(state_file);
  put_file(state_file, accepted.substr(0, 100));
  EXPECT_TRUE(index_refusal().starts_with(unreadable + "incomplete JSON"));
  EXPECT_EQ(state(), accepted.substr(0, 100));
}

TEST_F(Catalog, RefreshesBeforeAnInstall) {
  const auto all = control("GET", "/catalog");
  const auto listed = all.if_array()->front();
  const auto id = text_member(listed, "publicationId");
  const auto payload = *parse_json(document(publication_path(id)))->find("signedPayload");
  const auto& installation = *payload.find("installation");
  const auto trust = load_compact_catalog_index(index_address).value().trust;
  const CatalogInstallQuery query{.catalog_trust_id = trust.trust_id,
                                  .addon_id = text_member(listed, "addonId"),
                                  .version = text_member(listed, "version"),
                                  .package_profile = text_member(payload, "packageProfile"),
                                  .package_name = text_member(installation, "rootFolder"),
                                  .package_sha256 = text_member(payload, "packageSha256"),
                                  .logical_target = *installation.find("targets")->if_array()->front().if_text()};
  EXPECT_TRUE(find_catalog_trust(trust.trust_id)->publications.empty());  // the refresh has to load it
  const auto prepared = refresh_signed_catalog_before_install(query).value();

  // Another publication appears: the sequence grows, the installation is the same.
  control("PUT", "/catalog/index");
  const auto again = refresh_signed_catalog_before_install(query).value();
  EXPECT_NE(again.catalog_trust_id, prepared.catalog_trust_id);
  EXPECT_GT(again.authorization.catalog_sequence, prepared.authorization.catalog_sequence);
  EXPECT_TRUE(check_signed_installation_unchanged(prepared.authorization, again.authorization));

  control("DELETE", "/log");
  EXPECT_TRUE(refresh_signed_catalog_before_install(query));
  EXPECT_EQ(control("GET", "/log").if_array()->size(), 1u);

  control("POST", "/switches", fmt::format(R"({{"path": "{}", "status": 500}})", index_path));
  EXPECT_EQ(refresh_signed_catalog_before_install(query).error().message,
            "Unable to refresh the signed catalog before installing: Creator document service returned HTTP 500.");
  control("DELETE", "/switches");
  control("DELETE", "/catalog/publications/" + id);
  EXPECT_EQ(refresh_signed_catalog_before_install(query).error().message, "This Creator publication has been revoked.");
}

TEST_F(Catalog, AnOldResponseYieldsTheLastIndexUnlessANewerOneWasAccepted) {
  const auto old_index = document(index_path);
  control("PUT", "/catalog/index");
  const auto last = load_compact_catalog_index(index_address).value();
  control("POST", "/switches",
          fmt::format(R"({{"host": "{}", "path": "{}", "text": {}}})", settings::api_host, index_path,
                      in_quotes(old_index)));
  EXPECT_EQ(load_compact_catalog_index(index_address).value().trust.trust_id, last.trust.trust_id);

  control("PUT", "/catalog/index");
  ASSERT_TRUE(load_compact_catalog_index(fmt::format("https://{}{}", settings::web_host, index_path)));
  const auto refused = load_compact_catalog_index(index_address);
  ASSERT_FALSE(refused);
  EXPECT_TRUE(refused.error().message.starts_with("Catalog trust sequence went back"));
}

TEST_F(Catalog, OldAndNewResponsesMayArriveTogether) {
  for (int i = 0; i < 15; ++i) {
    ASSERT_TRUE(load_compact_catalog_index(index_address));
    const auto before = document(index_path);
    control("PUT", "/catalog/index");
    control("POST", "/switches",
            fmt::format(R"({{"path": {}, "text": {}, "times": 1}})", in_quotes(index_path), in_quotes(before)));
    const auto load = [] {
      const auto loaded = load_compact_catalog_index(index_address);
      EXPECT_TRUE(loaded) << loaded.error().message;
    };
    const std::jthread one(load), other(load);
  }
}

TEST_F(Catalog, KeepsTheIndexOfEachHost) {
  const auto other_address = fmt::format("https://{}{}", settings::web_host, index_path);
  control("DELETE", "/log");
  for (const auto& address : {index_address, other_address, index_address, other_address})
    EXPECT_TRUE(load_compact_catalog_index(address));
  std::vector<std::uint64_t> statuses;
  const auto log = control("GET", "/log");
  for (const auto& request : *log.if_array()) statuses.push_back(*request.find("status")->if_unsigned());
  EXPECT_EQ(statuses, (std::vector<std::uint64_t>{200, 200, 304, 304}));
}

TEST_F(Catalog, SaysWhereAQueuedItemMayGo) {
  const auto community = folder / "Microsoft Flight Simulator 2024/Packages/Community";
  fs::create_directories(community);
  const ScopedVariable roaming("APPDATA", folder.path().c_str());
  const Destination destination{"msfs-2024", compute_community_target_token("msfs-2024", community.string())};
  const auto site = fmt::format("https://{}/account", settings::web_host);
  const auto decide = [&](const Json& listed, std::string_view addon_version_id = {}) {
    QueuedPublication item{text_member(listed, "publicationId"), text_member(listed, "addonId"),
                           text_member(listed, "addonVersionId")};
    if (!addon_version_id.empty()) item.addon_version_id = addon_version_id;
    const auto decision = check_queue_item_in_compact_catalog(site, item, {destination});
    EXPECT_TRUE(decision) << decision.error().message;
    return decision.value_or(QueueCatalogDecision{});
  };

  const auto all = control("GET", "/catalog");
  std::map<std::string, Json> by_target;
  for (const auto& listed : *all.if_array()) {
    if (*listed.find("revoked")->if_bool()) by_target["revoked"] = listed;
    else by_target[fmt::format("{}", fmt::join(read_compatibility(listed).value(), " "))] = listed;
  }
  EXPECT_EQ(decide(by_target.at("msfs-2024-community")).destinations, std::vector{destination});
  EXPECT_EQ(decide(by_target.at("msfs-2020-community")).reason_code, "simulator_mismatch");
  EXPECT_EQ(decide(by_target.at("msfs-2020-community msfs-2024-community2024")).reason_code, "target_unavailable");
  EXPECT_EQ(decide(by_target.at("revoked")).reason_code, "addon_unavailable");
  EXPECT_EQ(decide(by_target.at("msfs-2024-community"), "another").reason_code, "addon_unavailable");
}

/// Everything that may stand in a signed document.
Json any_value(std::mt19937& random, int depth) {
  const auto below = [&](std::uint32_t n) { return random() % n; };
  const auto name = [&] {
    std::string text(1, static_cast<char>((below(2) ? 'a' : 'A') + below(26)));
    for (auto n = below(6); n > 0; --n) text += "abzABZ019"[below(9)];
    return text;
  };
  switch (below(depth > 4 ? 5 : 7)) {
    case 0:
      return {};
    case 1:
      return below(2) == 0;
    case 2:
      return Json::integer(static_cast<std::int64_t>((std::uint64_t{random()} << 21 | below(1 << 21))) *
                           (below(2) ? 1 : -1));
    case 3:
    case 4: {
      std::string text;
      for (auto n = below(12); n > 0; --n) {
        static constexpr std::string_view pieces[] = {"a",      "\"",     "\\",     "/",      "\b",         "\f", "\n",
                                                      "\r",     "\t",     "\x01",   "\x1f",   "\x7f",       "é",  "日",
                                                      "\u2028", "\uFEFF", "\uFFFF", "\u0085", "\U0001F6EB", "<",  " "};
        text += pieces[below(std::size(pieces))];
      }
      return text;
    }
    case 5: {
      Json::Array items(below(6));
      for (auto& item : items) item = any_value(random, depth + 1);
      return items;
    }
    default: {
      Json::Object members;
      for (auto n = below(8); n > 0; --n) members.push_back({name(), any_value(random, depth + 1)});
      return sorted_by_key(std::move(members));  // without repeated keys
    }
  }
}

TEST(CanonicalJson, CanonicalJsonAgreesWithTheService) {
  std::mt19937 random(20260115);
  for (int batch = 0; batch < 20; ++batch) {
    Json::Array documents(200);
    for (auto& item : documents) item = any_value(random, 0);
    const Json payload(std::move(documents));
    std::string text;
    write_json(text, payload);
    const auto signature = control("POST", "/signatures", "{\"payload\":" + text + "}");
    EXPECT_EQ(text_member(signature, "signedPayloadSha256"), sha256_lower_hex(canonical_json_bytes(payload).value()));
  }
}

}  // namespace
}  // namespace hub
