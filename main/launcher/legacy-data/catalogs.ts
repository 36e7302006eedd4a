/**
 * Merges the older agents, teams and experts into those of the data root, which take precedence. This must happen
 * before the backend first starts: it creates empty catalogues if there are none, and these would hide the older agents
 * for good.
 */
import { existsSync } from "node:fs";
import { basename, join } from "node:path";
import { type JsonRecord, readJsonRecord } from "@quorvel/service-host";
import { isRecord } from "../../../shared/index.ts";
import { isMarked, writeMarker } from "./markers.ts";
import type { Roots } from "./roots.ts";
import { carryTree, fingerprintSubtrees, type Tally } from "./trees.ts";
import { atomicCopy, atomicWrite } from "./whole-files.ts";

const CATALOGS = "config/.quorvel/user-catalogs";
const USERS = "config/.quorvel/users";
const CATALOG_MARKER_FILE = "macos-legacy-catalogs-migrated.json";

/** The catalogues that a new installation creates empty, with the name of the list in each. */
const PLACEHOLDERS: Readonly<Record<string, string>> = {
  "user-teams.json": "teams",
  "user-experts.json": "experts",
  "quorvel-catalog.json": "breeds",
};

/**
 * Copies the older catalogues, once for each version of them. Otherwise entries that the person has deleted would come
 * back.
 */
export function copyLegacyUserCatalogs({ legacyRoot, dataRoot }: Roots): Tally {
  const survey = fingerprintSubtrees(legacyRoot, [CATALOGS, USERS]);
  if (!survey || isMarked(dataRoot, CATALOG_MARKER_FILE, survey.sourceFingerprint)) return { written: 0, failures: [] };
  const tally = carryTree(join(legacyRoot, CATALOGS), join(dataRoot, "user-catalogs"), recoverCatalogFile);
  carryTree(join(legacyRoot, USERS), join(dataRoot, "users"), recoverUserFile, tally);
  if (tally.failures.length === 0) writeMarker(dataRoot, CATALOG_MARKER_FILE, survey.sourceFingerprint);
  return tally;
}

function recoverCatalogFile(source: string, target: string): boolean {
  if (existsSync(target)) {
    const [older, current] = [source, target].map(readJsonRecord);
    // A catalogue that is damaged or has another format is neither replaced nor copied.
    if (!older || !current || !countIn(older, "breeds")) return false;
    if (countIn(current, "breeds") !== 0 || Object.keys(rosterOf(current)).length > 0) {
      const merged = mergeCatalogBreeds(current, older);
      if (merged) atomicWrite(target, `${JSON.stringify(merged, null, 2)}\n`);
      return merged !== undefined;
    }
  }
  return atomicCopy(source, target);
}

function recoverUserFile(source: string, target: string): boolean {
  if (existsSync(target)) {
    const list = PLACEHOLDERS[basename(target)];
    if (!list) return false;
    const [older, current] = [source, target].map(readJsonRecord);
    if (!older || !countIn(older, list) || !current || countIn(current, list) !== 0) return false;
  }
  return atomicCopy(source, target);
}

/** Adds the older breeds to a catalogue. Undefined if there are none to add. */
function mergeCatalogBreeds(current: JsonRecord, older: JsonRecord): JsonRecord | undefined {
  const [breeds, olderBreeds] = [current.breeds ?? [], older.breeds];
  if (!Array.isArray(breeds) || !Array.isArray(olderBreeds)) return undefined;
  const ids = new Set(breeds.map(idOf));
  const missing = olderBreeds.filter((breed) => {
    const id = idOf(breed);
    return id !== undefined && !ids.has(id) && ids.add(id);
  });
  const roster = { ...rosterOf(current), ...rosterOf(older), ...rosterOf(current) };
  const isSameRoster = Object.keys(roster).length === Object.keys(rosterOf(current)).length;
  if (missing.length === 0 && isSameRoster) return undefined;
  return { ...current, breeds: [...breeds, ...missing], roster };
}

function idOf(breed: unknown): string | undefined {
  return isRecord(breed) && typeof breed.id === "string" ? breed.id : undefined;
}

function rosterOf({ roster }: JsonRecord): JsonRecord {
  return isRecord(roster) ? roster : {};
}

/** Counts the entries of a list. Undefined if it is no list. */
function countIn(record: JsonRecord, list: string): number | undefined {
  const items = record[list] ?? [];
  return Array.isArray(items) ? items.length : undefined;
}
