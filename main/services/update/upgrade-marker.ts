/**
 * Waits while the installer overwrites the installation, which it shows by touching a marker file. Nothing may be
 * started from there meanwhile.
 */
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { removeFile } from "@quorvel/service-host";
import { wasModifiedSince } from "../file-age.ts";

const STALE_UPGRADE_MARKER_MS = 90_000;
const POLL_INTERVAL_MS = 2000;
const MAX_WAIT_MS = 3 * 60 * 60 * 1000;

function upgradeInProgressMarkerPath(projectRoot: string): string {
  return join(projectRoot, ".quorvel", "upgrade-in-progress.marker");
}

export function isUpgradeInProgress(projectRoot: string): boolean {
  return wasModifiedSince(upgradeInProgressMarkerPath(projectRoot), Date.now() - STALE_UPGRADE_MARKER_MS + 1);
}

export function clearStaleUpgradeMarker(projectRoot: string): void {
  removeFile(upgradeInProgressMarkerPath(projectRoot));
}

/** Waits for the end of an upgrade. False if the time limit was reached. */
export async function waitForUpgradeComplete(projectRoot: string): Promise<boolean> {
  for (const deadline = Date.now() + MAX_WAIT_MS; Date.now() < deadline; await sleep(POLL_INTERVAL_MS)) {
    if (!isUpgradeInProgress(projectRoot)) return true;
  }
  return false;
}
