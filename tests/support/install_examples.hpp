#pragma once
// Packages that pass every check of the install engine, and a way to install them without a network: with a handed-in
// authorisation, from the reviewer's part of the package cache.

#include <map>

#include <fmt/ranges.h>

#include "install/bundle_install.hpp"
#include "install/package_install.hpp"
#include "install/superseded_packages.hpp"
#include "platform/user_folders.hpp"
#include "registry/registry_updates.hpp"
#include "support/package_examples.hpp"
#include "support/sandbox.hpp"

namespace hub {

/// Contents by relative path.
using Files = std::map<std::string, std::string>;

inline std::string manifest_json(const std::string& version) {
  return fmt::format(R"({{"package_version":"{}","title":"T","creator":"C","content_type":"SCENERY",)"
                     R"("minimum_game_version":"1.0"}})",
                     version);
}

/// Adds the simulator's manifest.json and layout.json, for all that the package lists below this folder.
inline void add_simulator_files(TestPackage& package, const std::string& folder) {
  std::vector<std::string> layout;
  for (const auto& file : package.listed)
    if (file.path.starts_with(folder + '/'))
      layout.push_back(fmt::format(R"({{"path":"{}","size":{}}})", file.path.substr(folder.size() + 1), file.size));
  package.add(folder + "/layout.json", fmt::format(R"({{"content":[{}]}})", fmt::join(layout, ",")));
  package.add(folder + "/manifest.json", manifest_json(package.identity.version));
}

inline void add_package_folder(TestPackage& package, const std::string& folder, const Files& files) {
  for (const auto& [path, content] : files) package.add(folder + '/' + path, content);
  add_simulator_files(package, folder);
}

/// Of the profile tvpkg-1.
inline TestPackage single_package(const std::string& version, const Files& files,
                                  const std::string& name = "example-scenery") {
  TestPackage package;
  package.installation.replace(package.installation.find("example-scenery"), 15, name);
  package.identity.package_name = name;
  package.identity.version = version;
  add_package_folder(package, package.identity.package_name, files);
  return package;
}

/// Of the profile tvpkg-2, with a manual.
inline TestPackage bundle_package(const std::string& version, const std::map<std::string, Files>& folders) {
  const std::string source_id = "10000000-0000-4000-8000-000000000002", root = "sources/" + source_id;
  TestPackage package;
  package.identity = {folders.begin()->first, "10000000-0000-4000-8000-000000000003", version};
  std::vector<std::string> mappings, required;
  for (const auto& [name, files] : folders) {
    add_package_folder(package, root + '/' + name, files);
    mappings.push_back(
        fmt::format(R"({{"source":"{0}/{1}","sourceId":"{2}","target":"msfs-2024-community","destination":"{1}"}})",
                    root, name, source_id));
    required.push_back(
        fmt::format(R"({{"phase":"installed","target":"msfs-2024-community","path":"{}/manifest.json"}})", name));
  }
  package.installation = fmt::format(R"({{"profile":"tvpkg-2","targets":["msfs-2024-community"],"packageMappings":[{}],
    "requiredFiles":[{}],"dependencies":[],"conflicts":[]}})",
                                     fmt::join(mappings, ","), fmt::join(required, ","));
  package.add(root + "/manual.txt", "The manual of " + version);
  package.documentation = fmt::format(R"({{"schemaVersion":"hub-documentation-1","files":[{{"id":"manual",
    "sourceId":"{}","source":"{}/manual.txt","path":"manual.txt","role":"manual","title":"Manual"}}]}})",
                                      source_id, root);
  return package;
}

/// A package in the cache, with the request and the authorisation that install it into MSFS 2024's Community folder.
struct CachedExample {
  explicit CachedExample(const TestPackage& package) : authorization(package.authorization()) {
    const auto archive = package.archive(), sha256 = sha256_lower_hex(archive), id = package.identity.addon_id;
    put_file(resolve_package_cache_folder().value() / ".reviewer" / id / (sha256 + ".tvpkg"), archive);
    request = {.addon_id = id,
               .name = "Example",
               .version = package.identity.version,
               .author = "Somebody",
               .package_name = package.identity.package_name,
               .checksum = "sha256-" + sha256,
               .download_url = fmt::format("reviewer-candidate://{0}/{0}", id),
               .format_version = authorization.contract.profile,
               .target_simulator_id = "msfs-2024"};
  }

  /// The application hears the progress events, on the install's own threads. Like a public install, this removes what
  /// the add-on had elsewhere; `remaining` gets what it can't remove.
  Result<void> install(const fs::path& community, const Application* application = nullptr,
                       std::vector<std::string>* remaining = nullptr) const {
    auto sent = request;
    sent.target_path = community;
    InstallProgressReporter reporter(application, "install-" + request.version, request.addon_id, request.package_name);
    if (request.format_version != "tvpkg-1") {
      TRY(install_bundle_packages(sent, "msfs-2024-community", reporter, authorization));
      return {};
    }
    TRY(const auto installed, install_single_package(sent, reporter, authorization));
    auto folders = remove_superseded_packages(installed.entry);
    if (remaining) *remaining = std::move(folders);
    return {};
  }

  InstallAddonRequest request;
  SignedInstallAuthorization authorization;
};

/// Calls `act` once, when an install first reports this stage. The install waits meanwhile.
inline Application on_stage(std::string_view stage, std::function<void()> act) {
  return {.emit = [key = fmt::format(R"("stage":"{}")", stage), act](std::string_view, std::string event) mutable {
    if (act && event.contains(key)) std::exchange(act, nullptr)();
  }};
}

}  // namespace hub
