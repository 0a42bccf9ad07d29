#!/bin/sh
# The street of rooms holds: no file includes a room that stands after its own in ARCHITECTURE.md, and only
# platform/file_changes changes the disk. Prints each offending line.
cd "$(dirname "$0")/.." || exit 2

later_rooms=$(grep -rn --include='*.[ch]pp' '^#include "' src/*/ | awk -F'[/:"]' '
  NR == FNR { if (match($0, /^\| `[a-z_]+\/`/)) order[substr($0, 4, RLENGTH - 5)] = ++rooms; next }
  !($2 in order) { print "no such room in ARCHITECTURE.md: " $0; next }
  { split($0, quoted, "\""); split(quoted[2], included, "/") }
  included[1] in order && order[included[1]] > order[$2]' ARCHITECTURE.md -)

changes='\bo?fstream\b|\bfopen\b|\bO_(CREAT|WRONLY|RDWR|TRUNC)\b|\bmkd?s?temp\b'
changes="$changes|\\b(fs|filesystem)::(rename|remove|copy|create_|resize_file|permissions)"
changes="$changes|(^|[^A-Za-z0-9_])::(rename|unlink|mkdir|rmdir|link|symlink|f?truncate|creat|f?chmod)"
disk_changes=$(grep -rnE --include='*.[ch]pp' --exclude='*_test.cpp' --exclude=testing.hpp "$changes" src |
  grep -vE '^src/platform/file_changes\.cpp:|^[^:]*:[0-9]+: *//')

printf '%s\n' "$later_rooms" "$disk_changes" | grep . && exit 1
echo "All rooms keep their order."
