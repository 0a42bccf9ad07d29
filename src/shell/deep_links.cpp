#include "shell/deep_links.hpp"

#include <algorithm>
#include <ranges>

#include "base/text.hpp"
#include "base/time.hpp"
#include "operations/support_log.hpp"
#include "platform/user_folders.hpp"

namespace hub {
namespace {

constexpr std::string_view scheme = "talvena-hub:";

constexpr std::size_t max_entries = 8;

// The log holds nothing that a link's author controls.
Json entry(std::string_view action, std::string_view severity, std::string_view status) {
  return Json::Object{
      {"action", known_word(action, {"open", "install", "update", "repair", "uninstall", "review", "invalide"})},
      {"severity", known_word(severity, {"ok", "warning", "error"})},
      {"statusLabel", known_word(status, {"Invalide", "Identité refusée", "Catalogue indisponible", "Catalogue ouvert",
                                          "En attente", "Addon absent", "Demande recue", "Fiche ouverte"})}};
}

std::string_view classify_deep_link_action(std::string_view link) {
  if (!link.starts_with(scheme)) return "open";
  link.remove_prefix(scheme.size());
  if (link.starts_with("//")) link.remove_prefix(2);
  const auto action = link.substr(0, link.find_first_of("/?"));
  return action.empty() ? "open" : action == "invalide" ? "unknown" : action;
}

Result<void> append_deep_link_diagnostic(std::string_view source, std::uint64_t count, Json::Array entries) {
  TRY(const auto folder, resolve_diagnostics_folder());
  return append_support_log_line(folder / "deep-link-handoffs-v2.jsonl", "deep-link-handoffs.jsonl",
                                 Json::Object{{"schemaVersion", "talvena-deep-link-diagnostics-2"},
                                              {"receivedAt", now_rfc3339()},
                                              {"source", source},
                                              {"urlCount", std::min<std::uint64_t>(count, 1024)},
                                              {"entriesTruncated", count > max_entries},
                                              {"entries", std::move(entries)}});
}

}  // namespace

std::vector<std::string> collect_deep_link_arguments(const std::vector<std::string>& arguments) {
  std::vector<std::string> links;
  for (const auto& argument : arguments)
    if (const auto text = trim_white_space(argument);
        ascii_case_insensitive_equals(text.substr(0, scheme.size()), scheme))
      links.emplace_back(text);
  return links;
}

std::optional<std::string> opening_link(const std::vector<std::string>& arguments) {
  if (arguments.size() != 2) return {};
  const auto links = collect_deep_link_arguments({arguments[1]});
  return links.empty() ? std::nullopt : std::optional(links.front());
}

Result<void> record_second_instance_handoff(const std::vector<std::string>& links) {
  if (links.empty()) return {};
  Json::Array entries;
  for (const auto& link : links | std::views::take(max_entries))
    entries.push_back(entry(classify_deep_link_action(link), {}, {}));
  return append_deep_link_diagnostic("single-instance", links.size(), std::move(entries));
}

Result<void> record_deep_link_processed(const DeepLinkDiagnosticRequest& outcome) {
  return append_deep_link_diagnostic("frontend", 1, {entry(outcome.action, outcome.severity, outcome.status_label)});
}

}  // namespace hub
