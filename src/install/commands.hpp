#pragma once
// The commands of this layer, and what the page sends to install, pause, cancel, adopt and remove add-ons.

#include "base/command.hpp"

namespace hub {

/// Only names what to install: what may be installed is read from the signed catalogue.
struct InstallAddonRequest {
  std::optional<std::string> queue_item_id;  // of the shared install list
  std::optional<std::string> operation_id;
  std::string addon_id;
  std::string name;
  std::string version;
  std::string author;
  std::string package_name;
  std::string checksum;
  std::optional<std::string> download_url;
  std::optional<std::string> sha256;
  std::optional<std::vector<std::string>> required_files;
  std::optional<std::string> format_version;  // the package profile
  std::optional<std::string> catalog_trust_id;
  std::optional<std::string> target_simulator_id;
  std::optional<std::string> target_token;
  std::string target_path;  // never the page's: the Community folder that the token stands for
  static constexpr RecordRules rules = {.array_form = true, .may_be_missing = {"queue_item_id"}};
};
BOOST_DESCRIBE_STRUCT(InstallAddonRequest, (),
                      (queue_item_id, operation_id, addon_id, name, version, author, package_name, checksum,
                       download_url, sha256, required_files, format_version, catalog_trust_id, target_simulator_id,
                       target_token))

struct CancelInstallRequest {
  std::string operation_id;
  static constexpr RecordRules rules = request_rules;
};
BOOST_DESCRIBE_STRUCT(CancelInstallRequest, (), (operation_id))

struct SetDownloadPausedRequest {
  std::string operation_id;
  bool paused = false;
  static constexpr RecordRules rules = request_rules;
};
BOOST_DESCRIBE_STRUCT(SetDownloadPausedRequest, (), (operation_id, paused))

struct AdoptAddonRequest {
  std::string addon_id;
  std::string name;
  std::string version;
  std::string author;
  std::string package_name;
  std::string checksum;
  std::optional<std::string> catalog_trust_id;
  std::optional<std::string> download_url;
  std::optional<std::string> package_profile;
  std::optional<std::string> target_simulator_id;
  std::optional<std::string> target_token;
  static constexpr RecordRules rules = request_rules;
};
BOOST_DESCRIBE_STRUCT(AdoptAddonRequest, (),
                      (addon_id, name, version, author, package_name, checksum, catalog_trust_id, download_url,
                       package_profile, target_simulator_id, target_token))

struct UninstallAddonRequest {
  std::optional<std::string> installation_id;
  std::string package_name;
  std::optional<std::string> target_token;
  static constexpr RecordRules rules = request_rules;
};
BOOST_DESCRIBE_STRUCT(UninstallAddonRequest, (), (installation_id, package_name, target_token))

struct InspectInstallPrerequisitesRequest {
  std::string catalog_trust_id;
  std::string publication_id;
  std::string addon_id;
  std::string addon_version_id;
  std::string target_token;
  static constexpr RecordRules rules = closed_request_rules;
};
BOOST_DESCRIBE_STRUCT(InspectInstallPrerequisitesRequest, (),
                      (catalog_trust_id, publication_id, addon_id, addon_version_id, target_token))

std::vector<Command> install_commands();

}  // namespace hub
