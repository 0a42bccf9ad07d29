#pragma once
// A reviewer's test in this process, with a made-up ticket and no network. It belongs into a service test, for the PID
// namespace: every phase looks for a running simulator.

#include "candidates/candidate_guard.hpp"
#include "candidates/private_cache.hpp"
#include "reviewer/finalize.hpp"
#include "reviewer/prepare.hpp"
#include "reviewer/private_package.hpp"
#include "reviewer/repair.hpp"
#include "reviewer/resume.hpp"
#include "reviewer/simulator_evidence.hpp"
#include "reviewer/test_run.hpp"
#include "reviewer/uninstall.hpp"
#include "shell/start_up.hpp"
#include "support/catalog_install.hpp"
#include "support/install_examples.hpp"

namespace hub {

inline std::string review_uuid(int number) { return fmt::format("20000000-0000-4000-8000-{:012}", number); }

template <class T>
Result<void> outcome(Result<T> result) {
  TRY(std::move(result));
  return {};
}

/// Every byte in and beside Community but for the quarantine, the registry's records and the manuals.
inline Files picture_of(const fs::path& community) {
  auto files = everything_in(community.parent_path());
  std::erase_if(files, [](const auto& file) { return file.first.starts_with("_talvena-quarantine"); });
  for (auto registry = read_native_registry().value(); const auto& entry : registry.document.entries)
    files["record " + entry.package_name] = write_record(entry);
  if (const auto manuals = documentation_root_folder().value(); is_present(manuals))
    for (const auto& [path, content] : everything_in(manuals))
      if (!path.starts_with('.') && content != "(folder)") files["manual " + path] = content;
  return files;
}

/// A candidate with its ticket, and the published version that it updates, if any.
class Review {
 public:
  explicit Review(const TestPackage& candidate, std::optional<TestPackage> published = {}, int number = 1)
      : id(review_uuid(number)), published_(std::move(published)) {
    auto manifest = candidate.manifest();
    const auto profile = *parse_json(candidate.installation)->find<std::string>("profile");
    manifest.replace(0, manifest.find(R"("addonId")"),
                     fmt::format(R"({{"schemaVersion":"release-candidate-manifest-{0}","candidateId":"{1}",
                       "manifestArtifactId":"{1}","submissionId":"{1}","revisionId":"{1}",
                       "packageIdentity":{{"author":"Somebody","addonVersionId":"{1}",)",
                                 profile.back(), id));
    auto entries = candidate.entries;
    entries.push_back({std::string(canonical_manifest_name), manifest});
    archive_ = make_zip(entries);
    ticket.candidate_id = ticket.submission_id = ticket.revision_id = ticket.artifact_id = id;
    ticket.manifest_artifact_id = ticket.native_run_id = id;
    ticket.addon = {candidate.identity.addon_id, id, "Example", candidate.identity.version};
    ticket.profile = profile;
    ticket.sha256 = sha256_lower_hex(archive_);
    ticket.byte_size = archive_.size();
    ticket.manifest_sha256 = sha256_lower_hex(manifest);
    ticket.manifest_byte_size = manifest.size();
    if (published_)
      ticket.predecessor = {{.version_id = review_uuid(0),
                             .version = published_->identity.version,
                             .sha256 = sha256_lower_hex(published_->archive())}};
  }

  /// Makes `data` the user's profile, with the candidate in its cache and the published version installed.
  void enter(const fs::path& data) {
    use(data);
    fs::create_directories(community);
    put_file(community / "other-addon/other.txt", "other");
    put_file(private_archive_path(id, ticket.sha256).value(), archive_);
    if (!published_) return;
    ASSERT_EQ(error_of(install(*published_)), "");
    for (auto registry = read_native_registry().value(); const auto& entry : registry.document.entries)
      put_file(community / entry.package_name / "mine/notes.txt", "mine");
    fs::create_directory(community / published_->identity.package_name / "empty");
  }
  void use(const fs::path& data) {
    setenv("LOCALAPPDATA", data.c_str(), 1);
    setenv("APPDATA", data.c_str(), 1);
    move_to(data / "Microsoft Flight Simulator 2024/Packages/Community");
  }
  void move_to(const fs::path& folder) {
    community = folder;
    request_ = {id, "review", "", "msfs-2024", compute_community_target_token("msfs-2024", community.native())};
  }

  /// As an ordinary install would.
  Result<void> install(const TestPackage& package) const {
    TRY(guard_private_channel_installation(community, package.identity.addon_id, {package.identity.package_name}));
    CachedExample example(package);
    example.request.target_token = request_.target_token;
    example.authorization.addon_version_id = review_uuid(0);
    return example.install(community);
  }

  Result<void> prepare(const Application* application = nullptr) const {
    return in_phase(application, [](auto& phase) { return outcome(prepare_reviewer_candidate(phase)); });
  }
  Result<void> repair(const Application* application = nullptr) const {
    return in_phase(application, [&](auto& phase) { return outcome(repair_reviewer_candidate(phase, *state())); });
  }
  Result<void> finalize(const Application* application = nullptr) const {
    return in_phase(application, [this](auto& phase) {
      auto stored = *state();
      return finalize_reviewer_candidate(phase, stored);
    });
  }
  Result<void> uninstall() const { return outcome(uninstall_reviewer_candidate(request_)); }
  Result<void> abandon() const { return outcome(abandon_reviewer_candidate({id})); }
  Result<void> restart() const {
    TRY(recover_at_start_up());
    return recover_reviewer_test(id);
  }

  /// What the watcher records of a flight.
  void fly() const {
    auto evidence = read_simulator_process_evidence(id).value();
    evidence.process_name = "FlightSimulator.exe";
    evidence.started_at = evidence.stopped_at = now_rfc3339();
    put_file(recovery_files() / "simulator-process.json", write_record(evidence));
  }

  std::optional<ReviewerCandidateTestState> state() const { return find_reviewer_state(id).value(); }
  Result<ReviewerResumeState> resume() const {
    return compute_reviewer_resume_state(state().value(), {community, "msfs-2024"}, request_.target_token);
  }
  fs::path recovery_files() const { return reviewer_recovery_files_folder(id).value(); }

  Files picture() const { return picture_of(community); }

  const std::string id;
  HubReviewerDownloadTicket ticket;
  fs::path community;

 private:
  Result<void> in_phase(const Application* application, const std::function<Result<void>(ReviewerPhase&)>& run) const {
    InstallProgressReporter reporter(application, request_.operation_id, ticket.addon.id, "candidate");
    ReviewerPhase phase{request_, ticket, reporter};
    return run(phase);
  }

  std::optional<TestPackage> published_;
  std::string archive_;
  TestReviewerCandidateRequest request_;
};

inline const TestPackage& single_candidate() {
  static const auto package = single_package("2.0.0", {{"a.txt", "2"}});
  return package;
}
inline Review new_addon(int number = 1) { return Review(single_candidate(), {}, number); }
inline Review single_update() { return Review(single_candidate(), single_package("1.0.0", {{"a.txt", "1"}})); }
/// The candidate drops the package B.
inline Review bundle_update() {
  return Review(bundle_package("2.0.0", {{"A", {{"a.txt", "2"}}}}), bundle_package("1.0.0", {{"A", {}}, {"B", {}}}));
}

}  // namespace hub
