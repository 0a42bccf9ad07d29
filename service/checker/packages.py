"""The rules of package archives, checked against what was signed."""

import io
import json
import zipfile

from checker.values import Rules, distinct, inside, key, matches, path, sha, text, uuid

ACTIVE = set(
    "js bat cmd com cpl dll exe hta jar jse lnk msi msp ps1 reg scr sys url vbs vbe wsf wsh psd1 psm1 wasm".split()
)
MANIFEST = "_talvena/canonical-package-manifest.json"


def check_package(rules, payload, data):
    archive, installation = zipfile.ZipFile(io.BytesIO(data)), payload["installation"]
    entries = [item for item in archive.infolist() if not item.filename.endswith("/")]
    manifest_data = archive.read(MANIFEST)
    rules(sha(manifest_data) == payload["canonicalManifestSha256"], "canonicalManifestSha256")
    manifest = json.loads(manifest_data)
    rules(manifest["schemaVersion"] == f'canonical-package-manifest-{payload["packageProfile"][-1]}', "manifest schema")
    rules(
        all(manifest["packageIdentity"][name] == payload["packageIdentity"][name] for name in ("addonId", "version")),
        "manifest identity",
    )
    stated = manifest["installation"]
    if "recipeId" in installation:
        rules.members(stated, "profile recipeId recipeRevision recipeSha256", "recipe reference")
    rules(all(installation[name] == value for name, value in stated.items()), "manifest installation")
    listed = {item["path"]: item for item in manifest["files"]}
    rules({item.filename for item in entries} == set(listed) | {MANIFEST}, "the manifest lists every file")
    rules(distinct([key(name) for name in listed]), "paths collide")
    files = {}
    for item in entries:
        name = item.filename
        rules(path(name) and item.compress_type in (0, 8) and not item.flag_bits & 1, f"entry {name}")
        if name == MANIFEST:
            continue
        files[name] = archive.read(item)
        said = listed[name]
        rules(
            (said["sha256"], said["byteSize"], said["executionAllowed"]) == (sha(files[name]), len(files[name]), False),
            f"manifest entry of {name}",
        )
        reviewed = (
            said.get("reviewDisposition") == "exception-approved"
            and said.get("contentClass") in ("script", "webassembly")
            and payload["packageProfile"][-1] == "2"
        )
        rules(
            reviewed
            or name.rsplit(".", 1)[-1].lower() not in ACTIVE
            and files[name][:2] not in (b"MZ", b"#!")
            and files[name][:4] not in (b"\x7fELF", b"\0asm"),
            f"active content in {name}",
        )
    for target in installation["targets"]:
        for root, placed in installed_folders(installation, target, files).items():
            check_simulator_package(Rules(f"{rules.about}, {root} for {target}"), payload, placed)
            for item in installation["requiredFiles"]:
                if type(item) is str:
                    rules(item in placed, f"required {item}")
                elif (
                    item["phase"] == "installed"
                    and item["target"] == target
                    and ("rootFolder" in installation or inside(item["path"], root))
                ):
                    name = item["path"] if "rootFolder" in installation else item["path"][len(root) + 1 :]
                    rules(
                        name in placed and sha(placed[name]) == item.get("sha256", sha(placed[name])),
                        f"required {name}",
                    )
    if "documentation" in manifest:
        check_documentation(rules, manifest, installation, files)


def installed_folders(installation, target, files):
    """What each package folder of a target holds after the install: {folder: {path: bytes}}."""

    def below(source):
        return {name[len(source) + 1 :]: data for name, data in files.items() if inside(name, source)}

    if installation["profile"] == "tvpkg-1":
        return {installation["rootFolder"]: below(installation["rootFolder"])}
    if "operations" not in installation:
        return {
            item["destination"]: files if item["source"] == "." else below(item["source"])
            for item in installation["packageMappings"]
            if item["target"] == target
        }
    folders = {}
    for item in installation["operations"]:
        if item["target"] != target:
            continue
        root, _, rest = item["destination"].partition("/")
        copied = {"": files[item["source"]]} if item["operation"] == "copy-file" else below(item["source"])
        folders.setdefault(root, {}).update(
            {"/".join(filter(None, (rest, name))): data for name, data in copied.items()}
        )
    return folders


def check_simulator_package(rules, payload, files):
    # decoded first: given bytes, json.loads() takes a byte order mark and UTF-16, which the Hub refuses
    manifest, layout = (json.loads(files[name].decode()) for name in ("manifest.json", "layout.json"))
    rules(
        all(
            text(manifest[name]) and manifest[name] == manifest[name].strip()
            for name in ("package_version", "title", "creator", "content_type", "minimum_game_version")
        ),
        "manifest.json",
    )
    rules(manifest["package_version"] == payload["packageIdentity"]["version"], "package_version")
    rules(
        {item["path"]: item["size"] for item in layout["content"]}
        == {name: len(data) for name, data in files.items() if name not in ("manifest.json", "layout.json")},
        "layout.json",
    )


def check_documentation(rules, manifest, installation, files):
    section = manifest["documentation"]
    papers = section["files"]
    rules.members(section, "schemaVersion files", "documentation")
    rules(
        section["schemaVersion"] == "hub-documentation-1"
        and 1 <= len(papers) <= 64
        and manifest["schemaVersion"][-1] == "2",
        "documentation",
    )
    for name in ("id", "source", "path"):
        rules(distinct([key(item[name]) for item in papers]), f"documentation {name}s")
    for item in papers:
        rules.members(item, "id sourceId source path role title", "document")
        rules(
            matches(item["id"], r"[A-Za-z0-9._-]{1,64}") and uuid(item["sourceId"]) and path(item["path"]),
            "document identity",
        )
        rules(
            inside(item["source"], "sources/" + item["sourceId"])
            and item["source"] in files
            and not any(inside(item["source"], each["source"]) for each in installation["packageMappings"]),
            "document source",
        )
        rules(item["path"].rsplit(".")[-1] == item["source"].rsplit(".")[-1] in ("pdf", "txt"), "document type")
        rules(
            item["role"] in ("readme", "manual", "license", "changelog", "documentation")
            and 1 <= len(item["title"].encode()) <= 160,
            "document role and title",
        )
