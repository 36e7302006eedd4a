#!/bin/bash
# Becomes the supervisor of the local services, on macOS and Linux. It stops them on SIGTERM, or when its input ends.
cd "$(dirname "$0")/.." || exit 1
exec "${QUORVEL_NODE:-node}" "${QUORVEL_SUPERVISOR:-.build/service-host/main.js}" --mode serve --project-root .
