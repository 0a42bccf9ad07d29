#!/bin/sh
# Installs Talvena Hub for this user, or replaces the one that is installed. /S: says nothing. /UPDATE: only replaces.
# A tar.gz follows the closing brace. The braces also keep the shell from running half of a file that was cut short.
{
  set -eu
  umask 022 # others must not replace the program
  export LC_ALL=C # the Hub knows the reasons of a failed update by their English words
  data=${XDG_DATA_HOME-}
  case $data in /*) ;; *) data=$HOME/.local/share ;; esac
  data=${LOCALAPPDATA:-$data}
  folder=$data/talvena-hub
  update=
  for word; do
    case $word in
      /S) exec >/dev/null ;;
      /UPDATE) update=1 ;;
      *) echo "Usage: sh $0 [/S] [/UPDATE]" >&2; exit 2 ;;
    esac
  done
  [ -z "$update" ] || [ -f "$folder/talvena-hub" ] || { echo "No Talvena Hub is installed in $folder." >&2; exit 3; }

  mkdir -p "$folder"
  rm -rf "$folder"/.new.*
  new=$(mktemp -d "$folder/.new.XXXXXX")
  trap 'rm -rf "$new"; rmdir "$folder" 2>/dev/null || :' EXIT # the folder goes only if nothing is installed in it
  sed '1,/^}$/d' <"$0" | (cd "$new" && tar -xzf - --no-same-owner)
  # With this switch alone the Hub ends at once: it fails only where this system can't run it.
  if ! error=$(LD_BIND_NOW=1 "$new/talvena-hub" --talvena-verified-update-helper 2>&1); then
    error=${error##*"$new/talvena-hub: "}
    missing=$(LD_TRACE_LOADED_OBJECTS=1 "$new/talvena-hub" 2>&1 | sed -n 's/^[[:space:]]*\(.*\) => not found$/\1/p')
    [ -z "$missing" ] || error="it lacks $(printf %s "$missing" | tr '\n' ' ')"
    echo "Talvena Hub can't run on this system: $error" >&2
    packages=$(printf %s "$missing" | grep -wFf - "$new/libraries" | cut -d' ' -f2 | sort -u | tr '\n' ' ')
    [ -z "$packages" ] || echo "Install what is missing. On Debian and Ubuntu: sudo apt install $packages" >&2
    exit 1
  fi

  # Quoted as the Desktop Entry Specification asks.
  command=$folder/talvena-hub
  case $command in
    *[!A-Za-z0-9/._-]*) command=\"$(printf %s "$command" | sed 's/\\/\\\\\\\\/g; s/["`$]/\\\\&/g; s/%/%%/g')\" ;;
  esac
  { grep -v '^Exec=' "$new/talvena-hub.desktop.in"; printf 'Exec=%s %%u\n' "$command"; } >"$new/entry"

  sync "$new"/*
  mkdir -p "$data/applications" "$data/icons/hicolor/scalable/apps"
  mv -fT "$new/THIRD-PARTY-NOTICES.md" "$folder/THIRD-PARTY-NOTICES.md"
  mv -fT "$new/talvena-hub.svg" "$data/icons/hicolor/scalable/apps/talvena-hub.svg"
  mv -fT "$new/entry" "$data/applications/talvena-hub.desktop"
  mv -fT "$new/talvena-hub" "$folder/talvena-hub"
  sync "$folder"
  touch "$data/icons/hicolor" # GTK reads a theme's cache only while the cache is newer than the theme's folder
  # KDE brings no update-desktop-database, without whose index browsers find only what mimeapps.list names.
  update-desktop-database "$data/applications" 2>/dev/null ||
    xdg-mime default talvena-hub.desktop x-scheme-handler/talvena-hub >/dev/null 2>&1 || true
  echo "Talvena Hub is installed in $folder."
  exit
}
