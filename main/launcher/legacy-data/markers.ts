/** Remembers completed migrations in files beside the data, by the data's fingerprint, so that they aren't repeated. */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { readJsonRecord } from "@quorvel/service-host";
import { orElse } from "../../../shared/index.ts";

/** The names of the marker files, and the name of the time in each. */
const MARKERS = {
  "macos-legacy-store-carried.json": "carriedAt",
  "macos-legacy-catalogs-migrated.json": "migratedAt",
  "macos-legacy-sync-cursor.json": "syncedAt",
};

type Marker = keyof typeof MARKERS;

export function isMarked(dataRoot: string, name: Marker, sourceFingerprint: string): boolean {
  const marker = readJsonRecord(join(dataRoot, name));
  return marker?.schemaVersion === 1 && marker.sourceFingerprint === sourceFingerprint;
}

/**
 * Writes a marker. A failure is ignored: without the marker, the next start checks everything again, which only takes
 * time.
 */
export function writeMarker(dataRoot: string, name: Marker, sourceFingerprint: string): void {
  const content = { schemaVersion: 1, sourceFingerprint, [MARKERS[name]]: new Date().toISOString() };
  orElse(() => writeFileSync(join(dataRoot, name), `${JSON.stringify(content, null, 2)}\n`), undefined);
}
