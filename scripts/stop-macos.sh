#!/bin/bash
# Stops the local services, on macOS and Linux.
cd "$(dirname "$0")/.." || exit 1
exec "${QUORVEL_NODE:-node}" "${QUORVEL_SUPERVISOR:-.build/service-host/main.js}" --mode stop --project-root .
