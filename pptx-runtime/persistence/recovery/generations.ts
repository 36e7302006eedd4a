/** Finds the recovery data of earlier runs, and decides what happens to them. */
import type { Dirent } from "node:fs";
import { readdir, rm, stat } from "node:fs/promises";
import { z } from "zod";
import {
  type DiskStamp,
  type DocumentOwnershipGuard,
  MAIN_PROCESS_SURFACE,
  type SaveGrant,
  sha256,
  unlessMissing,
} from "../../../machine/index.ts";
import { ended, errorCode } from "../../../shared/index.ts";
import { savePptx } from "../../file/index.ts";
import { examineCandidate } from "./downgrade-scan.ts";
import type { RecoveryRecord } from "./journal/records.ts";
import { RecoveryCoordinator } from "./recovery-coordinator.ts";
import { savesAttemptedAfter } from "./replay/save-history.ts";
import { inspectRecoveryGeneration } from "./store/inspection.ts";
import { generationPaths } from "./store/layout.ts";

export interface Generations {
  readonly rootDirectory: string;
  /**
   * The guard for recovery data. It is separate from that of documents, since a deck that is open again can have data
   * of an earlier opening, too.
   */
  readonly holds: DocumentOwnershipGuard;
}

export interface AbandonedWork {
  /** The path of the file that the work was done on. */
  readonly path: string | undefined;
  /** The stamp of that file at the time, if it is in the journal. */
  readonly diskStamp: DiskStamp | undefined;
  /** The grant under which the file was opened. */
  readonly saveGrant: SaveGrant | undefined;
  /** A complete presentation file. */
  readonly bytes: Uint8Array;
}

type Fate = "remove" | "keep";

interface AbandonedWorkHandlers {
  offer(work: AbandonedWork): Promise<Fate>;
  onUnreadable(recoveryId: string, error: unknown): Fate | Promise<Fate>;
}

const storedStamp = z.object({
  volumeId: z.string(),
  fileId: z.string(),
  size: z.number(),
  mtimeNs: z.string().regex(/^\d+$/),
  ctimeNs: z.string(),
}) satisfies z.ZodType<DiskStamp>;

const storedGrant = z.object({
  workspacePath: z.string(),
  sourceRole: z.enum(["input", "output", "upload"]),
  readRoot: z.string().optional(),
  threadId: z.string().optional(),
}) satisfies z.ZodType<SaveGrant>;

export const RECOVERY_OWNER = { processId: process.pid, surface: MAIN_PROCESS_SURFACE };

export function holdGeneration({ holds }: Generations, recoveryId: string) {
  return holds.acquire(sha256(`generation:${recoveryId}`), RECOVERY_OWNER);
}

/** Tells whether a generation exists. True if that can't be determined. */
export function hasGeneration({ rootDirectory }: Generations, recoveryId: string): Promise<boolean> {
  return unlessMissing(stat(generationPaths(rootDirectory, recoveryId).manifest)).then(Boolean, () => true);
}

export function removeGeneration({ rootDirectory }: Generations, recoveryId: string): Promise<void> {
  return rm(generationPaths(rootDirectory, recoveryId).directory, { recursive: true, force: true });
}

/**
 * Goes through the recovery data that no running program uses. Data without unsaved work are deleted, and unreadable
 * ones come last. If a deck has several, the latest work is offered last, so that it is applied on top of the others.
 */
export async function reviewAbandonedWork(generations: Generations, handlers: AbandonedWorkHandlers): Promise<void> {
  const unreadable: [recoveryId: string, error: unknown][] = [];
  for (const entry of await entriesByAge(generations.rootDirectory)) {
    await decide(generations, entry.name, async () => {
      try {
        const work = await unsavedWorkOf(generations, entry);
        return work ? await handlers.offer(work) : "remove";
      } catch (error) {
        unreadable.push([entry.name, error]);
        return "keep";
      }
    });
  }
  for (const [recoveryId, error] of unreadable)
    await decide(generations, recoveryId, () => handlers.onUnreadable(recoveryId, error));
}

async function entriesByAge(rootDirectory: string): Promise<Dirent[]> {
  const entries = (await unlessMissing(readdir(rootDirectory, { withFileTypes: true }))) ?? [];
  const writtenAt = async (entry: Dirent) => {
    const journal = await stat(generationPaths(rootDirectory, entry.name).journal).catch(() => undefined);
    return { entry, at: journal?.mtimeMs ?? 0 };
  };
  const dated = await Promise.all(entries.map(writtenAt));
  return dated.sort((one, other) => one.at - other.at).map(({ entry }) => entry);
}

async function decide(generations: Generations, recoveryId: string, choose: () => Fate | Promise<Fate>): Promise<void> {
  const hold = await holdGeneration(generations, recoveryId).catch(() => undefined);
  if (!hold) return;
  try {
    if ((await choose()) === "remove") await ended(removeGeneration(generations, recoveryId));
  } finally {
    await generations.holds.release(hold);
  }
}

async function unsavedWorkOf({ rootDirectory, holds }: Generations, entry: Dirent): Promise<AbandonedWork | undefined> {
  const { binding, classification, revision } = await examineCandidate(rootDirectory, entry);
  const looksClean = classification === "clean-compatible";
  if (looksClean) {
    // A failed save may have left the only copy of its edits here.
    const { records } = await inspectRecoveryGeneration(rootDirectory, entry.name);
    if (savesAttemptedAfter(records, revision).length === 0) return undefined;
  }
  const coordinator = new RecoveryCoordinator({ rootDirectory, ownership: holds, owner: RECOVERY_OWNER });
  const result = await coordinator.recover(entry.name).catch((error) => {
    if (errorCode(error) !== "RECOVERY_CHECKPOINT_MISSING") throw error;
  });
  if (result?.kind !== "recovered") return undefined;
  for (const lease of result.ownershipLeases) await holds.release(lease);
  if (looksClean && result.revision <= revision) return undefined;
  const { manifest, records } = await inspectRecoveryGeneration(rootDirectory, entry.name);
  const path = binding.kind === "bound" ? binding.canonicalPathKey.replace(/^dev:\d+:/, "") : undefined;
  const saveGrant = storedGrant.safeParse(manifest.saveGrant).data;
  return { path, diskStamp: latestStamp(records), saveGrant, bytes: await savePptx(result.opened) };
}

function latestStamp(records: readonly RecoveryRecord[]): DiskStamp | undefined {
  return records
    .map(({ diskStamp, expectedDiskStamp = diskStamp }) => storedStamp.safeParse(expectedDiskStamp).data)
    .findLast(Boolean);
}
