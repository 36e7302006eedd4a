/**
 * Builds a deck in several transactions. If one fails, the earlier ones are kept, and the agent is told how many there
 * were.
 */
import type { OpRecord } from "../../ops/index.ts";
import type { DeckSnapshot } from "../adapter/records.ts";
import { type ErrorPayload, serverErrorPayload } from "../errors.ts";
import { ToolRefusal } from "../framework/results.ts";
import type { ToolCall } from "../framework/tool-call.ts";
import { currentMutationReceipt } from "../mutation-receipt.ts";
import { MAX_BATCH_OPS } from "../ops/deck-units.ts";

interface BuildProgress {
  /** The number of batches that have been committed. */
  readonly batches: number;
  /**
   * The deck as it was last read. If the result of the last commit couldn't be read, this has its revision, but the
   * earlier pages.
   */
  readonly snapshot: DeckSnapshot;
  readonly error?: ErrorPayload;
  /** Whether the result of the last batch couldn't be read. */
  readonly isUnread?: boolean;
}

/** Divides the operations into as few batches as possible, in order and without splitting a group. */
export function inBatches(groups: readonly (readonly OpRecord[])[]): OpRecord[][] {
  const batches: OpRecord[][] = [];
  for (const group of groups.filter(({ length }) => length > 0)) {
    const open = batches.at(-1);
    if (open && open.length + group.length <= MAX_BATCH_OPS) open.push(...group);
    else batches.push([...group]);
  }
  return batches;
}

/**
 * Applies batches one after another. Each depends on the revision that the one before it made, so another writer's
 * change in between ends the build.
 */
export async function applyBatches(
  call: ToolCall,
  before: DeckSnapshot,
  batches: readonly (readonly OpRecord[])[],
  expectedRevision = before.revision,
): Promise<BuildProgress> {
  let progress: BuildProgress = { batches: 0, snapshot: before };
  let revision = expectedRevision;
  try {
    for (const commands of batches) {
      const { mutation, snapshot } = await call.mutate({ commands, expectedRevision: revision });
      const { applied, failures = ["batch rejected"] } = mutation.transaction;
      if (!applied) throw new Error(JSON.stringify(failures));
      progress = { batches: progress.batches + 1, snapshot };
      revision = mutation.revisionAfter;
    }
    return progress;
  } catch (thrown) {
    const error = serverErrorPayload(thrown);
    const receipt = currentMutationReceipt();
    if (!receipt || receipt.revisionAfter <= progress.snapshot.revision) return { ...progress, error };
    const snapshot = { ...progress.snapshot, revision: receipt.revisionAfter, stateId: receipt.stateId };
    return { batches: progress.batches + 1, snapshot, error, isUnread: true };
  }
}

export function listedPages({ slideIds }: DeckSnapshot) {
  return slideIds.map((slideId, slideIndex) => ({ slideId, slideIndex }));
}

/**
 * Throws if the plan has problems. The plan is a file next to the template, or part of the call if `isWithin` is set.
 */
export function assertPlanHolds(tool: string, problems: readonly string[], isWithin = false): void {
  if (problems.length === 0) return;
  const what = isWithin
    ? `Nothing was built. Mend the pages, and call ${tool} again:`
    : `${tool} 需要与之一致的 page-plan.json：`;
  throw new ToolRefusal(what + problems.map((problem) => `\n- ${problem}`).join(""));
}
