"""The rules of publications, their pictures and their presentations."""

import json
import struct
import urllib.parse

from checker.values import API, HOSTS, Rules, digest, matches, sha, text, texts, whole
from checker.fetching import check_signature, fetch
from checker.indexes import logical_targets
from checker.installations import check_installation
from checker.packages import check_package

TRUSTED = {HOSTS[name] for name in ("web", "bare", "api", "packages", "downloads")}


def check_verification(rules, payload):
    report = payload["verification"]
    rules(texts(report, "verificationRunId", "artifactId", "sha256"), "verification")
    if "nativeHubTest" in report:
        rules(
            payload["packageProfile"] == "install-recipe-2"
            and "hubTestRunId" not in report
            and report["nativeHubTest"]
            == {"status": "not-performed", "approvalDecisionId": payload["approvalDecisionId"]},
            "nativeHubTest",
        )
    else:
        rules(texts(report, "hubTestRunId"), "hubTestRunId")


def check_screenshots(rules, payload):
    rules(1 <= len(payload["screenshots"]) <= 50, "screenshots")
    for item in payload["screenshots"]:
        artifact = item["publishedArtifact"]
        rules(
            texts(item, "screenshotId", "altText") and whole(item["position"], 1, 50) and type(item["primary"]) is bool,
            "screenshot",
        )
        rules(
            whole(item["width"], 1, 12000)
            and whole(item["height"], 1, 12000)
            and whole(item["byteSize"], 1, 52428800)
            and digest(item["sha256"]),
            "screenshot size",
        )
        rules(
            item["mimeType"] == "image/png"
            and artifact["publicUrl"].endswith(".png")
            and artifact["artifactClass"] == "screenshot-public"
            and texts(artifact, "artifactId"),
            "screenshot artifact",
        )
        data, headers = fetch(artifact["publicUrl"])
        rules(
            headers["Content-Type"] == "image/png" and (len(data), sha(data)) == (item["byteSize"], item["sha256"]),
            "picture bytes",
        )
        rules(
            data[:8] == b"\x89PNG\r\n\x1a\n" and struct.unpack(">II", data[16:24]) == (item["width"], item["height"]),
            "picture dimensions",
        )


def check_publication(descriptor):
    rules = Rules(f'publication {descriptor["publicationId"]}')
    data, _ = fetch(f'{API}/api/v2/creator/publications/{descriptor["publicationId"]}.json')
    rules((len(data), sha(data)) == (descriptor["envelopeByteSize"], descriptor["envelopeSha256"]), "envelope bytes")
    envelope = json.loads(data)
    payload = envelope["signedPayload"]
    identity, installation = payload["packageIdentity"], payload["installation"]
    rules.members(envelope, "schemaVersion publicationId signedPayload signature", "envelope")
    rules(envelope["schemaVersion"] == f'publication-envelope-{payload["packageProfile"][-1]}', "schema")
    rules(
        payload["issuer"] == "talvena"
        and envelope["publicationId"] == payload["publicationId"] == descriptor["publicationId"],
        "identity",
    )
    rules(identity == {name: descriptor[name] for name in ("addonId", "addonVersionId", "version")}, "packageIdentity")
    rules(payload["packageProfile"] == installation["profile"] == descriptor["packageProfile"], "profile")
    rules(payload["minimumHubVersion"] == descriptor["minimumHubVersion"], "minimumHubVersion")
    rules(
        set(logical_targets(rules, payload["compatibility"]))
        == set(installation["targets"])
        == set(logical_targets(rules, descriptor["compatibility"])),
        "compatibility",
    )
    rules(
        digest(payload["packageSha256"])
        and whole(payload["packageByteSize"], 1, 12884901888)
        and digest(payload["canonicalManifestSha256"]),
        "package facts",
    )
    url = urllib.parse.urlsplit(payload["publishedArtifact"]["publicUrl"])
    rules(
        url.scheme == "https"
        and url.netloc in TRUSTED
        and matches(
            url.path,
            rf'/api/v2/creator/objects/packages/[0-9a-f-]{{36}}/[0-9a-f-]{{36}}/{payload["packageSha256"]}\.tvpkg',
        )
        and not url.query
        and not url.fragment,
        "publicUrl",
    )
    rules(texts(payload["sourceCandidate"], "candidateRunId", "artifactId", "manifestArtifactId"), "sourceCandidate")
    check_verification(rules, payload)
    check_screenshots(rules, payload)
    check_installation(rules, installation)
    check_signature(rules, payload, envelope["signature"])
    package, _ = fetch(payload["publishedArtifact"]["publicUrl"])
    rules((len(package), sha(package)) == (payload["packageByteSize"], payload["packageSha256"]), "package bytes")
    check_package(rules, payload, package)


def check_presentation(card, language):
    rules = Rules(f'presentation of {card["slug"]} in {language}')
    query = urllib.parse.urlencode(
        {
            "publicationId": card["creatorPublicationId"],
            "addonVersionId": card["creatorAddonVersionId"],
            "language": language,
        }
    )
    data, headers = fetch(f'{API}/api/index.php/v1/talvena-hub/public-addons/{card["id"]}/presentation?{query}')
    shown = json.loads(data)
    rules(len(data) <= 512000 and headers["Content-Type"].split(";")[0].strip() == "application/json", "size and type")
    rules(
        [shown[name] for name in ("schemaVersion", "addonId", "addonVersionId", "publicationId", "language")]
        == [
            "talvena-addon-presentation-1",
            card["id"],
            card["creatorAddonVersionId"],
            card["creatorPublicationId"],
            language,
        ],
        "identity",
    )
    rules(text(shown["description"], 200000) and text(shown.get("descriptionHtml", " "), 200000, True), "texts")
