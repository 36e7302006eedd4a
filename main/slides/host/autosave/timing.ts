/** Determines when a changed document has to be saved, for autosave and for recovery checkpoints. */
const IDLE_MS = 30_000;
/** The maximum delay for a person who never pauses, as a multiple of the pause. */
const MAX_PAUSES = 4;
const BACKOFF_MS = [30_000, 60_000, 120_000];
const MAX_BACKOFF_MS = 300_000;

interface Timing {
  firstDirtyAt: number;
  lastDirtyAt: number;
  lastSeenRevision: number;
  failures: number;
  retryAt: number;
}

export interface AutoSaveState extends Timing {
  pausedForConflict?: boolean;
  /** Whether the person was told that the file can't be written. */
  isFailureReported?: boolean;
}

export interface RecoveryCheckpointState extends Timing {
  lastCheckpointRevision?: number;
  abandoned?: boolean;
  /** How long the last checkpoint took. */
  costMs?: number;
}

export function dirtySince(now: number, revision: number): Timing {
  return { firstDirtyAt: now, lastDirtyAt: now, lastSeenRevision: revision, failures: 0, retryAt: 0 };
}

export function isDue({ firstDirtyAt, lastDirtyAt, retryAt }: Timing, now: number, idleMs = IDLE_MS): boolean {
  return now >= retryAt && (now - lastDirtyAt >= idleMs || now - firstDirtyAt >= idleMs * MAX_PAUSES);
}

export function backOff(timing: Timing, now: number): void {
  timing.retryAt = now + (BACKOFF_MS[timing.failures++] ?? MAX_BACKOFF_MS);
}

export function forgetAllBut(states: Map<string, Timing>, open: ReadonlyMap<string, unknown>): void {
  for (const documentId of states.keys()) if (!open.has(documentId)) states.delete(documentId);
}
