#include "base/command.hpp"

#include <algorithm>

#include "base/text.hpp"

namespace hub {
namespace {

struct CodeRule {
  std::string_view words, code;
};

// The first rule whose words occur anywhere in the message wins, even inside a file name: a code is only a hint.
constexpr CodeRule code_rules[]{
    {"attend encore son envoi", "receipt_pending"},
    {"attend sa confirmation", "receipt_pending"},
    {"cancel", "operation_cancelled"},
    {"signature", "trust_refused"},
    {"catalog trust", "trust_refused"},
    {"verified catalog", "trust_refused"},
    {"origin", "origin_refused"},
    {"https", "origin_refused"},
    {"download url", "origin_refused"},
    {"canonical manifest", "canonical_manifest_invalid"},
    {"release candidate manifest", "canonical_manifest_invalid"},
    {"manifest.json", "simulator_manifest_invalid"},
    {"layout.json", "simulator_manifest_invalid"},
    {"checksum", "integrity_mismatch"},
    {"sha-256", "integrity_mismatch"},
    {"space", "insufficient_disk_space"},
    {"disk", "insufficient_disk_space"},
    {"dependency", "dependency_blocked"},
    {"conflict", "conflict_blocked"},
    {"lock", "operation_locked"},
    {"another operation", "operation_locked"},
    {"zip", "archive_rejected"},
    {"archive", "archive_rejected"},
    {"rollback", "rollback_failed"},
    {"restore", "rollback_failed"},
};

}  // namespace

NativeCommandError classify_operation_error(std::string message) {
  if (message == "creator_catalog_not_committed")
    return {message,
            "Aucun catalogue n’est disponible pour le moment. Les nouvelles installations sont indisponibles."};
  const auto lowered = ascii_lower(message);
  const auto rule =
      std::ranges::find_if(code_rules, [&](const CodeRule& each) { return lowered.contains(each.words); });
  return {std::string(rule == std::end(code_rules) ? "native_operation_failed" : rule->code), std::move(message)};
}

}  // namespace hub
