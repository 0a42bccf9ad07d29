#pragma once
// What must hold for every archive and every manifest, whoever made them. The fuzzer looks for bytes that break it;
// those it found interesting are in fuzz/inputs and run with the tests.

#include <fcntl.h>
#include <sys/mman.h>

#include <cstdlib>
#include <unordered_set>

#include "base/path_rules.hpp"
#include "packages/extraction.hpp"

namespace hub {

inline void demand(bool holds) {
  if (!holds) std::abort();
}

inline bool is_safe_below_a_folder(const std::string& path) {
  return normalize_managed_relative_path("folder/" + path) == "folder/" + path;
}

constexpr std::string_view any_target = "msfs-2024-community";
inline const PackageIdentity any_identity{"example-scenery", "10000000-0000-4000-8000-000000000001", "1.2.0"};

/// A publication that says what the manifest wants, as if its maker had signed anything.
inline SignedInstallAuthorization authorize_anything(std::string_view manifest) {
  SignedInstallAuthorization authorization{.canonical_manifest_sha256 = sha256_lower_hex(manifest)};
  const auto root = parse_json(manifest, Repeats::last_wins);
  const auto* installation = root ? root->find("installation") : nullptr;
  if (!installation) return authorization;
  const std::string target(any_target), &package = any_identity.package_name;
  // The manifest of a recipe only refers to it, so there it is always this one.
  authorization.contract =
      read_installation_contract(*installation)
          .value_or(InstallationContract{.as_signed = *installation,
                                         .profile = installation->text("profile").value_or(""),
                                         .root_folder = package,
                                         .operations = {{"copy-tree", "common", target, package, {}}},
                                         .mappings = {{{}, ".", target, package}}});
  return authorization;
}

inline void read_any_manifest(std::string_view text) {
  const auto manifest = parse_canonical_manifest(text, any_identity, authorize_anything(text));
  if (!manifest) return;
  std::unordered_set<std::string> taken;
  for (const auto& [path, file] : manifest->files)
    demand(is_safe_below_a_folder(path) && taken.insert(collision_key(path)).second);
  if (manifest->documentation)
    for (const auto& document : *manifest->documentation) demand(manifest->files.contains(document.source));
}

/// Reads every entry, though not more of it than a test has time for. Returns the manifest's text, or nothing.
inline std::string read_all_entries(const ZipArchive& archive) {
  std::string manifest;
  ZipReader reader(archive);
  for (const auto& entry : archive.entries()) {
    const auto peeked = reader.peek(entry, 8);
    demand(!entry.unreadable_reason || !peeked);
    const std::string first(peeked.value_or(""));
    if (!reader.open(entry)) continue;
    std::size_t size = 0;
    for (auto piece = reader.next(); piece && !piece->empty() && size < (64 << 20); piece = reader.next()) {
      if (size == 0) demand(piece->starts_with(first));
      size += piece->size();
      if (entry.name == canonical_manifest_name) manifest += *piece;
    }
  }
  return manifest;
}

inline void plan_any_package(OpenedPackage& package, const SignedInstallAuthorization& authorization) {
  const auto plan = validate_signed_package_archive(package, any_identity.package_name, authorization, any_target);
  if (!plan) return;
  std::unordered_set<std::string> taken;
  for (const auto& entry : *plan)
    demand(is_safe_below_a_folder(entry.path) && taken.insert(collision_key(entry.path)).second &&
           package.archive.entries()[entry.entry_index].size == entry.size_bytes);
}

inline void read_any_archive(std::string_view bytes) {
  const int memory = memfd_create("archive", MFD_CLOEXEC);
  demand(write(memory, bytes.data(), bytes.size()) == static_cast<ssize_t>(bytes.size()));
  auto file = FileReader::open(fmt::format("/proc/self/fd/{}", memory));
  close(memory);
  auto archive = ZipArchive::open(std::move(file).value());
  if (!archive) return;
  const auto authorization = authorize_anything(read_all_entries(*archive));
  auto manifest = read_canonical_package_manifest(*archive, any_identity, authorization);

  if (!manifest) return;
  OpenedPackage package{*std::move(archive), *std::move(manifest), {}};
  plan_any_package(package, authorization);
}

inline void read_any_bytes(std::string_view bytes) {
  if (bytes.starts_with("PK")) read_any_archive(bytes);
  else read_any_manifest(bytes);
}

}  // namespace hub
