/** Copies files that the data root lacks, or has in an older version. A newer file is never replaced. */
import { existsSync, type Stats, statSync } from "node:fs";
import { atomicCopy, sha256OfFile } from "./whole-files.ts";

/** Matches a database's journal files. Beside another version of the database, they would ruin it. */
const JOURNAL = /-(wal|shm|journal)$/;

export function mirrorFile(source: string, target: string): boolean {
  const older = statSync(source);
  const current = statSync(target, { throwIfNoEntry: false });
  if (current && (current.mtime > older.mtime || isCopy(older, current))) return false;
  const database = source.replace(JOURNAL, "");
  if (database !== source && existsSync(database) && !isCopy(statSync(database), statSync(target.replace(JOURNAL, ""))))
    return false;
  // An older release that was run again may have changed the file's time without changing its content.
  if (current?.size === older.size && sha256OfFile(source) === sha256OfFile(target)) return false;
  return atomicCopy(source, target);
}

function isCopy(source: Stats, target: Stats): boolean {
  return target.size === source.size && target.mtime.getTime() === source.mtime.getTime();
}
