"""The rules of the installation contract inside a publication."""


from checker.values import digest, distinct, folder, inside, key, path, simulator, text, texts, uuid, whole
from checker.indexes import SIMULATORS

RECIPE = " recipeId recipeRevision recipeSha256 operations managedFilePolicy updatePolicy uninstallPolicy"
MEMBERS = {
    "tvpkg-1": "profile targets dependencies conflicts rootFolder requiredFiles",
    "install-recipe-1": "profile targets dependencies conflicts rootFolder requiredFiles" + RECIPE,
    "tvpkg-2": "profile targets dependencies conflicts packageMappings requiredFiles",
    "install-recipe-2": "profile targets dependencies conflicts packageMappings requiredFiles" + RECIPE,
}


def check_installation(rules, installation):
    profile, targets, required = installation["profile"], installation["targets"], installation["requiredFiles"]
    rules.members(installation, MEMBERS[profile], "installation")
    rules(
        1 <= len(targets) <= 2
        and set(targets) <= set(SIMULATORS.values())
        and distinct([simulator(target) for target in targets]),
        "targets",
    )
    rules(
        len(installation["dependencies"]) <= 128 and distinct([item["id"] for item in installation["dependencies"]]),
        "dependencies",
    )
    for item in installation["dependencies"]:
        rules(
            text(item["id"], 256)
            and text(item["label"], 512)
            and type(item["required"]) is bool
            and type(item["note"]) is str,
            "dependency",
        )
        rules(
            item["kind"] in ("sim-content", "system") or item["kind"] == "addon" and text(item["addonId"]),
            "dependency kind",
        )
    for item in installation["conflicts"]:
        rules(
            folder(item["packageName"]) and texts(item, "label", "note") and item["severity"] in ("error", "warning"),
            "conflict",
        )
    if "rootFolder" in installation:
        rules(folder(installation["rootFolder"]), "rootFolder")
    if "packageMappings" in installation:
        check_mappings(rules, installation)
    if "operations" in installation:
        rules(
            uuid(installation["recipeId"], "1-5")
            and whole(installation["recipeRevision"])
            and digest(installation["recipeSha256"]),
            "recipe identity",
        )
        rules(
            installation["managedFilePolicy"] == "track-every-file"
            and installation["uninstallPolicy"] == "remove-managed-files-only"
            and installation["updatePolicy"] in ("replace-managed-files", "fail-on-unmanaged-collision"),
            "recipe policies",
        )
        check_operations(rules, installation)
    if profile == "tvpkg-1":
        rules(
            1 <= len(required) <= 128
            and all(path(item) for item in required)
            and distinct([key(item) for item in required])
            and {"manifest.json", "layout.json"} <= set(required),
            "requiredFiles",
        )
    else:
        check_required(rules, installation)


def check_mappings(rules, installation):
    mappings = installation["packageMappings"]
    rules(
        1 <= len(mappings) <= 256 and {item["target"] for item in mappings} == set(installation["targets"]),
        "packageMappings",
    )
    for item in mappings:
        rules.members(item, "source sourceId target destination", "mapping", exactly=False)
        rules(item["source"] == "." or path(item["source"]), "mapping source")
        if "sourceId" in item:
            root = "sources/" + item["sourceId"]
            rules(
                uuid(item["sourceId"], "1-5") and (item["source"] == root or inside(item["source"], root)),
                "mapping sourceId",
            )
        rules(
            folder(item["destination"]) and key(item["destination"]) not in ("community", "community2024", "_talvena"),
            "mapping destination",
        )
    for target in installation["targets"]:
        mine = [item for item in mappings if item["target"] == target]
        rules(distinct([key(item["destination"]) for item in mine]), "mapping destinations")
        for one in mine:
            for other in mine:
                same = one is not other and one.get("sourceId") == other.get("sourceId")
                rules(
                    not same
                    or not (
                        one["source"] in (".", other["source"]) or inside(key(other["source"]), key(one["source"]))
                    ),
                    "mapping sources",
                )


def carrier(installation, operation):
    """The mappings that hold an operation's source and destination."""
    return [
        item
        for item in installation["packageMappings"]
        if item["target"] == operation["target"]
        and item.get("sourceId") == operation.get("sourceId")
        and (item["source"] in (".", operation["source"]) or inside(operation["source"], item["source"]))
        and (
            operation["destination"] == item["destination"]
            and operation["operation"] == "copy-tree"
            or inside(operation["destination"], item["destination"])
        )
    ]


def check_operations(rules, installation):
    operations, root = installation["operations"], installation.get("rootFolder")
    rules(
        1 <= len(operations) <= 20000 and {item["target"] for item in operations} == set(installation["targets"]),
        "operations",
    )
    earlier = []
    for item in operations:
        copies = item["operation"]
        rules(copies in ("copy-file", "copy-tree"), "operation")
        rules.members(
            item,
            "operation source target destination collisionPolicy"
            + (" sourceSha256" if copies == "copy-file" else "")
            + ("" if root else " sourceId"),
            "operation",
            exactly=False,
        )
        rules(
            path(item["source"]) and item["source"].split("/")[0] != "_talvena" and path(item["destination"]),
            "operation paths",
        )
        rules(
            item.get("collisionPolicy") in (None, "fail", "replace-managed-file")
            and digest(item.get("sourceSha256", "0" * 64)),
            "operation members",
        )
        if root:
            rules(
                inside(item["destination"], root) or copies == "copy-tree" and item["destination"] == root,
                "operation destination",
            )
        else:
            rules(len(carrier(installation, item)) == 1, "operation belongs to one mapping")
        to = key(item["destination"])
        for target, before, kind in earlier:
            rules(
                target != item["target"]
                or not (
                    to == before
                    or kind == "copy-tree"
                    and inside(to, before)
                    or copies == "copy-tree"
                    and inside(before, to)
                ),
                f'operation onto {item["destination"]} overlaps',
            )
        earlier.append((item["target"], to, copies))


def check_required(rules, installation):
    required, root, operations = (
        installation["requiredFiles"],
        installation.get("rootFolder"),
        installation.get("operations"),
    )
    rules((1 if root else 2) <= len(required) <= (384 if root else 1024), "requiredFiles")
    rules(
        distinct([(item["phase"], item.get("sourceId"), item.get("target"), key(item["path"])) for item in required]),
        "requiredFiles are distinct",
    )
    for item in required:
        name = item["path"]
        rules(
            path(name) and name != "talvena-install.json" and name.split("/")[0] != "_talvena", f"required path {name}"
        )
        rules(digest(item.get("sha256", "0" * 64)), "required digest")
        if item["phase"] == "source":
            rules.members(item, "path phase sha256" + ("" if root else " sourceId"), "required source", exactly=False)
            rules(
                not operations
                or any(
                    each.get("sourceId") == item.get("sourceId")
                    and (each["operation"] == "copy-tree" or each["source"] == name)
                    for each in operations
                ),
                "required source is used",
            )
            continue
        rules(item["phase"] == "installed" and item["target"] in installation["targets"], "required phase and target")
        rules.members(item, "path phase target sha256", "required file", exactly=root is not None)
        full = f"{root}/{name}" if root else name
        rules(
            not operations
            or any(
                each["target"] == item["target"]
                and (
                    each["destination"] == full
                    or each["operation"] == "copy-tree"
                    and inside(full, each["destination"])
                )
                for each in operations
            ),
            "required file is written",
        )
    places = (
        [(target, "") for target in installation["targets"]]
        if root
        else [(item["target"], item["destination"] + "/") for item in installation["packageMappings"]]
    )
    installed = {(item["target"], key(item["path"])) for item in required if item["phase"] == "installed"}
    rules(
        all(
            (target, key(place + name)) in installed
            for target, place in places
            for name in ("manifest.json", "layout.json")
        ),
        "manifest.json and layout.json are required",
    )
