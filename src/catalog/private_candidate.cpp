#include "catalog/private_candidate.hpp"

#include <algorithm>

#include "catalog/signed_members.hpp"

namespace hub {
namespace {

bool says(const Json* object, std::string_view key, std::string_view expected) {
  const auto* member = object ? object->find(key) : nullptr;
  return member && member->if_text() && *member->if_text() == expected;
}

bool is_recipe_profile(std::string_view profile) {
  return profile == "install-recipe-1" || profile == "install-recipe-2";
}

/// The manifest of a recipe only refers to it; the recipe itself stands beside the reference and must agree with it.
const Json* find_installation(const Json& manifest, std::string_view profile) {
  const auto* installation = manifest.find("installation");
  if (!installation || !is_recipe_profile(profile)) return installation;
  const auto* recipe = manifest.find("installRecipe");
  const auto agrees = [&](std::string_view key) {
    const auto *referred = installation->find(key), *found = recipe->find(key);
    return referred && found && *referred == *found;
  };
  return recipe && agrees("profile") && agrees("recipeId") && agrees("recipeRevision") && agrees("recipeSha256")
             ? recipe
             : nullptr;
}

std::string root_folder(const InstallationContract& contract, std::string_view target) {
  const auto mapping = std::ranges::find(contract.mappings, target, &PackageMapping::target);
  return mapping == contract.mappings.end() ? contract.root_folder : mapping->destination;
}

}  // namespace

Result<PrivateCandidateContract> verify_private_candidate_contract(const Json& manifest,
                                                                   const PrivateCandidateIdentity& identity) {
  if (!manifest.if_object()) return fail("Private candidate manifest must be an object.");
  const bool maps_packages = identity.profile == "tvpkg-2" || identity.profile == "install-recipe-2";
  if (!says(&manifest, "schemaVersion",
            maps_packages ? "release-candidate-manifest-2" : "release-candidate-manifest-1") ||
      !says(&manifest, "candidateId", identity.candidate_id) ||
      !says(&manifest, "manifestArtifactId", identity.manifest_artifact_id))
    return fail("Private candidate manifest identity does not match its ticket.");

  const auto *package = manifest.find("packageIdentity"), *author = package ? package->find("author") : nullptr;
  const auto* installation = find_installation(manifest, identity.profile);
  if (!says(package, "addonId", identity.addon_id) || !says(package, "addonVersionId", identity.addon_version_id) ||
      !says(package, "version", identity.version) || !author || !author->if_text() ||
      !says(installation, "profile", identity.profile))
    return fail("Private candidate package identity does not match its ticket.");
  if (!says(&manifest, "submissionId", identity.submission_id) || !says(&manifest, "revisionId", identity.revision_id))
    return fail("Private candidate revision does not match its ticket.");

  TRY(const auto contract, read_installation_contract(*installation));
  if (!is_signed_for(contract, identity.logical_target, identity.simulator_id))
    return fail("Private candidate is not compatible with the selected logical target.");
  if (identity.byte_size == 0 || identity.byte_size > greatest_signed_number)
    return fail("Private candidate package size is invalid.");

  auto authorization = authorization_for(contract, *installation, identity.logical_target);
  authorization.catalog_id = "review-candidate:" + identity.candidate_id;  // by which the page knows private installs
  authorization.addon_version_id = identity.addon_version_id;
  authorization.package_byte_size = identity.byte_size;
  authorization.canonical_manifest_sha256 = identity.manifest_sha256;
  return PrivateCandidateContract{root_folder(contract, identity.logical_target), *author->if_text(),
                                  std::move(authorization)};
}

}  // namespace hub
