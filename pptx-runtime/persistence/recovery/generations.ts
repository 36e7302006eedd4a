/** Which generations belong to a running program, and what becomes of the others. */
import type { Dirent } from "node:fs";
import { readdir, rm, stat } from "node:fs/promises";
import { basename } from "node:path";
import { errorCode } from "../../../shared/index.ts";
import { savePptx } from "../../file/index.ts";
import { type DocumentOwnershipGuard, MAIN_PROCESS_SURFACE, sha256, unlessMissing } from "../../host-services/index.ts";
import { examineCandidate } from "./downgrade-scan.ts";
import { RecoveryCoordinator } from "./recovery-coordinator.ts";
import { savesAttemptedAfter } from "./replay/save-history.ts";
import { inspectRecoveryGeneration } from "./store/inspection.ts";
import { generationPaths } from "./store/layout.ts";

export interface Generations {
  readonly rootDirectory: string;
  /** Not the documents' guard: a deck that has been opened again must not hide its earlier generation. */
  readonly holds: DocumentOwnershipGuard;
}

export interface AbandonedWork {
  /** Of the file that the work was done on. */
  readonly fileName: string | undefined;
  /** A complete presentation file. */
  readonly bytes: Uint8Array;
}

export interface AbandonedWorkHandlers {
  offer(work: AbandonedWork): Promise<"remove" | "keep">;
  onUnreadable(recoveryId: string, error: unknown): void;
}

export const RECOVERY_OWNER = { processId: process.pid, surface: MAIN_PROCESS_SURFACE };

export function holdGeneration({ holds }: Generations, recoveryId: string) {
  return holds.acquire(sha256(`generation:${recoveryId}`), RECOVERY_OWNER);
}

/** Where that cannot be told, it may be there. */
export function hasGeneration({ rootDirectory }: Generations, recoveryId: string): Promise<boolean> {
  return unlessMissing(stat(generationPaths(rootDirectory, recoveryId).manifest)).then(Boolean, () => true);
}

export function removeGeneration({ rootDirectory }: Generations, recoveryId: string): Promise<void> {
  return rm(generationPaths(rootDirectory, recoveryId).directory, { recursive: true, force: true });
}

/** Goes through the generations that nobody holds. Those without unsaved work go; unreadable ones stay. */
export async function reviewAbandonedWork(generations: Generations, handlers: AbandonedWorkHandlers): Promise<void> {
  for (const entry of (await unlessMissing(readdir(generations.rootDirectory, { withFileTypes: true }))) ?? []) {
    const recoveryId = entry.name;
    const hold = await holdGeneration(generations, recoveryId).catch(() => undefined);
    if (!hold) continue;
    try {
      const work = await unsavedWorkOf(generations, entry);
      const fate = work ? await handlers.offer(work) : "remove";
      if (fate === "remove") await removeGeneration(generations, recoveryId);
    } catch (error) {
      handlers.onUnreadable(recoveryId, error);
    } finally {
      await generations.holds.release(hold);
    }
  }
}

async function unsavedWorkOf({ rootDirectory, holds }: Generations, entry: Dirent): Promise<AbandonedWork | undefined> {
  const { binding, classification, revision } = await examineCandidate(rootDirectory, entry);
  const looksClean = classification === "clean-compatible";
  if (looksClean) {
    // A save that failed may have left the only copy of its edits here.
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
  const fileName = binding.kind === "bound" ? basename(binding.canonicalPathKey) : undefined;
  return { fileName, bytes: await savePptx(result.opened) };
}
