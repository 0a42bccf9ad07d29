"""Fetches documents from the service and verifies their signatures."""

import base64
import json
import os
import re
import ssl
import subprocess
import tempfile
import urllib.request

from checker.values import SAFE, SETTINGS, sha

opener = urllib.request.build_opener(
    urllib.request.HTTPSHandler(context=ssl.create_default_context(cafile=os.environ["TALVENA_SERVICE_CA"]))
)


def fetch(url):
    with opener.open(url, timeout=60) as answer:
        return answer.read(), answer.headers


def canonical(value):
    def refuse(item):
        if type(item) is float:
            raise ValueError("a floating-point number is signed")
        if type(item) is int and abs(item) > SAFE:
            raise ValueError("a signed number is too large")
        for name, inner in item.items() if type(item) is dict else enumerate(item) if type(item) is list else ():
            if type(name) is str and not re.fullmatch("[A-Za-z][A-Za-z0-9]*", name):
                raise ValueError(f"the key {name} is signed")
            refuse(inner)

    refuse(value)
    return json.dumps(value, sort_keys=True, separators=(",", ":"), ensure_ascii=False).encode()


KEY = f"-----BEGIN PUBLIC KEY-----\n{SETTINGS['catalogKey']['publicKey']}\n-----END PUBLIC KEY-----\n".encode()


def check_signature(rules, payload, signature):
    rules.members(signature, "algorithm canonicalization keyId signedPayloadSha256 value", "signature")
    rules(
        (signature["algorithm"], signature["canonicalization"], signature["keyId"])
        == ("Ed25519", "RFC8785", SETTINGS["catalogKey"]["id"]),
        "signature contract",
    )
    signed = canonical(payload)
    rules(signature["signedPayloadSha256"] == sha(signed), "signature digest")
    value = base64.b64decode(signature["value"], validate=True)
    rules(
        len(value) == 64 and base64.b64encode(value).decode() == signature["value"],
        "signature is 64 bytes in canonical Base64",
    )
    with tempfile.TemporaryDirectory() as place:
        files = {"key.pem": KEY, "payload": signed, "signature": value}
        for name, data in files.items():
            open(os.path.join(place, name), "wb").write(data)
        run = subprocess.run(
            "openssl pkeyutl -verify -pubin -inkey key.pem -rawin -in payload -sigfile signature".split(),
            cwd=place,
            capture_output=True,
        )
        rules(run.returncode == 0, "signature verifies")
