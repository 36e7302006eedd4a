/** Saves every changed deck to the recovery store, whatever the autosave preference is. */
import { ended } from "../../../../shared/index.ts";
import type { SlidesHost } from "../state/host.ts";
import { logHost } from "../state/log.ts";
import { metricsOf, writingEditors } from "../state/lookups.ts";
import { backOff, dirtySince, forgetAllBut, isDue, type RecoveryCheckpointState } from "./timing.ts";

const MAX_RECOVERY_CHECKPOINT_FAILURES = 5;
/**
 * The pause after which a deck is saved. Checkpoints are also made without a pause, so that a crash never loses more
 * than a few seconds of work.
 */
const IDLE_MS = 1000;
/** The maximum time between two checkpoints. The longer one takes to write, the later the next one is made. */
const MAX_REST_MS = 30_000;
const REST_PER_COST = 10;

export async function runRecoveryCheckpoints(host: SlidesHost, now: number): Promise<void> {
  const accesses = new Map<string, string>();
  for (const editor of writingEditors(host)) {
    const access = host.registry.getForHost(editor.id)?.accessToken;
    const documentId = metricsOf(host, editor)?.documentId;
    if (access && documentId) accesses.set(documentId, access);
  }
  for (const [documentId, access] of accesses) {
    if (host.phase !== "active") return;
    await checkpointIfDue(host, access, now).catch((error) => noteFailure(host, documentId, error, now));
  }
  forgetAllBut(host.recoveryCheckpointStates, accesses);
}

/**
 * Makes a checkpoint while a question is open about the changes of a closing document. The regular checkpoints leave
 * out such documents, and the question may be open for hours.
 */
export function checkpointDuringQuestion({ workspace }: SlidesHost): void {
  void ended(workspace.checkpointSettledDocuments());
}

function shouldCreatePptxRecoveryCheckpoint(state: RecoveryCheckpointState, revision: number, now: number): boolean {
  const { abandoned, lastCheckpointRevision, firstDirtyAt, costMs = 0 } = state;
  if (abandoned || lastCheckpointRevision === revision) return false;
  // A checkpoint resets `firstDirtyAt`, so this is also the time since the last one.
  const hasRested = now - firstDirtyAt >= Math.min(costMs * REST_PER_COST, MAX_REST_MS);
  return hasRested && isDue(state, now, IDLE_MS);
}

async function checkpointIfDue(host: SlidesHost, access: string, now: number): Promise<void> {
  const { workspace, recoveryCheckpointStates: states } = host;
  const { documentId, revision, dirty } = workspace.recoveryStatus(access);
  const state = states.get(documentId);
  if (!dirty) return void states.delete(documentId);
  if (!state) return void states.set(documentId, dirtySince(now, revision));
  if (state.lastSeenRevision !== revision) {
    Object.assign(state, dirtySince(now, revision), { firstDirtyAt: state.firstDirtyAt, abandoned: false });
  }
  if (!shouldCreatePptxRecoveryCheckpoint(state, revision, now)) return;

  const startedAt = Date.now();
  const result = await workspace.checkpointRecovery(access);
  const costMs = Date.now() - startedAt;
  if (result.kind === "clean") states.delete(documentId);
  if (result.kind !== "checkpointed") return;
  const after = workspace.recoveryStatus(access);
  if (!after.dirty) return void states.delete(documentId);
  states.set(documentId, { ...dirtySince(now, after.revision), lastCheckpointRevision: result.revision, costMs });
}

function noteFailure(host: SlidesHost, documentId: string, error: unknown, now: number): void {
  const state = host.recoveryCheckpointStates.get(documentId);
  if (!state) return;
  backOff(state, now);
  state.abandoned = state.failures >= MAX_RECOVERY_CHECKPOINT_FAILURES;
  const outcome = state.abandoned
    ? `abandoned after ${state.failures} failures: ${documentId} revision=${state.lastSeenRevision}`
    : "failed:";
  logHost(`recovery checkpoint ${outcome} ${error}`, "WARN");
}
