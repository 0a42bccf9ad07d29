"""The rules of the compact index and of the display index."""

import datetime
import json

from checker.values import Rules, digest, distinct, folder, https, identifier, sha, text, uuid, whole
from checker.fetching import check_signature

SIMULATORS = {
    ("2020", "community"): "msfs-2020-community",
    ("2024", "community"): "msfs-2024-community",
    ("2024", "community2024"): "msfs-2024-community2024",
}


def logical_targets(rules, compatibility):
    rules(
        compatibility["schemaVersion"] == "compatibility-1" and 1 <= len(compatibility["simulators"]) <= 2,
        "compatibility",
    )
    rules(
        all(item["family"] == "microsoft-flight-simulator" for item in compatibility["simulators"]), "simulator family"
    )
    found = [SIMULATORS.get((item["release"], item["installationRoot"])) for item in compatibility["simulators"]]
    rules(None not in found and distinct(found), "logical targets")
    return found


def check_compact_index(data):
    rules, index = Rules("compact index"), json.loads(data)
    payload = index["signedPayload"]
    rules(len(data) <= 16777216, "size")
    rules(
        index["schemaVersion"] == "talvena-catalog-index-1"
        and identifier(index["catalogId"])
        and len(index["catalogId"]) <= 120,
        "schema and catalogId",
    )
    rules(payload["issuer"] == "talvena" and payload["catalogId"] == index["catalogId"], "issuer and catalogId")
    rules(whole(payload["sequence"]) and text(payload["generatedAt"], 64), "sequence and generatedAt")
    rules(
        digest(payload["legacyCatalogRawSha256"]) and digest(payload["legacyCatalogCanonicalSha256"]), "legacy digests"
    )
    publications, revoked = payload["publications"], payload["revokedPublicationIds"]
    ids = [item["publicationId"] for item in publications]
    rules(len(publications) <= 10000 and distinct(ids), "publications")
    rules(len(revoked) <= 10000 and distinct(revoked) and set(revoked) <= set(ids), "revokedPublicationIds")
    rules(
        distinct([(item["addonId"], item["version"]) for item in publications if item["publicationId"] not in revoked]),
        "live versions",
    )
    for item in publications:
        rules = Rules(f'descriptor {item["publicationId"]}')
        rules(
            all(identifier(item[name]) and uuid(item[name]) for name in ("publicationId", "addonId", "addonVersionId")),
            "identifiers",
        )
        rules(
            text(item["version"], 191) and text(item["packageProfile"], 64) and text(item["minimumHubVersion"], 191),
            "texts",
        )
        rules(digest(item["envelopeSha256"]) and whole(item["envelopeByteSize"], 1, 4194304), "envelope")
        logical_targets(rules, item["compatibility"])
    check_signature(Rules("compact index"), payload, index["signature"])
    return index


CARD = """id creatorPublicationId creatorAddonVersionId slug name author version updatedAt summary region type compatibility tags
          downloadSizeBytes packageNames thumbnail"""


def check_display_index(data, compact_data, compact):
    rules, index = Rules("display index"), json.loads(data)
    rules(len(data) <= 16777216, "size")
    rules.members(
        index,
        "schemaVersion catalogVersion generatedAt minHubVersion source creatorCatalogUrl creatorCatalogBinding addons",
        "display index",
    )
    rules(index["schemaVersion"] == "creator-display-catalog-index-1", "schema")
    rules(
        text(index["catalogVersion"], 512) and text(index["generatedAt"], 64) and text(index["minHubVersion"], 191),
        "texts",
    )
    source = index["source"]
    rules(text(source["name"], 256) and https(source["baseUrl"]) and text(source["environment"], 64), "source")
    payload = compact["signedPayload"]
    rules(
        index["creatorCatalogBinding"]
        == {"catalogId": payload["catalogId"], "sequence": payload["sequence"], "sha256": sha(compact_data)},
        "binding",
    )
    cards, descriptors = index["addons"], {item["publicationId"]: item for item in payload["publications"]}
    rules(
        len(cards) <= 10000
        and distinct([card["id"] for card in cards])
        and distinct([card["creatorPublicationId"] for card in cards]),
        "cards",
    )
    for card in cards:
        rules = Rules(f'card {card["slug"]}')
        rules.members(card, CARD, "card", exactly=False)
        rules(
            all(
                text(card[name], most)
                for name, most in (("slug", 256), ("name", 256), ("author", 256), ("version", 191), ("updatedAt", 64))
            ),
            "texts",
        )
        rules(text(card["summary"], 600, True) and text(card["region"], 128, True), "summary and region")
        rules(datetime.datetime.fromisoformat(card["updatedAt"].replace("Z", "+00:00")), "updatedAt")
        rules(
            card["type"] in ("aircraft", "scenery", "livery", "utility") and whole(card["downloadSizeBytes"]),
            "type and size",
        )
        rules(len(card["tags"]) <= 32 and all(text(tag, 64) for tag in card["tags"]), "tags")
        names = card.get("packageNames", [])
        rules(len(names) <= 64 and distinct(names) and all(folder(name) for name in names), "packageNames")
        if picture := card.get("thumbnail"):
            rules.members(picture, "url altText width height", "thumbnail")
            rules(
                https(picture["url"])
                and text(picture["altText"], 600, True)
                and whole(picture["width"], 1, 16384)
                and whole(picture["height"], 1, 16384),
                "thumbnail",
            )
        item = descriptors.get(card["creatorPublicationId"], {})
        rules(
            (item.get("addonId"), item.get("addonVersionId"), item.get("version"))
            == (card["id"], card["creatorAddonVersionId"], card["version"]),
            "matches its descriptor",
        )
        simulators = {"msfs-" + each["release"] for each in item["compatibility"]["simulators"]}
        rules(
            simulators == set(card["compatibility"]) and len(simulators) == len(card["compatibility"]), "compatibility"
        )
    return index
