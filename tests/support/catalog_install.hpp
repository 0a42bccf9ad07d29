#pragma once
// Installs add-ons of the local service's catalogue through hub-call, as the page would. Needs to run inside
// `service/with`, which also gives the tests a PID namespace of their own.
//
//   const InventedSimulator simulator;
//   HubCall hub;
//   publish_addon("my-test", "1.0.0");  // other tests may have spoiled the demonstration's add-ons
//   const auto request = catalog_request(hub, "my-test", simulator.token);
//   EXPECT_EQ(error_of(install_through(hub, request)), "");

#include "base/settings.hpp"
#include "install/commands.hpp"
#include "support/hub_call.hpp"
#include "support/service_control.hpp"

namespace hub {

inline const std::string catalog_index_address =
    fmt::format("https://{}/api/v2/creator/catalog-index.json", settings::api_host);

template <class Request>
std::string as_request(const Request& request) {
  return fmt::format(R"({{"request":{}}})", write_record(request));
}

/// Of an answer of hub-call: "code: message" for a coded error, else the plain message; empty after a success.
inline std::string error_of(std::string_view answer) {
  const auto parsed = parse_json(answer).value_or(Json::Object{{"error", "no answer"}});
  const auto* error = parsed.find("error");
  if (!error) return "";
  if (error->if_text()) return *error->if_text();
  return *error->find<std::string>("code") + ": " + *error->find<std::string>("message");
}
template <class T>
std::string error_of(const Result<T>& result) {
  return result ? "" : result.error().message;
}

/// A version of a small add-on for both simulators, whose one package is named as its slug. `members` replace its own,
/// as in service/world/.
inline std::string test_release(std::string_view slug, std::string_view version, std::string_view members) {
  return fmt::format(
      R"({{"slug":"{}","version":"{}","name":"Test add-on","author":"Tester","summary":"For a test.","fr":"Essai",)"
      R"("en":"Test","type":"scenery","size":20,"updatedAt":"2026-01-01T00:00:00Z","profile":"tvpkg-1",)"
      R"("targets":["msfs-2020-community","msfs-2024-community"],"pictures":[["dial","alpine","horizon","A dial"]]{}{}}})",
      slug, version, members.empty() ? "" : ",", members);
}
/// Publishes it, and answers the publication id.
inline std::string publish_addon(std::string_view slug, std::string_view version, std::string_view members = "") {
  return *control("POST", "/catalog/releases", test_release(slug, version, members)).find<std::string>("publicationId");
}
/// Offers it to reviewers, and answers the candidate id.
inline std::string offer_candidate(std::string_view slug, std::string_view version, std::string_view members = "") {
  return *control("POST", "/reviews/candidates", test_release(slug, version, members)).find<std::string>("candidateId");
}

/// The service's line for the newest version of an add-on: publicationId, addonId, addonVersionId, version and more.
inline Json catalog_line(std::string_view slug) {
  const auto catalog = control("GET", "/catalog");
  Json newest;
  for (const auto& line : *catalog.if_array())
    if (*line.find<std::string>("slug") == slug) newest = line;
  return newest;
}

/// What the call answers; throws when it is refused.
inline Json answer_to(HubCall& hub, std::string_view command, const auto& request) {
  const auto answer = hub.call(command, as_request(request));
  if (const auto error = error_of(answer); !error.empty()) throw std::runtime_error(error);
  return *parse_json(answer)->find("ok");
}

/// Lets the Hub load the signed index, and answers its trust id.
inline std::string load_catalog(HubCall& hub) {
  const auto index = answer_to(hub, "fetch_creator_catalog_index", std::vector{catalog_index_address});
  return *index.find("trust")->find<std::string>("trustId");
}

/// The request for the newest version of an add-on, from its signed publication.
inline InstallAddonRequest catalog_request(HubCall& hub, std::string_view slug, const std::string& target_token) {
  const auto text = [](const Json& object, std::string_view key) { return *object.find<std::string>(key); };
  const auto line = catalog_line(slug);
  const auto trust_id = load_catalog(hub);
  const auto fetched = answer_to(hub, "fetch_creator_publication", std::vector{trust_id, text(line, "publicationId")});
  const auto payload = *parse_json(text(fetched, "publicationJson")).value().find("signedPayload");
  const auto& installation = *payload.find("installation");
  const auto* mappings = installation.find<Json::Array>("packageMappings");
  return {.addon_id = text(line, "addonId"),
          .name = text(line, "name"),
          .version = text(line, "version"),
          .author = "Tester",
          .package_name = mappings ? text(mappings->front(), "destination") : text(installation, "rootFolder"),
          .checksum = "sha256-" + text(payload, "packageSha256"),
          .download_url = text(*payload.find("publishedArtifact"), "publicUrl"),
          .sha256 = text(payload, "packageSha256"),
          .format_version = text(line, "packageProfile"),
          .catalog_trust_id = trust_id,
          .target_token = target_token};
}

inline bool is_bundle(const InstallAddonRequest& request) {
  return request.format_version.value_or("").ends_with("-2");
}
inline std::string_view install_command(const InstallAddonRequest& request) {
  return is_bundle(request) ? "install_addon_bundle" : "install_addon_package";
}

/// These choose the command by the profile, and return hub-call's answer.
inline std::string install_through(HubCall& hub, const InstallAddonRequest& request) {
  return hub.call(install_command(request), as_request(request));
}
inline std::string uninstall_through(HubCall& hub, const InstallAddonRequest& request) {
  return hub.call(is_bundle(request) ? "uninstall_addon_bundle" : "uninstall_addon_package",
                  as_request(UninstallAddonRequest{{}, request.package_name, request.target_token}));
}

/// A process that the Hub takes for a running simulator, as Wine would show it. MSFS 2024 also runs under the default
/// name; "FlightSimulator2024.exe" is that simulator alone.
class StandInSimulator : public BackgroundProgram {
 public:
  explicit StandInSimulator(const char* name = "FlightSimulator.exe") : BackgroundProgram("/bin/sleep", {name, "600"}) {
    const auto arguments = fmt::format("/proc/{}/cmdline", id());
    while (!read_file(arguments, 4096).value_or(name).starts_with(name)) std::this_thread::yield();
  }
};

}  // namespace hub
