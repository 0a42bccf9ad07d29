#pragma once
// Signed documents for tests, made with a published test key: the publication and the index must keep their content.

#include <string>
#include <string_view>

namespace hub::examples {

inline constexpr std::string_view publication = R"json({
  "schemaVersion": "publication-envelope-1",
  "publicationId": "10000000-0000-4000-8000-000000000003",
  "signedPayload": {
    "issuer": "talvena",
    "publicationId": "10000000-0000-4000-8000-000000000003",
    "packageIdentity": {
      "addonId": "10000000-0000-4000-8000-000000000001", "addonVersionId": "10000000-0000-4000-8000-000000000002", "version": "1.2.0"
    },
    "packageProfile": "tvpkg-1",
    "minimumHubVersion": "1.0.12",
    "packageByteSize": 1048576,
    "packageSha256": "89dac234804050035efbcd648681b1530fa579ffdd1fe4a36a40545c6d4e7244",
    "canonicalManifestSha256": "265c2e2f01d398fab03746eef49f677028f9e4d4e9611eccc6b3197b40adbaa2",
    "publishedArtifact": {
      "publicUrl": "https://api.talvena.example.com/api/v2/creator/objects/packages/10000000-0000-4000-8000-000000000001/10000000-0000-4000-8000-000000000003/89dac234804050035efbcd648681b1530fa579ffdd1fe4a36a40545c6d4e7244.tvpkg"
    },
    "compatibility": {
      "schemaVersion": "compatibility-1",
      "simulators": [
        { "family": "microsoft-flight-simulator", "release": "2024", "installationRoot": "community" }
      ]
    },
    "installation": {
      "profile": "tvpkg-1",
      "rootFolder": "example-scenery",
      "targets": ["msfs-2024-community"],
      "requiredFiles": ["manifest.json", "layout.json"],
      "dependencies": [
        { "id": "fs-base-aircraft-common", "label": "Common aircraft files", "kind": "sim-content", "required": true, "note": "" }
      ],
      "conflicts": [
        { "packageName": "example-scenery-old", "label": "Example Scenery (old)", "severity": "error", "note": "Remove it first." }
      ]
    },
    "sourceCandidate": {
      "candidateRunId": "10000000-0000-4000-8000-000000000004",
      "artifactId": "10000000-0000-4000-8000-000000000005",
      "manifestArtifactId": "10000000-0000-4000-8000-000000000006"
    },
    "verification": {
      "verificationRunId": "10000000-0000-4000-8000-000000000007",
      "artifactId": "10000000-0000-4000-8000-000000000008",
      "sha256": "d1495a6022ce8335d6b46c15f950732b460705917760e03378b289cac017e9c8",
      "hubTestRunId": "10000000-0000-4000-8000-000000000009"
    },
    "screenshots": [
      {
        "screenshotId": "10000000-0000-4000-8000-000000000010", "position": 1, "primary": true, "altText": "Runway 08",
        "width": 1920, "height": 1080, "mimeType": "image/png", "byteSize": 204800,
        "sha256": "7ff29cb1951d02d91e00c2f8cc4e78507c3bee238fcb4c3de0a2c8d5855602ba",
        "publishedArtifact": {
          "artifactId": "10000000-0000-4000-8000-000000000011", "artifactClass": "screenshot-public",
          "publicUrl": "https://www.talvena.example.com/images/example-scenery.png"
        }
      }
    ]
  },
  "signature": {
    "algorithm": "Ed25519", "canonicalization": "RFC8785", "keyId": "creator-test-key",
    "signedPayloadSha256": "2d385334a4155f8dc09ce9d6369f2ae0970337df33e06289220c2f6a48d51124",
    "value": "46oZJo24Nco2PkDb6x42p2hZKPqKjf49D/wzqdRb06phCd32tf1SwiloNo5q/Vji5DZUh7ZZmZNkJ7IqJbZMBw=="
  }
})json";

inline const std::string common_descriptor_members = R"json(
  "addonId": "10000000-0000-4000-8000-000000000001", "packageProfile": "tvpkg-1", "minimumHubVersion": "1.0.12",
  "compatibility": {
    "schemaVersion": "compatibility-1",
    "simulators": [{ "family": "microsoft-flight-simulator", "release": "2024", "installationRoot": "community" }]
  },)json";

inline const std::string catalog_index = R"json({
  "schemaVersion": "talvena-catalog-index-1",
  "catalogId": "talvena-production",
  "signedPayload": {
    "issuer": "talvena",
    "catalogId": "talvena-production",
    "sequence": 42,
    "generatedAt": "2026-01-15T10:00:00Z",
    "legacyCatalogRawSha256": "d7439bee24773bcbfa2d0a97947ee36227b10d1022b1a55847e928965bb6bfde",
    "legacyCatalogCanonicalSha256": "0deeb8fa1dbbee4c0dbe7f5e3c9183940139f26d22797ee8ab07c00557a4c2ff",
    "publications": [
      {)json" + common_descriptor_members +
                                         R"json(
        "publicationId": "10000000-0000-4000-8000-000000000003",
        "addonVersionId": "10000000-0000-4000-8000-000000000002",
        "version": "1.2.0",
        "envelopeSha256": "7405d87d3915c5946c990d18fb4b4537c4cb129b9bf10e8b0b995c864dc07530",
        "envelopeByteSize": 3054
      },
      {)json" + common_descriptor_members +
                                         R"json(
        "publicationId": "10000000-0000-4000-8000-000000000013",
        "addonVersionId": "10000000-0000-4000-8000-000000000012",
        "version": "1.1.0",
        "envelopeSha256": "359d047322b78ce9097ea554c4d848ee43314352e0869a147329a028674f7fd5",
        "envelopeByteSize": 3000
      }
    ],
    "revokedPublicationIds": ["10000000-0000-4000-8000-000000000013"]
  },
  "signature": {
    "algorithm": "Ed25519", "canonicalization": "RFC8785", "keyId": "creator-test-key",
    "signedPayloadSha256": "b54feb7f00012e9fb505d21a0add2370893cc4508a9f937eec4fb137faf35304",
    "value": "xm56FAnK4ZobaIwC4w5N9xMqWrS9oNl9wSd5JxhrGhvvbO7fO0lGdZ9zcxuMLzW9NZXgzfxlS6p2kBbQ8ehmCw=="
  }
})json";

inline constexpr std::string_view recipe_v1_installation = R"json({
  "profile": "install-recipe-1",
  "rootFolder": "example-scenery",
  "targets": ["msfs-2024-community"],
  "recipeId": "10000000-0000-4000-8000-000000000020", "recipeRevision": 1,
  "recipeSha256": "d1243318e0d6594dd26c5273098e1ef48a9f12e5085278bd361ee1d52c37ff11",
  "managedFilePolicy": "track-every-file", "updatePolicy": "replace-managed-files",
  "uninstallPolicy": "remove-managed-files-only",
  "operations": [
    { "operation": "copy-tree", "source": "Scenery", "target": "msfs-2024-community", "destination": "example-scenery/scenery" },
    { "operation": "copy-file", "source": "pkg/manifest.json", "target": "msfs-2024-community", "destination": "example-scenery/manifest.json" },
    { "operation": "copy-file", "source": "pkg/layout.json", "target": "msfs-2024-community", "destination": "example-scenery/layout.json" }
  ],
  "requiredFiles": [
    { "phase": "source", "path": "pkg/manifest.json" },
    { "phase": "installed", "path": "manifest.json", "target": "msfs-2024-community",
      "sha256": "ffa5b716b5a57837f7929dfcca4b4dfdeb97210a7fd5a12d2f1978846d6f1743" },
    { "phase": "installed", "path": "layout.json", "target": "msfs-2024-community",
      "sha256": "98c710cdee84eaa5504fbc372da186c8c40307f7ce6b3749faddb7d82f2549b2" }
  ],
  "dependencies": [], "conflicts": []
})json";

inline constexpr std::string_view recipe_v2_installation = R"json({
  "profile": "install-recipe-2",
  "targets": ["msfs-2020-community", "msfs-2024-community2024"],
  "recipeId": "10000000-0000-4000-8000-000000000021", "recipeRevision": 1,
  "recipeSha256": "ddea764d0c816b644dbba05bec188ac42de1a4e0af2d6a103ae92761ea861de3",
  "managedFilePolicy": "track-every-file", "updatePolicy": "replace-managed-files",
  "uninstallPolicy": "remove-managed-files-only",
  "packageMappings": [
    { "source": "for-2020", "target": "msfs-2020-community", "destination": "example-aircraft" },
    { "source": "for-2024", "target": "msfs-2024-community2024", "destination": "example-aircraft-2024" }
  ],
  "operations": [
    { "operation": "copy-tree", "source": "for-2020", "target": "msfs-2020-community", "destination": "example-aircraft" },
    { "operation": "copy-tree", "source": "for-2024", "target": "msfs-2024-community2024", "destination": "example-aircraft-2024" }
  ],
  "requiredFiles": [
    { "phase": "installed", "target": "msfs-2020-community", "path": "example-aircraft/manifest.json" },
    { "phase": "installed", "target": "msfs-2020-community", "path": "example-aircraft/layout.json" },
    { "phase": "installed", "target": "msfs-2024-community2024", "path": "example-aircraft-2024/manifest.json" },
    { "phase": "installed", "target": "msfs-2024-community2024", "path": "example-aircraft-2024/layout.json" }
  ],
  "dependencies": [], "conflicts": []
})json";

}  // namespace hub::examples
