// Validates and unpacks a package without installing it, for development:
//
//   hub-package check ARCHIVE ENVELOPE.json TARGET             a summary, or why it is refused; unpacks into TMPDIR
//   hub-package unpack ARCHIVE ENVELOPE.json TARGET FOLDER     one folder for each package, into an empty folder
//
// ENVELOPE.json is the signed publication as the service serves it, TARGET a name such as msfs-2024-community.

#include <algorithm>
#include <cstdio>

#include "base/uuid.hpp"
#include "catalog/envelope.hpp"
#include "operations/managed_folder.hpp"
#include "packages/extraction.hpp"
#include "packages/simulator_layout.hpp"

using namespace hub;

namespace {

struct Request {
  fs::path archive, envelope;
  std::string target;
  std::optional<fs::path> folder;
};

struct SignedPackage {
  VerifiedPublication publication;
  SignedInstallAuthorization authorization;
  std::vector<std::string> package_names;  // of the target
};

/// There is no index here to name the publication, so only its own signature is checked.
Result<VerifiedPublication> read_envelope(const fs::path& file) {
  TRY(const auto text, read_file(file, 4 << 20).or_say("Unable to read the publication: "));
  TRY(const auto document, parse_bounded_json(text, text.size(), "Creator publication"));
  const Json nothing;
  const auto member = [&](const Json& object, std::string_view key) -> const Json& {
    const auto* found = object.find(key);
    return found ? *found : nothing;
  };
  const auto text_of = [&](const Json& object, std::string_view key) {
    const auto* found = member(object, key).if_text();
    return found ? *found : std::string();
  };
  const auto& payload = member(document, "signedPayload");
  const auto& identity = member(payload, "packageIdentity");
  TRY(auto targets, read_compatibility(payload).or_say("Signed publication is invalid: "));
  return verify_publication_envelope(document, {.publication_id = text_of(document, "publicationId"),
                                                .addon_id = text_of(identity, "addonId"),
                                                .addon_version_id = text_of(identity, "addonVersionId"),
                                                .version = text_of(identity, "version"),
                                                .package_profile = text_of(payload, "packageProfile"),
                                                .minimum_hub_version = text_of(payload, "minimumHubVersion"),
                                                .targets = std::move(targets)});
}

Result<SignedPackage> read_signed_package(const Request& request) {
  SignedPackage package;
  TRY(package.publication, read_envelope(request.envelope));
  const auto& contract = package.publication.contract;
  if (std::ranges::find(contract.targets, request.target) == contract.targets.end())
    return fail("Package is not signed for the selected simulator target.");
  package.authorization = {.canonical_manifest_sha256 = package.publication.canonical_manifest_sha256,
                           .contract = contract};
  package.package_names = package_names_for(contract, request.target);
  return package;
}

Result<OpenedPackage> open_proved(const Request& request, const SignedPackage& package) {
  const auto& publication = package.publication;
  TRY(const auto found, hash_file_with_size(request.archive));
  if (found.sha256 != publication.package_sha256 || found.size != publication.package_byte_size)
    return fail("The archive is not the signed one: {} bytes, SHA-256 {}.", found.size, found.sha256);
  const auto& signed_version = publication.descriptor;
  return open_package(request.archive, {package.package_names.front(), signed_version.addon_id, signed_version.version},
                      package.authorization);
}

Result<void> unpack_into(const fs::path& folder, const Request& request, const SignedPackage& package,
                         OpenedPackage& opened) {
  const auto& version = package.publication.descriptor.version;
  InstallProgressReporter silent(nullptr, "hub-package", package.publication.descriptor.addon_id, "");
  for (const auto& name : package.package_names) {
    TRY(create_managed_directory(folder, folder / name));
    TRY(const auto extracted,
        extract_validated_package(opened, folder / name, name, package.authorization, request.target, silent));
    const bool alone = package.publication.contract.mappings.empty();
    TRY(validate_msfs_package_layout(folder / name, alone ? std::optional(version) : std::nullopt,
                                     extracted.signed_inventory()));
    std::uint64_t bytes = 0;
    for (const auto& file : extracted.inventory) bytes += file.size_bytes;
    fmt::print("{}: {} files, {} bytes\n", name, extracted.inventory.size(), bytes);
  }
  return {};
}

Result<void> unpack(const Request& request) {
  TRY(const auto package, read_signed_package(request));
  TRY(auto opened, open_proved(request, package));
  const auto& [publication, authorization, names] = package;
  fmt::print("{} {} ({})\n", publication.descriptor.addon_id, publication.descriptor.version,
             publication.contract.profile);
  if (opened.manifest.documentation) fmt::print("{} documents\n", opened.manifest.documentation->size());
  const auto& folder = *request.folder;
  TRY(create_folders(folder).or_say("Unable to create the folder: "));
  TRY(const auto present, list_folder(folder).or_say("Unable to list the folder: "));
  if (!present.empty()) return fail("{} is not empty.", utf8_text(folder));
  auto done = unpack_into(folder, request, package, opened);
  if (!done)
    for (const auto& name : names) TRY(remove_tree(folder / name).or_say("Unable to clean up: "));
  return done;
}

/// Unpacks it as well: only then are the simulator's files and the installed requirements known to be right.
Result<void> check(Request request) {
  request.folder = fs::temp_directory_path() / ("hub-package-" + random_uuid_digits());
  const auto done = unpack(request);
  TRY(remove_tree(*request.folder).or_say("Unable to clean up: "));
  return done;
}

}  // namespace

int main(int count, char** arguments) {
  const std::string_view what = count > 1 ? arguments[1] : "";
  const bool checks = what == "check" && count == 5, unpacks = what == "unpack" && count == 6;
  if (!checks && !unpacks) {
    fmt::print(stderr,
               "hub-package check ARCHIVE ENVELOPE.json TARGET\n"
               "hub-package unpack ARCHIVE ENVELOPE.json TARGET FOLDER\n");
    return 2;
  }
  Request request{arguments[2], arguments[3], arguments[4], {}};
  if (unpacks) request.folder = fs::absolute(arguments[5]);
  const auto done = unpacks ? unpack(request) : check(request);
  if (!done) fmt::print(stderr, "{}\n", done.error().message);
  return done ? 0 : 1;
}
