/** Copies of unsaved workbooks, for the time after a crash: one for each workbook. */
import { createHash, randomUUID } from "node:crypto";
import { copyFile, readdir } from "node:fs/promises";
import { join } from "node:path";
import { z } from "zod";
import { removeQuietly } from "../../../pptx-runtime/host-services/index.ts";
import { readJson, writeDurableJson } from "../../../pptx-runtime/persistence/index.ts";
import { requireRuntime } from "../state/runtime.ts";

const recordSchema = z.object({
  /** The path of the workbook's file, or what a new workbook is known by. */
  key: z.string(),
  /** Of the file when the copy was made. */
  baseDigest: z.string(),
  savedAtMs: z.number(),
});
export type CopyRecord = z.infer<typeof recordSchema>;

/** New workbooks of this run are still open, or were given up. */
const RUN = `new:${randomUUID()}:`;

export function keyOfNewWorkbook(): string {
  return RUN + randomUUID();
}

const folder = () => join(requireRuntime().options.app.paths.userData, "xlsx-recovery-copies");

function placeOf(key: string) {
  const name = createHash("sha256").update(key).digest("hex");
  const place = (ending: string) => join(folder(), name + ending);
  return { copyPath: place(".xlsx"), recordPath: place(".json"), restoredPath: place("-restored.xlsx") };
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
export async function returnToRestored(key: string): Promise<void> {
  const { copyPath, restoredPath } = placeOf(key);
  await copyFile(restoredPath, copyPath);
}

/** The copy itself is there already: a record without it would offer nothing. */
export function recordCopy(record: CopyRecord): Promise<void> {
  return writeDurableJson(placeOf(record.key).recordPath, record);
}

async function readRecord(path: string): Promise<CopyRecord | undefined> {
  return recordSchema.safeParse(await readJson(path)).data;
}

export function findCopy(key: string): Promise<CopyRecord | undefined> {
  return readRecord(placeOf(key).recordPath);
}

/** The latest that an earlier run left of a workbook without a file. */
export async function findCopyOfNewWorkbook(): Promise<CopyRecord | undefined> {
  const names = await readdir(folder()).catch(() => []);
  const records = await Promise.all(
    names.filter((name) => name.endsWith(".json")).map((name) => readRecord(join(folder(), name))),
  );
  return records
    .flatMap((record) => (record?.key.startsWith("new:") && !record.key.startsWith(RUN) ? record : []))
    .sort((a, b) => b.savedAtMs - a.savedAtMs)[0];
}

export async function removeCopy(key: string): Promise<void> {
  const { copyPath, recordPath, restoredPath } = placeOf(key);
  for (const path of [recordPath, copyPath, restoredPath]) await removeQuietly(path);
}
