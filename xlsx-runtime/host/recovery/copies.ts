/** Copies of unsaved workbooks, for the time after a crash: one for each workbook. */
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
  /** The path of the workbook's file, or what a new workbook is known by. */
  key: z.string(),
  /** Of the file when the copy was made. */
  baseDigest: z.string(),
  savedAtMs: z.number(),
});
export type CopyRecord = z.infer<typeof recordSchema>;

const NEW = "new:";

export function keyOfNewWorkbook(): string {
  return NEW + randomUUID();
}

/** The file that the copy's workbook had, wherever that is by now. */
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

/** What a restored workbook is read from, for as long as it is open: newer copies take the place of the one that was offered. */
export async function keepRestored(key: string): Promise<string> {
  const { copyPath, restoredPath } = placeOf(key);
  await copyFile(copyPath, restoredPath);
  return restoredPath;
}

/** All that was done since the restore was taken back: the next start offers what was restored. */
async function returnToRestored(key: string): Promise<void> {
  const { copyPath, restoredPath } = placeOf(key);
  await copyFile(restoredPath, copyPath);
}

/** The copy itself is there already: a record without it would offer nothing. */
export function recordCopy(record: CopyRecord): Promise<void> {
  return writeDurableJson(placeOf(record.key).recordPath, record);
}

/** What can't be read must not keep anyone from their workbook. */
async function readRecord(path: string): Promise<CopyRecord | undefined> {
  const record = await readJson(path).catch((error) => log(`a recovery record can't be read: ${error}`, "WARN"));
  return recordSchema.safeParse(record).data;
}

export function findCopy(key: string): Promise<CopyRecord | undefined> {
  return readRecord(placeOf(key).recordPath);
}

/** The newest first. */
export async function listCopies(): Promise<CopyRecord[]> {
  const names = await readdir(folder()).catch(() => []);
  const records = await Promise.all(
    names.filter((name) => name.endsWith(".json")).map((name) => readRecord(join(folder(), name))),
  );
  return records.flatMap((record) => record ?? []).sort((a, b) => b.savedAtMs - a.savedAtMs);
}

/** For a copy that can't be opened. Answers where it is from now on; nobody offers it again. */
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
 * Its user has given up what is not saved. A copy that is still being written would be offered as lost work, and so would one
 * that the view sends before it has gone or shows another workbook.
 */
export async function giveUpCopy(session: FileSession): Promise<void> {
  session.isGivenUp = true;
  await session.copying;
  await removeCopy(session.copyKey);
}

/** Nothing is unsaved any more. */
export async function dropOutdatedCopy({ copying, copyKey, isRestored }: FileSession): Promise<void> {
  await copying;
  // What was restored lies nowhere else until it is saved.
  await (isRestored ? returnToRestored(copyKey) : removeCopy(copyKey));
}
