#!/bin/sh
# One package of each profile comes from the local service and is unpacked; another program's reading of the same archive
# must hold the same files. Run it as: service/with tests/packages.sh PROGRAM, the program being hub-package.
set -eu
program=$1
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
cd "$folder"

# Which folder of the archive becomes which package folder of the target, each pair on a line.
pairs='.signedPayload.installation | if .packageMappings
    then .packageMappings[] | select(.target == $target) | "\(.source) \(.destination)"
  elif .profile == "install-recipe-1" then "common \(.rootFolder)" else "\(.rootFolder) \(.rootFolder)" end'

curl -sS "$TALVENA_SERVICE_CONTROL/catalog" >catalog.json
for profile in tvpkg-1 install-recipe-1 tvpkg-2 install-recipe-2; do
  id=$(jq -r --arg profile "$profile" 'map(select(.packageProfile == $profile and (.revoked | not)))[0].publicationId' catalog.json)
  curl -sS "https://api.talvena.example.com/api/v2/creator/publications/$id.json" >envelope.json
  curl -sS "$(jq -r .signedPayload.publishedArtifact.publicUrl envelope.json)" >package.zip
  python3 -m zipfile -e package.zip plain
  for target in $(jq -r '.signedPayload.installation.targets[]' envelope.json); do
    "$program" check package.zip envelope.json "$target"
    "$program" unpack package.zip envelope.json "$target" unpacked
    jq -r --arg target "$target" "$pairs" envelope.json >pairs
    while read -r source name; do diff -r "plain/$source" "unpacked/$name"; done <pairs
    [ "$(ls unpacked | wc -l)" = "$(wc -l <pairs)" ]
    rm -r unpacked
  done
  rm -r plain
done

printf 'x' >>package.zip
"$program" unpack package.zip envelope.json "$target" unpacked 2>refusal && exit 1
grep -q '^The archive is not the signed one' refusal
[ ! -e unpacked ]
echo "All profiles unpack to what was signed."
