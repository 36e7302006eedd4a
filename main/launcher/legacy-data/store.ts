/** Migrates the older key-value store of conversations and scheduled tasks, whose files a backend can import. */
import { existsSync, mkdirSync, renameSync, rmdirSync, rmSync, statSync } from "node:fs";
import { join } from "node:path";
import { readJsonRecord } from "@quorvel/service-host";
import { isMarked, writeMarker } from "./markers.ts";
import type { Roots } from "./roots.ts";
import { carryTree } from "./trees.ts";
import { atomicCopy, sha256OfFile } from "./whole-files.ts";

const SNAPSHOT = "dump.rdb";
const LOG_FOLDER = "appendonlydir";
const STORE_MARKER = "macos-legacy-store-carried.json";

function legacyRedisDir(legacyRoot: string): string {
  const usual = join(legacyRoot, "redis");
  return existsSync(usual) ? usual : join(legacyRoot, "redis-prod");
}

/**
 * Deletes the log of the older store. It may contain leases of a crashed backend, which would prevent the next one from
 * starting.
 */
export function removeStaleAofDir({ legacyRoot }: Roots): string | undefined {
  const log = join(legacyRedisDir(legacyRoot), "appendonly.aof");
  if (!existsSync(log)) return undefined;
  renameSync(log, `${log}.archived-${Date.now()}`);
  return "stale AOF archived";
}

export function copyRedisDumpIfEmpty({ legacyRoot, dataRoot }: Roots): string | undefined {
  const source = legacyRedisDir(legacyRoot);
  const target = join(dataRoot, "redis-prod");
  const older = statSync(join(source, SNAPSHOT), { throwIfNoEntry: false });
  if (!older) return undefined;
  // A smaller snapshot belongs to a store that was never used, and is replaced.
  const current = statSync(join(target, SNAPSHOT), { throwIfNoEntry: false });
  if (current && current.size >= older.size) return undefined;
  const fingerprint = sha256OfFile(join(source, SNAPSHOT));
  if (importedSnapshots(dataRoot).includes(fingerprint)) return undefined;
  // After a migration, the store may be smaller because the person has deleted data.
  if (current && isMarked(dataRoot, STORE_MARKER, fingerprint)) return undefined;

  const incoming = join(target, "incoming");
  rmSync(incoming, { recursive: true, force: true });
  mkdirSync(incoming, { recursive: true, mode: 0o700 });
  atomicCopy(join(source, SNAPSHOT), join(incoming, SNAPSHOT));
  const { failures } = carryTree(join(source, LOG_FOLDER), join(incoming, LOG_FOLDER), atomicCopy);
  if (failures[0]) throw new Error(failures[0]);
  // The snapshot is moved last. Until it is there, each start repeats the whole migration.
  for (const name of [LOG_FOLDER, SNAPSHOT]) {
    const place = join(target, name);
    if (!existsSync(join(incoming, name))) continue;
    if (existsSync(place)) renameSync(place, `${place}.retired-${Date.now()}`);
    renameSync(join(incoming, name), place);
  }
  rmdirSync(incoming);
  writeMarker(dataRoot, STORE_MARKER, fingerprint);
  return "redis dump.rdb";
}

/** The fingerprints of the snapshots that the backend has already imported into its database. */
function importedSnapshots(dataRoot: string): unknown[] {
  const record = readJsonRecord(join(dataRoot, "data", ".migration", "redis-to-sqlite-v1.done"));
  return [record?.rdbFingerprint, record?.rdbFingerprints].flat();
}
