#!/bin/sh
# Shows Die Tintenkate in the default browser.
cd "$(dirname "$0")" || exit 1
if ! command -v node >/dev/null 2>&1; then
  echo 'Die Tintenkate braucht Node.js ab Version 20.19: https://nodejs.org' >&2
  exit 1
fi

# The browser keeps its library under the address, so only tests move the port.
port=${TINTENKATE_PORT:-8787}
address="http://127.0.0.1:$port/"
log=$(mktemp "${TMPDIR:-/tmp}/tintenkate.XXXXXX") || exit 1
trap 'rm -f "$log"' EXIT

# Only a service that this launcher has started has exactly this command line. Whatever else holds the port is left alone.
set -- node local-service/server.mjs "--tintenkate-port=$port"
pkill -x -f "$*" 2>/dev/null && sleep 0.5

nohup "$@" >>"$log" 2>&1 &
service=$!
until grep -q 'Die Tintenkate läuft auf' "$log"; do
  if ! kill -0 "$service" 2>/dev/null; then
    tail -n 1 "$log" >&2
    exit 1
  fi
  sleep 0.2
done

for opener in xdg-open open; do
  if command -v "$opener" >/dev/null 2>&1; then
    nohup "$opener" "$address" >/dev/null 2>&1 &
    exit 0
  fi
done
echo "Bitte öffne $address in deinem Browser."
