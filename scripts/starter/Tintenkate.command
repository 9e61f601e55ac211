#!/bin/sh
# What macOS opens with a double click.
exec "$(dirname "$0")/Tintenkate.sh"
