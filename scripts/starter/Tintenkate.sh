#!/bin/sh
# Opens Die Tintenkate in its own window.
if ! command -v node >/dev/null 2>&1; then
  echo 'Die Tintenkate braucht Node.js ab Version 20.19: https://nodejs.org' >&2
  exit 1
fi
exec node "$(dirname "$0")/start.mjs"
