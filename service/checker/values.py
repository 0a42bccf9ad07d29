"""The forms that values of the documents may have, and what collects the broken rules."""

import hashlib
import json
import os
import re
import unicodedata
import urllib.parse


HERE = os.path.dirname(os.path.abspath(__file__))
SETTINGS = json.load(open(os.path.join(HERE, "..", "..", "config", "settings.json")))
HOSTS = SETTINGS["hosts"]
WEB, API = "https://" + HOSTS["web"], "https://" + HOSTS["api"]
SAFE = 2**53 - 1
failures = []


def whole(value, low=1, high=SAFE):
    return type(value) is int and low <= value <= high


def text(value, most=10**9, blank=False):
    return type(value) is str and len(value) <= most and (blank or value.strip() != "")


def texts(holder, *names):
    return all(type(holder.get(name)) is str for name in names)


def matches(value, pattern):
    return type(value) is str and re.fullmatch(pattern, value) is not None


def identifier(value):
    return matches(value, r"[A-Za-z0-9][A-Za-z0-9._-]{0,190}")


def digest(value):
    return matches(value, r"[0-9a-f]{64}")


def uuid(value, versions="1-8"):
    return matches(value, rf"[0-9a-f]{{8}}-[0-9a-f]{{4}}-[{versions}][0-9a-f]{{3}}-[89ab][0-9a-f]{{3}}-[0-9a-f]{{12}}")


def distinct(values):
    return len(set(values)) == len(values)


def key(path):
    return unicodedata.normalize("NFC", path).lower()


def inside(path, folder):
    return path.startswith(folder + "/")


def simulator(target):
    return target[:9]


def sha(data):
    return hashlib.sha256(data).hexdigest()


def segment(name):
    return (
        name != ""
        and name not in (".", "..")
        and not name[0].isspace()
        and name[-1] not in " ."
        and not re.search(r'[<>:"|?*\\/\x00-\x1f\x7f-\x9f]', name)
        and not re.fullmatch(r"CON|PRN|AUX|NUL|CLOCK\$|(COM|LPT)[1-9]", name.split(".")[0].upper())
    )


def path(value):
    return (
        type(value) is str
        and value == value.strip() == unicodedata.normalize("NFC", value)
        and len(value.encode()) <= 240
        and len(value.split("/")) <= 32
        and all(segment(part) for part in value.split("/"))
    )


def folder(value):
    return type(value) is str and segment(value) and len(value.encode()) <= 191


def https(value):
    return (
        type(value) is str
        and len(value) <= 2048
        and (parts := urllib.parse.urlsplit(value)).scheme == "https"
        and parts.hostname
        and "@" not in parts.netloc
    )


class Rules:
    """Collects what is broken, each with the name of its document."""

    def __init__(self, about):
        self.about = about

    def __call__(self, holds, rule):
        if not holds:
            failures.append(f"{self.about}: {rule}")
        return bool(holds)

    def members(self, value, allowed, what, exactly=True):
        given, allowed = set(value), set(allowed.split())
        self(
            given == allowed if exactly else given <= allowed,
            f"{what} has the members {sorted(given ^ allowed)} too many or too few",
        )
