"""The rules of publications, their pictures and their presentations."""

import json
import re
import struct
import urllib.parse

from checker.values import API, HOSTS, Rules, digest, matches, sha, text, texts, uuid, whole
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


def size_of_picture(data, kind):
    """Width and height of a PNG or of a WebP picture in its lossy form."""
    if kind == "image/png" and data[:8] == b"\x89PNG\r\n\x1a\n":
        return struct.unpack(">II", data[16:24])
    if kind == "image/webp" and (data[:4], data[8:16], data[23:26]) == (b"RIFF", b"WEBPVP8 ", b"\x9d\x01\x2a"):
        return struct.unpack("<HH", data[26:30])
    return None


def check_picture_file(rules, picture, url, what):
    data, headers = fetch(url)
    rules(
        headers["Content-Type"] == picture["mimeType"]
        and (len(data), sha(data)) == (picture["byteSize"], picture["sha256"]),
        f"{what} bytes",
    )
    rules(size_of_picture(data, picture["mimeType"]) == (picture["width"], picture["height"]), f"{what} dimensions")


def stored_at(url, path):
    return matches(url, rf"https://[a-z0-9.-]+{re.escape(path)}")


def check_thumbnail(rules, item, folder):
    small = item["publishedThumbnailArtifact"]
    rules.members(small, "artifactClass artifactId byteSize height mimeType publicUrl sha256 width", "thumbnail")
    rules(
        small["artifactClass"] == "screenshot-thumbnail-public"
        and uuid(small["artifactId"])
        and small["mimeType"] == "image/webp"
        and digest(small["sha256"])
        and stored_at(small["publicUrl"], f'{folder}/thumbnails/{item["position"]:02}-{small["sha256"]}.webp'),
        "thumbnail artifact",
    )
    rules(
        whole(small["width"], 1, min(512, item["width"]))
        and whole(small["height"], 1, min(512, item["height"]))
        and whole(small["byteSize"], 1, 524288),
        "thumbnail size",
    )
    check_picture_file(rules, small, small["publicUrl"], "thumbnail")


def check_screenshots(rules, payload):
    rules(1 <= len(payload["screenshots"]) <= 50, "screenshots")
    folder = f'/api/v2/creator/objects/screenshots/{payload["publicationId"]}'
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
        address_fits = {
            "image/png": urllib.parse.urlsplit(artifact["publicUrl"]).path.endswith(".png"),
            "image/webp": stored_at(artifact["publicUrl"], f'{folder}/{item["position"]:02}-{item["sha256"]}.webp'),
        }
        rules(
            address_fits.get(item["mimeType"])
            and artifact["artifactClass"] == "screenshot-public"
            and texts(artifact, "artifactId"),
            "screenshot artifact",
        )
        check_picture_file(rules, item, artifact["publicUrl"], "picture")
        if "publishedThumbnailArtifact" in item:
            check_thumbnail(rules, item, folder)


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
