/** Copies the older folders. Links aren't followed, since they could lead anywhere. */
import { createHash } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, statSync } from "node:fs";
import { join } from "node:path";
import { errorCode, errorMessage, orElse } from "../../../shared/index.ts";
import { logMain } from "../log.ts";

/**
 * The backend's database, its journals, and the record of what was imported into it. They are never replaced by older
 * ones, which would lose or repeat the import.
 */
const LIVE_DATABASE = /^(storage\.sqlite(-wal|-shm|-journal)?|redis-to-sqlite-v1\.done)$/;

/** The results of one or more copies. */
export interface Tally {
  written: number;
  /** The reasons why files or folders weren't copied. */
  readonly failures: string[];
}

/** Copies a file. Returns whether it has written the target. */
export type CarryFile = (source: string, target: string) => boolean;

interface Survey {
  /** A fingerprint that changes with any file's path, size or time. */
  readonly sourceFingerprint: string;
  readonly fileCount: number;
}

/** Copies a folder. A failure is noted, and the other files are still copied. */
export function carryTree(
  source: string,
  target: string,
  carryFile: CarryFile,
  tally: Tally = { written: 0, failures: [] },
): Tally {
  if (!existsSync(source)) return tally;
  noteFailure(tally, () => {
    const entries = readdirSync(source, { withFileTypes: true });
    mkdirSync(target, { recursive: true, mode: 0o700 });
    // Sorted alphabetically, a database comes before its journals.
    for (const entry of entries.sort((one, other) => (one.name < other.name ? -1 : 1))) {
      const [from, to] = [join(source, entry.name), join(target, entry.name)];
      if (entry.isDirectory()) carryTree(from, to, carryFile, tally);
      else if (entry.isFile() && !LIVE_DATABASE.test(entry.name)) carryOne(from, to, carryFile, tally);
    }
  });
  return tally;
}

export function carryOne(source: string, target: string, carryFile: CarryFile, tally: Tally): void {
  noteFailure(tally, () => {
    if (carryFile(source, target)) tally.written++;
  });
}

function noteFailure({ failures }: Tally, work: () => void): void {
  try {
    work();
  } catch (error) {
    // On a full disk the copying ends, since the services need the remaining space.
    if (errorCode(error) === "ENOSPC") throw error;
    failures.push(errorMessage(error));
  }
}

/** Summarises a copy for the log. Undefined if no file was written. */
export function summarize(what: string, { written, failures }: Tally, unit = ""): string | undefined {
  const [first] = failures;
  if (first) logMain(`macOS legacy ${what}: ${failures.length} could not be carried over, first ${first}`, "WARN");
  return written > 0 ? `${what}(${written}${unit})` : undefined;
}

/** A fingerprint of folders. Undefined if they have no files. */
export function fingerprintSubtrees(legacyRoot: string, subtrees: readonly string[]): Survey | undefined {
  const lines: string[] = [];
  function look(path: string): void {
    for (const entry of orElse(() => readdirSync(join(legacyRoot, path), { withFileTypes: true }), [])) {
      const name = `${path}/${entry.name}`;
      if (entry.isDirectory()) look(name);
      if (!entry.isFile() || LIVE_DATABASE.test(entry.name)) continue;
      const status = orElse(() => statSync(join(legacyRoot, name)), undefined);
      if (status) lines.push(`${name}:${status.size}:${Math.round(status.mtimeMs)}`);
    }
  }
  for (const subtree of subtrees) look(subtree);
  if (lines.length === 0) return undefined;
  const sourceFingerprint = createHash("sha256").update(lines.sort().join("\n")).digest("hex");
  return { sourceFingerprint, fileCount: lines.length };
}
