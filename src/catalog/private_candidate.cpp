#include "catalog/private_candidate.hpp"

#include <algorithm>

#include "catalog/signed_members.hpp"

namespace hub {
namespace {

bool is_recipe_profile(std::string_view profile) {
  return profile == "install-recipe-1" || profile == "install-recipe-2";
}

/// The manifest of a recipe only refers to it; `installRecipe` holds the recipe, and must agree with the reference.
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

}  // namespace

Result<PrivateCandidateContract> verify_private_candidate_contract(const Json& manifest,
                                                                   const PrivateCandidateIdentity& identity) {
  if (!manifest.if_object()) return fail("Private candidate manifest must be an object.");
  if (!has_text(
          manifest, "schemaVersion",
          is_bundle_profile(identity.profile) ? "release-candidate-manifest-2" : "release-candidate-manifest-1") ||
      !has_text(manifest, "candidateId", identity.candidate_id) ||
      !has_text(manifest, "manifestArtifactId", identity.manifest_artifact_id))
    return fail("Private candidate manifest identity does not match its ticket.");

  const auto* package = manifest.find("packageIdentity");
  const auto* author = package ? package->find<std::string>("author") : nullptr;
  const auto* installation = find_installation(manifest, identity.profile);
  if (!author || !has_text(*package, "addonId", identity.addon_id) ||
      !has_text(*package, "addonVersionId", identity.addon_version_id) ||
      !has_text(*package, "version", identity.version) || !installation ||
      !has_text(*installation, "profile", identity.profile))
    return fail("Private candidate package identity does not match its ticket.");
  if (!has_text(manifest, "submissionId", identity.submission_id) ||
      !has_text(manifest, "revisionId", identity.revision_id))
    return fail("Private candidate revision does not match its ticket.");

  TRY(auto contract, read_installation_contract(*installation));
  if (!is_signed_for(contract, identity.logical_target, identity.simulator_id))
    return fail("Private candidate is not compatible with the selected logical target.");
  if (identity.byte_size == 0 || identity.byte_size > greatest_signed_number)
    return fail("Private candidate package size is invalid.");

  auto root_folder = package_names_for(contract, identity.logical_target).front();
  return PrivateCandidateContract{
      std::move(root_folder), *author,
      SignedInstallAuthorization{.package_byte_size = identity.byte_size,
                                 .addon_version_id = identity.addon_version_id,
                                 .catalog_id = std::string(private_catalog_prefix) + identity.candidate_id,
                                 .canonical_manifest_sha256 = identity.manifest_sha256,
                                 .contract = std::move(contract)}};
}

}  // namespace hub
