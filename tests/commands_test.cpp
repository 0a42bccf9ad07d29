#include <algorithm>

#include <gtest/gtest.h>

#include "shell/dispatcher.hpp"
#include "support/hub_call.hpp"

namespace hub {
namespace {

TEST(Commands, AllHaveTheirRow) {
  const auto commands = all_commands();
  EXPECT_EQ(commands.size(), 54u);
  EXPECT_EQ(std::ranges::count(commands, true, &Command::in_order), 14);
  EXPECT_EQ(std::ranges::count(commands, true, &Command::holds_off_update), 14);
  EXPECT_EQ(std::ranges::count(commands, true, &Command::coded_errors), 11);
  for (const std::string_view name : {"fetch_creator_catalog_index",
                                      "fetch_creator_publication",
                                      "fetch_creator_catalog",
                                      "verify_catalog_document",
                                      "record_deep_link_processed",
                                      "open_addon_description_link",
                                      "check_verified_hub_update",
                                      "prepare_verified_hub_update",
                                      "inspect_verified_hub_update",
                                      "reveal_verified_hub_update",
                                      "launch_verified_hub_update",
                                      "install_addon_package",
                                      "install_addon_bundle",
                                      "cancel_install_operation",
                                      "set_download_paused",
                                      "adopt_existing_addon",
                                      "uninstall_addon_package",
                                      "uninstall_addon_bundle",
                                      "get_installed_addons",
                                      "quarantine_community_folder",
                                      "scan_community_folder",
                                      "detect_msfs_community_folders",
                                      "reveal_community_folder",
                                      "inspect_install_prerequisites",
                                      "list_addon_documentation",
                                      "open_addon_documentation",
                                      "reveal_addon_documentation",
                                      "test_reviewer_candidate",
                                      "abandon_reviewer_candidate",
                                      "get_reviewer_candidate_resume_state",
                                      "get_hub_reviewer_candidates",
                                      "get_hub_reviewer_candidate_image",
                                      "begin_hub_pairing",
                                      "poll_hub_pairing",
                                      "cancel_hub_pairing",
                                      "open_hub_pairing_browser",
                                      "open_hub_korva_browser",
                                      "get_hub_account_status",
                                      "disconnect_hub_account",
                                      "sync_hub_installations",
                                      "get_saved_addons",
                                      "set_saved_addon",
                                      "get_hub_install_queue",
                                      "claim_hub_install_queue",
                                      "update_hub_install_queue",
                                      "check_hub_install_queue_target",
                                      "preview_hub_install_queue_targets",
                                      "set_hub_install_queue_preferences",
                                      "get_download_cache_status",
                                      "clear_download_cache",
                                      "prune_download_cache",
                                      "get_hub_installer_cache_status",
                                      "clear_hub_installer_cache",
                                      "clear_hub_installer_partial_downloads"})
    EXPECT_TRUE(std::ranges::count(commands, name, &Command::name) == 1) << name;
}

TEST(Commands, TellWhatIsWrongWithTheirArguments) {
  const std::string texts = R"("a","","","","","")",
                    fifteen = "null,null," + texts + ",null,null,[],null,null,null,null";
  const std::string twelve = R"("1","2","3","4","5","6","7",null,null,"10","11",12)";
  struct Case {
    std::string_view command;
    std::string arguments;
    std::string_view key, reason;
  };
  HubCall hub({"--no-start"});
  for (const auto& [command, arguments, key, reason] : std::initializer_list<Case>{
           {"install_addon_package", "{}", "request", "command install_addon_package missing required key request"},
           {"install_addon_package", "7", "request", "command install_addon_package missing required key request"},
           {"install_addon_package", R"({"request":5})", "request",
            "invalid type: integer `5`, expected struct InstallAddonRequest"},
           {"install_addon_package", R"({"request":{"name":"a"}})", "request", "missing field `addonId`"},
           {"install_addon_package", R"({"request":{"AddonId":"a"}})", "request", "missing field `addonId`"},
           {"install_addon_package", R"({"request":{"version":5,"author":-1.5}})", "request",
            "invalid type: floating point `-1.5`, expected a string"},
           {"install_addon_package", R"({"request":{"author":null,"requiredFiles":"a\"b"}})", "request",
            "invalid type: null, expected a string"},
           {"install_addon_package", R"({"request":{"requiredFiles":"a\"b"}})", "request",
            R"(invalid type: string "a\"b", expected a sequence)"},
           {"install_addon_package", R"({"request":{"requiredFiles":["a",true]}})", "request",
            "invalid type: boolean `true`, expected a string"},
           {"install_addon_package", R"({"request":[]})", "request",
            "invalid length 1, expected struct InstallAddonRequest with 15 elements"},
           {"install_addon_package", R"({"request":[null]})", "request",
            "invalid length 1, expected struct InstallAddonRequest with 15 elements"},
           {"install_addon_package", R"({"request":[null,null,)" + texts + "]}", "request",
            "invalid length 8, expected struct InstallAddonRequest with 15 elements"},
           {"install_addon_package", R"({"request":[)" + fifteen + ",1]}", "request",
            "invalid length 16, expected fewer elements in array"},
           {"cancel_install_operation", R"({"request":[]})", "request",
            "invalid length 0, expected struct CancelInstallRequest with 1 element"},
           {"set_download_paused", R"({"request":{"operationId":"a","paused":1}})", "request",
            "invalid type: integer `1`, expected a boolean"},
           {"fetch_creator_publication", R"({"request":{"catalogTrustId":"a","publicationId":"b","x":1}})", "request",
            "unknown field `x`, expected `catalogTrustId` or `publicationId`"},
           {"abandon_reviewer_candidate", R"({"request":{"x":1}})", "request",
            "unknown field `x`, expected `candidateId` or `discardsReceipt`"},
           {"test_reviewer_candidate", R"({"request":["a","b","c","d"]})", "request",
            "invalid length 4, expected struct TestReviewerCandidateRequest with 6 elements"},
           {"test_reviewer_candidate", R"({"request":["a","b","c","d","e",null]})", "request",
            "invalid type: null, expected a boolean"},
           {"get_reviewer_candidate_resume_state", R"({"request":[)" + twelve + "]}", "request",
            "invalid length 12, expected fewer elements in array"},
           {"prune_download_cache", R"({"request":{"maxBytes":-1}})", "request",
            "invalid value: integer `-1`, expected u64"},
           {"scan_community_folder", R"({"request":{"packages":[{"addonId":"a","packageName":"b"}]}})", "request",
            "missing field `requiredFiles`"},
           {"scan_community_folder", R"({"request":["token"]})", "request",
            "invalid length 1, expected struct ScanCommunityRequest with 2 elements"},
           {"set_hub_install_queue_preferences", R"({"request":{"targets":[{"simulatorId":"a"}]}})", "request",
            "missing field `targetToken`"},
           {"set_saved_addon", "{}", "addonId", "command set_saved_addon missing required key addonId"},
           {"claim_hub_install_queue", R"({"id":"a","targetTokens":"b"})", "targetTokens",
            R"(invalid type: string "b", expected a sequence)"},
           {"get_hub_reviewer_candidate_image", R"({"request":{"candidateId":"a","screenshotId":"b"}})", "candidateId",
            "command get_hub_reviewer_candidate_image missing required key candidateId"}}) {
    const auto answer = parse_json(hub.call(command, arguments));
    ASSERT_TRUE(answer) << arguments;
    const auto* error = answer->find("error");
    ASSERT_TRUE(error && error->if_text()) << arguments;
    EXPECT_EQ(*error->if_text(), fmt::format("invalid args `{}` for command `{}`: {}", key, command, reason));
  }
  for (const std::string name : {"get_installed_addon", "Get_installed_addons", "get_installed_addons ", ""})
    EXPECT_EQ(hub.call(name), R"({"error":"Command )" + name + R"( not found"})");
  EXPECT_EQ(hub.end(), 0);
}

}  // namespace
}  // namespace hub
