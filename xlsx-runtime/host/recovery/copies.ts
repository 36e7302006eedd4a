/** Recovery copies of unsaved workbooks. There is at most one for each workbook. */
import { createHash, randomUUID } from "node:crypto";
import { copyFile, readdir } from "node:fs/promises";
import { join } from "node:path";
import { rename } from "@quorvel/service-host/held-files";
import { readJson } from "@quorvel/service-host/small-files";
import { z } from "zod";
import { removeQuietly, writeDurableJson } from "../../../machine/index.ts";
import { log, requireRuntime } from "../state/runtime.ts";
import type { FileSession } from "../state/view.ts";

const recordSchema = z.object({
  /** The path of the workbook's file, or the id of a new workbook. */
  key: z.string(),
  /** The digest of the file when the copy was made. */
  baseDigest: z.string(),
  savedAtMs: z.number(),
});
export type CopyRecord = z.infer<typeof recordSchema>;

const NEW = "new:";

export function keyOfNewWorkbook(): string {
  return NEW + randomUUID();
}

/** The path that the workbook's file had, even if it has been moved. */
export function fileOfCopy({ key }: CopyRecord): string | undefined {
  return key.startsWith(NEW) ? undefined : key;
}

const folder = () => join(requireRuntime().options.app.paths.userData, "xlsx-recovery-copies");

function placeOf(key: string) {
  const name = createHash("sha256").update(key).digest("hex");
  const place = (ending: string) => join(folder(), name + ending);
  return {
    copyPath: place(".xlsx"),
    recordPath: place(".json"),
    restoredPath: place("-restored.xlsx"),
    unreadablePath: place("-unreadable.xlsx"),
  };
}

export function copyPathFor(key: string): string {
  return placeOf(key).copyPath;
}

/**
 * Moves a copy to another file, from which the restored workbook is read as long as it is open. Newer copies replace
 * the original one.
 */
export async function keepRestored(key: string): Promise<string> {
  const { copyPath, restoredPath } = placeOf(key);
  await copyFile(copyPath, restoredPath);
  return restoredPath;
}

/** Called when all changes since the restore were undone. The next start then offers the restored state again. */
async function returnToRestored(key: string): Promise<void> {
  const { copyPath, restoredPath } = placeOf(key);
  await copyFile(restoredPath, copyPath);
}

/** Must be called after the copy was written, since a record without a copy would be useless. */
export function recordCopy(record: CopyRecord): Promise<void> {
  return writeDurableJson(placeOf(record.key).recordPath, record);
}

/** An unreadable record is ignored, so that the workbook can still be opened. */
async function readRecord(path: string): Promise<CopyRecord | undefined> {
  const record = await readJson(path).catch((error) => log(`a recovery record can't be read: ${error}`, "WARN"));
  return recordSchema.safeParse(record).data;
}

export function findCopy(key: string): Promise<CopyRecord | undefined> {
  return readRecord(placeOf(key).recordPath);
}

/** All copies, the newest first. */
export async function listCopies(): Promise<CopyRecord[]> {
  const names = await readdir(folder()).catch(() => []);
  const records = await Promise.all(
    names.filter((name) => name.endsWith(".json")).map((name) => readRecord(join(folder(), name))),
  );
  return records.flatMap((record) => record ?? []).sort((a, b) => b.savedAtMs - a.savedAtMs);
}

/** Moves a copy that can't be opened, so that it is no longer offered. Returns its new path. */
export async function putCopyAside(key: string): Promise<string> {
  const { copyPath, recordPath, restoredPath, unreadablePath } = placeOf(key);
  await rename(copyPath, unreadablePath);
  for (const path of [recordPath, restoredPath]) await removeQuietly(path);
  return unreadablePath;
}

export async function removeCopy(key: string): Promise<void> {
  const { copyPath, recordPath, restoredPath } = placeOf(key);
  for (const path of [recordPath, copyPath, restoredPath]) await removeQuietly(path);
}

/**
 * Deletes the copy when the person has discarded the changes. A copy that is still being written or sent by the view
 * must not be offered as lost work later.
 */
export async function giveUpCopy(session: FileSession): Promise<void> {
  session.isGivenUp = true;
  await session.copying;
  await removeCopy(session.copyKey);
}

/** Deletes the copy when there are no unsaved changes. */
export async function dropOutdatedCopy({ copying, copyKey, isRestored }: FileSession): Promise<void> {
  await copying;
  // Until it is saved, a restored workbook exists only in its copy.
  await (isRestored ? returnToRestored(copyKey) : removeCopy(copyKey));
}
