/** When a dirty document is due, for autosave and for recovery checkpoints alike. */
const IDLE_MS = 30_000;
const DIRTY_CAP_MS = 120_000;
const BACKOFF_MS = [30_000, 60_000, 120_000];
const LONGEST_BACKOFF_MS = 300_000;

interface Timing {
  firstDirtyAt: number;
  lastDirtyAt: number;
  lastSeenRevision: number;
  failures: number;
  retryAt: number;
}

export interface AutoSaveState extends Timing {
  pausedForConflict?: boolean;
}

export interface RecoveryCheckpointState extends Timing {
  lastCheckpointRevision?: number;
  abandoned?: boolean;
}

export function dirtySince(now: number, revision: number): Timing {
  return { firstDirtyAt: now, lastDirtyAt: now, lastSeenRevision: revision, failures: 0, retryAt: 0 };
}

export function isDue({ firstDirtyAt, lastDirtyAt, retryAt }: Timing, now: number): boolean {
  return now >= retryAt && (now - lastDirtyAt >= IDLE_MS || now - firstDirtyAt >= DIRTY_CAP_MS);
}

export function backOff(timing: Timing, now: number): void {
  timing.retryAt = now + (BACKOFF_MS[timing.failures++] ?? LONGEST_BACKOFF_MS);
}

export function forgetAllBut(states: Map<string, Timing>, open: ReadonlyMap<string, unknown>): void {
  for (const documentId of states.keys()) if (!open.has(documentId)) states.delete(documentId);
}
