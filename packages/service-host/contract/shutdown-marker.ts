/**
 * The marker of a running shutdown. While this file exists, the process in it is stopping the services, and the next
 * start has to wait.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { readJsonRecord } from "./json-file.ts";
import { type Place, RUN_FILES, stateFolder } from "./run-files.ts";

export function shutdownMarkerPath(place: Place): string {
  return join(stateFolder(place), RUN_FILES.shutdownMarker);
}

export function writeShutdownMarker(
  place: Place,
  reason: "stop" | "background-stop",
  pid = process.pid,
  profile?: "native" | "powershell",
): string {
  const path = shutdownMarkerPath(place);
  try {
    writeFileSync(path, JSON.stringify({ reason, pid, profile, createdAtUtc: new Date().toISOString() }));
  } catch {
    // If the marker can't be written, the services are stopped nevertheless.
  }
  return path;
}

export function readShutdownMarkerPid(path: string): number | undefined {
  const pid = readJsonRecord(path)?.pid;
  return typeof pid === "number" && pid > 0 ? pid : undefined;
}
