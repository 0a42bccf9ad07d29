// The Hub's own update through hub-call, which is installed as the Hub here. Shell scripts stand in for the installer.

#include <gmock/gmock.h>

#include "hub_update/application_lock.hpp"
#include "platform/user_folders.hpp"
#include "support/catalog_install.hpp"
#include "support/ordinary_user.hpp"

namespace hub {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

const std::string publication_path = "/media/talvena-hub/updates/production.json",
                  installer_name = "Talvena-Hub-9.0.0-x64-setup.exe",
                  installer_path = "/media/com_talvena_hub/downloads/" + installer_name,
                  prepare_request = R"({"request":{"operationId":"update-1"}})";
const std::string not_newer = "Le Hub utilise déjà cette version ou une version plus récente.",
                  unavailable = "Le fichier de mise à jour est indisponible ou utilisé par un autre programme.";

class HubUpdate : public testing::Test {
 protected:
  HubUpdate() { offer("exit 0"); }
  ~HubUpdate() override {
    control("DELETE", "/switches");
    control("PUT", "/update", fmt::format(R"({{"version":"{}"}})", settings::version));
  }

  /// Publishes version 9.0.0 with this script as its installer; `members` go to PUT /update.
  void offer(const std::string& commands, std::string_view members = "") {
    script = "#!/bin/sh\n" + commands + '\n';
    put_file(home / "offered", script);
    control("DELETE", "/switches");
    control("DELETE", "/log");
    control("PUT", "/update",
            fmt::format(R"({{"version":"9.0.0","installerFile":"{}"{}{}}})", (home / "offered").string(),
                        members.empty() ? "" : ",", members));
  }
  fs::path release_folder() const { return cache / sha256_lower_hex(script); }
  fs::path installer() const { return release_folder() / installer_name; }

  std::vector<std::string> cached_files() const {
    std::vector<std::string> names;
    if (is_present(cache))
      for (const auto& entry : fs::recursive_directory_iterator(cache))
        if (!entry.is_directory()) names.push_back(entry.path().filename());
    return names;
  }
  std::string prepare(HubCall& hub) const { return error_of(hub.call("prepare_verified_hub_update", prepare_request)); }
  std::string launch(HubCall& hub) const { return error_of(hub.call("launch_verified_hub_update")); }

  HubCall installed_hub() const {
    fs::create_directories(program.parent_path());
    fs::copy_file(HubCall::built_program(), program, fs::copy_options::skip_existing);
    return HubCall({"--no-start"}, program);
  }
  /// The command by which an installer puts a Hub 9.0.0 in place.
  std::string install_newer_hub() const {
    auto bytes = read_file(HubCall::built_program(), 1 << 30).value();
    const auto note = bytes.find(fmt::format("Talvena{}{}", '\0', settings::version));
    bytes.replace(note + 8, 8, std::string("9.0.0\0\0\0", 8));
    put_file(home / "newer", bytes);
    fs::permissions(home / "newer", fs::perms::owner_all);
    return fmt::format(R"([ "$*" = "/S /UPDATE" ] && mv '{}' '{}')", (home / "newer").string(), program.string());
  }

  /// Null until the helper has written it.
  Json record() const {
    for (const auto& name : cached_files())
      if (name.starts_with("result-") && name.ends_with(".json"))
        return parse_json(read_file(release_folder() / name, 4096).value_or("null")).value();
    return {};
  }
  /// Waits for the helper's end, and answers the members of its record that tell how it went.
  std::string outcome() const {
    if (!eventually([&] { return record().find("outcome"); })) return "no outcome";
    const auto found = record();
    Json::Array values;
    for (const auto* key : {"outcome", "stage", "installerExitCode", "observedVersion", "relaunchStarted"})
      values.push_back(*found.find(key));
    return write_record(values);
  }

  const TemporaryFolder home;
  const ScopedVariable local{"LOCALAPPDATA", (home / "local data").c_str()},
      roaming{"APPDATA", (home / "roaming").c_str()};
  const fs::path cache = signed_update_cache_root().value(), program = resolve_program_folder().value() / "talvena-hub";
  std::string script;
};

TEST_F(HubUpdate, OnlyANewerVersionIsOffered) {
  HubCall hub({"--no-start"});
  for (const std::string_view version : {std::string_view("1.0.100"), settings::version, std::string_view("1.0.9")}) {
    SCOPED_TRACE(version);
    control("PUT", "/update", fmt::format(R"({{"version":"{}"}})", version));
    const bool newer = version == "1.0.100";
    const auto check = hub.value("check_verified_hub_update");
    EXPECT_EQ(*check.find("updateAvailable"), Json(newer));
    EXPECT_EQ(*check.find("message"), Json(newer ? "La version 1.0.100 est disponible." : "Votre Hub est à jour."));
    EXPECT_EQ(prepare(hub), newer ? "" : not_newer);
    if (!newer) {
      EXPECT_EQ(launch(hub), not_newer);
    }
  }
}

TEST_F(HubUpdate, RefusesPublicationsThatCannotBeTrusted) {
  const auto dates = [](int published_days, int expires_days) {
    const auto at = [start = now()](int days) { return format_rfc3339(start + std::chrono::days(days)); };
    return fmt::format(R"("payload":{{"publishedAt":"{}","expiresAt":"{}"}})", at(published_days), at(expires_days));
  };
  const auto installer_with = [](std::string_view member) {
    return fmt::format(R"("payload":{{"installer":{{{}}}}})", member);
  };
  const auto url = [&](const std::string& address) { return installer_with("\"downloadUrl\":\"" + address + '"'); };
  const auto web = fmt::format("https://{}", settings::web_host),
             our_key = fmt::format(R"(,"signature":{{"keyId":"{}"}})", settings::update_key_id);
  const std::string untrusted = "Hub update signature contract is not trusted.",
                    forged = "Hub update signature verification failed.",
                    expired = "The signed Hub update publication has expired or has invalid dates.",
                    outside = "Hub update URL is outside the pinned release origin.",
                    wrong_path = "Hub installer path does not match its signed release identity.",
                    wrong_size = "Invalid signed Hub installer size or checksum.";
  const struct {
    std::string offered, answer, error;
  } cases[] = {
      {R"("key":"catalog")", "", untrusted},
      {R"("key":"catalog")" + our_key, "", forged},
      {R"("key":"stranger")" + our_key, "", forged},
      {R"("signature":{"algorithm":"ed25519"})", "", untrusted},
      {R"("signature":{"signedPayloadSha256":"altered"})", "", "Hub update payload checksum is invalid."},
      {R"("signature":{"value":"AAAA"})", "", "Invalid update signature"},
      {R"("signature":{"extra":1})", "", "Invalid Hub update envelope."},
      {R"("payload":{"extra":1})", "", "Invalid signed Hub release."},
      {R"("payload":{"channel":"beta"})", "", "Hub release identity, channel or platform is incompatible."},
      {R"("payload":{"version":"9.0.0/.."})", "", "Invalid Hub release version."},
      {R"("payload":{"expiresAt":"soon"})", "", "Invalid expiry date"},
      {dates(-2, -1), "", expired},
      {dates(1, 2), "", expired},
      {dates(-1, 185), "", expired},
      {installer_with(R"("sizeBytes":0)"), "", wrong_size},
      {installer_with(R"("sizeBytes":536870913)"), "", wrong_size},
      {installer_with(R"("sha256":"../elsewhere")"), "", wrong_size},
      {installer_with(R"("fileName":"../talvena-hub")"), "", wrong_path},
      {url(web + "/" + installer_name), "", wrong_path},
      {url(fmt::format("https://{}{}", settings::packages_host, installer_path)), "", outside},
      {url(web + ":443" + installer_path), "", outside},
      {url(web + installer_path + '?'), "", outside},
      {url(web + "/x/.." + installer_path), "", outside},
      {url("nothing"), "", "Invalid Hub update URL."},
      {"", R"("bytes":65537)", "Hub update manifest is too large."},
      {"", R"("base64":"/w==")", "Hub update manifest is not UTF-8"},
      {"", R"("cutAfter":10)", "Unable to read the Hub update publication."},
      {"", R"("redirect":")" + web + installer_path + '"', "Hub update service returned HTTP 302."},
  };
  HubCall hub({"--no-start"});
  for (const auto& row : cases) {
    SCOPED_TRACE(row.offered + row.answer);
    offer("exit 0", row.offered);
    if (!row.answer.empty()) change_answers(publication_path, row.answer);
    EXPECT_EQ(prepare(hub), row.error);
    EXPECT_THAT(requests_to(installer_path), IsEmpty());
  }
  EXPECT_FALSE(is_present(cache));
}

TEST_F(HubUpdate, KeepsNothingOfAnInstallerThatDiffersFromWhatWasSigned) {
  const auto sent = [](std::size_t size) { return fmt::format(R"("bytes":{},"contentLength":null)", size); };
  const std::string differs = "Le fichier reçu ne correspond pas à la publication signée Talvena.";
  const std::pair<std::string, std::string> cases[] = {
      {sent(script.size() + 1), "Hub installer exceeds its signed size."},
      {sent(script.size() - 1), differs},
      {sent(script.size()), differs},
      {R"("bytes":1000)", "Hub installer HTTP size differs from its signed publication."},
      {R"("cutAfter":5)", "Le téléchargement de la mise à jour a été interrompu."},
      {R"("redirect":"https://example.com/")", "Hub installer returned HTTP 302."},
  };
  HubCall hub({"--no-start"});
  for (const auto& [answer, error] : cases) {
    change_answers(installer_path, answer);
    EXPECT_EQ(prepare(hub), error) << answer;
    EXPECT_THAT(cached_files(), IsEmpty()) << answer;
  }
}

TEST_F(HubUpdate, ACachedInstallerIsHashedAndNotFetchedAgain) {
  HubCall hub({"--no-start"});
  const auto is_hit = [&](std::string_view command) {
    const auto answer = hub.value(command, prepare_request);
    return answer.is_null() ? Json() : *answer.find("cacheHit");
  };
  EXPECT_EQ(is_hit("inspect_verified_hub_update"), Json());
  EXPECT_EQ(error_of(hub.call("reveal_verified_hub_update")), unavailable);
  EXPECT_EQ(is_hit("prepare_verified_hub_update"), Json(false));
  EXPECT_EQ(is_hit("prepare_verified_hub_update"), Json(true));
  EXPECT_EQ(is_hit("inspect_verified_hub_update"), Json(true));
  EXPECT_EQ(requests_to(installer_path).size(), 1u);

  put_file(installer(), std::string(script.size(), 'x'));
  EXPECT_EQ(is_hit("inspect_verified_hub_update"), Json());
  EXPECT_EQ(is_hit("prepare_verified_hub_update"), Json(false));
  EXPECT_EQ(read_file(installer(), 100).value(), script);
}

TEST_F(HubUpdate, ARunningDownloadBlocksTheLaunchAndNeverBearsTheInstallersName) {
  change_answers(installer_path, R"("chunkSize":1,"chunkDelay":5000)");
  auto hub = installed_hub();
  const auto start_download = [&] {
    const int call = hub.send("prepare_verified_hub_update", prepare_request);
    EXPECT_TRUE(eventually([&] { return !cached_files().empty(); }));
    return call;
  };
  const int first = start_download();
  EXPECT_EQ(launch(hub), "Attendez la fin des opérations en cours avant de mettre à jour le Hub.");
  EXPECT_EQ(error_of(hub.call("cancel_install_operation", prepare_request)), "");
  EXPECT_EQ(error_of(hub.answer_to(first)), "Operation cancelled by user.");
  EXPECT_THAT(cached_files(), IsEmpty());

  start_download();
  kill(hub.process(), SIGKILL);
  hub.end();
  EXPECT_THAT(cached_files(), ElementsAre(testing::EndsWith(".download")));
}

TEST_F(HubUpdate, AFullDiskIsReported) {
  as_ordinary_user([&] {
    SmallDisk disk(cache);
    disk.fill();
    HubCall hub({"--no-start"});
    EXPECT_EQ(prepare(hub), "Espace insuffisant pour préparer la mise à jour.");
    EXPECT_THAT(cached_files(), IsEmpty());
  });
}

TEST_F(HubUpdate, ARefusedLaunchRunsNothingAndLeavesTheHubUsable) {
  const std::pair<std::function<void()>, std::string> cases[] = {
      {[&] { put_file(installer(), script + ' '); },
       "L’intégrité de la mise à jour n’a pas pu être confirmée. Téléchargez-la à nouveau."},
      {[&] { fs::create_hard_link(installer(), home / "link"); }, "Linked Hub installers are refused."},
      {[&] {
         fs::remove(installer());
         fs::create_symlink(home / "offered", installer());
       },
       "Hub installer must be a regular file."},
      {[&] { offer("exit 1"); }, unavailable},
      // The helper's own fetch fails, so it ends before its ready line.
      {[&] { change_answers(publication_path, R"("skip":1,"times":1,"status":503)"); },
       "La préparation du redémarrage a échoué. Le Hub reste ouvert."},
  };
  auto hub = installed_hub();
  for (const auto& [spoil, error] : cases) {
    fs::remove_all(cache);
    ASSERT_EQ(prepare(hub), "");
    spoil();
    EXPECT_EQ(launch(hub), error);
    EXPECT_EQ(record(), Json());
    EXPECT_EQ(error_of(hub.call("get_installed_addons")), "") << "the gate is open again";
  }
  HubCall from_the_build_folder({"--no-start"});
  EXPECT_EQ(launch(from_the_build_folder), "Cette version du Hub se met à jour avec un nouvel installateur Talvena.");
}

TEST_F(HubUpdate, TheHelperServesOnlyTheHubThatItIsACopyOf) {
  HubCall hub({"--no-start"});
  ASSERT_EQ(prepare(hub), "");
  fs::copy_file("/bin/sh", home / "talvena-hub");
  const auto started_by = [&](const fs::path& shell, std::string_view parent_id) {
    const auto command =
        fmt::format(R"('{}' -c '"{}" --talvena-verified-update-helper {} {}; true' >'{}' 2>&1)", shell.string(),
                    HubCall::built_program().string(), parent_id, sha256_lower_hex(script), (home / "output").string());
    EXPECT_EQ(std::system(command.c_str()), 0);
    return read_file(home / "output", 4096).value();
  };
  EXPECT_EQ(started_by("/bin/sh", std::to_string(hub.process())),
            "Update helper was not started by the expected Hub process\n");
  EXPECT_EQ(started_by("/bin/sh", "$$"), "Unexpected update parent application\n");
  EXPECT_EQ(started_by(home / "talvena-hub", "+$$"), "Update helper does not match its parent Hub\n");
  EXPECT_EQ(started_by("/bin/sh", "4294967296"), "");
  EXPECT_THAT(cached_files(), ElementsAre(installer_name));
}

TEST_F(HubUpdate, AFailedInstallationIsRecordedAndTheOldHubReturns) {
  const struct {
    std::string installer;
    bool another_hub_runs;
    std::string record, reason;
  } cases[] = {
      {R"(printf 'No room: \351' >&2; exit 7)", false, R"(["failed","installing",7,null,true])",
       "successfully: No room: \uFFFD"},
      {"kill -9 $$", false, R"(["failed","installing",null,null,true])", "Ended by signal 9"},
      {"exit 0", false, fmt::format(R"(["failed","verifying-installed-version",0,"{}",true])", settings::version),
       "does not match the signed update"},
      {"exit 1", true, R"(["failed","acquiring-restart-lock",null,null,true])",
       "une autre instance est encore ouverte."},
  };
  for (const auto& row : cases) {
    offer(row.installer);
    auto hub = installed_hub();
    ASSERT_EQ(prepare(hub), "");
    const auto lock = row.another_hub_runs ? acquire_application_lock(LockMode::shared) : fail("none");
    hub.send("launch_verified_hub_update");
    EXPECT_EQ(outcome(), row.record);
    EXPECT_EQ(hub.end(), 0);
    const auto told = *installed_hub().value("check_verified_hub_update").find("failedUpdate");
    EXPECT_EQ(*told.find("version"), Json("9.0.0"));
    EXPECT_THAT(*told.find<std::string>("reason"), testing::EndsWith(row.reason));
    fs::remove_all(release_folder());
  }
}

TEST_F(HubUpdate, TheVerifiedFileRunsEvenIfAnotherTakesItsName) {
  offer(install_newer_hub());
  auto hub = installed_hub();
  ASSERT_EQ(prepare(hub), "");
  // The Hub is stopped while the helper fetches the publication, so that the helper must wait for its end.
  change_answers(publication_path, R"("skip":1,"hold":true)");
  hub.send("launch_verified_hub_update");
  ASSERT_TRUE(eventually([] { return requests_to(publication_path).size() == 3; }));
  kill(hub.process(), SIGSTOP);
  control("DELETE", "/switches");
  EXPECT_TRUE(eventually([&] { return !record().is_null(); }));
  put_file(home / "other", "#!/bin/sh\nexit 66\n");
  fs::permissions(home / "other", fs::perms::owner_all);
  fs::rename(home / "other", installer());
  kill(hub.process(), SIGCONT);
  EXPECT_EQ(outcome(), R"(["completed","relaunching",0,"9.0.0",true])");
  const auto check = installed_hub().value("check_verified_hub_update");
  EXPECT_EQ(*check.find("updateAvailable"), Json(false));
  EXPECT_EQ(*check.find("failedUpdate"), Json());
}

}  // namespace
}  // namespace hub
