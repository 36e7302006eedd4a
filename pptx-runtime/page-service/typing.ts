/** Groups typed text into steps of the history. A page sends it at each pause, and tells to which step it belongs. */
import { errorCode, isOneOf } from "../../shared/index.ts";
import type { RenderSlide, SlidesArg } from "../contract/index.ts";
import type { Call } from "./call.ts";
import { changeSlide, metricsOf, slideAt } from "./document.ts";
import { type ElementAddress, elementOp } from "./edit-ops.ts";

interface TypedStep {
  readonly step: number;
  /** Whether there was no other edit between the texts of this step. */
  readonly isWhole: boolean;
}

/** The last steps of a document, if all of them are text that was typed in the same view. */
export interface TypedSteps {
  readonly documentId: string;
  readonly revisionAfter: number;
  readonly steps: readonly TypedStep[];
}

type TextEdit = ElementAddress & Pick<SlidesArg<"editText">, "typing">;

/** Handles a method whose own fields are those of its op, except for `typing`. */
export function asTypedOp(op: "setText" | "setTableCell") {
  return async (call: Call, edit: TextEdit): Promise<RenderSlide | null> => {
    const { slideIndex, sourceId, groupId, typing, ...fields } = edit;
    const ops = [elementOp(op, { slideIndex, sourceId, groupId }, fields)];
    const view = call.context?.viewPageId;
    if (!typing || view === undefined) return changeSlide(call, slideIndex, ops);

    const { documentId, revision } = metricsOf(call);
    const last = call.typedSteps.get(view);
    const isLatest = last?.documentId === documentId && last.revisionAfter === revision;
    const steps = isLatest ? last.steps : [];
    const keep = (kept: readonly TypedStep[]) =>
      call.typedSteps.set(view, { documentId, revisionAfter: metricsOf(call).revision, steps: kept });

    const isSent = ({ step }: TypedStep) => step === typing.step;
    const place = steps.findIndex(isSent);
    const undone = typing.isUndone && place >= 0 ? steps.slice(place) : [];
    if (undone.length > 0 && undone.every(({ isWhole }) => isWhole) && (await undoSteps(call, undone.length))) {
      keep(steps.slice(0, place));
      return slideAt(call, slideIndex);
    }
    const continuesLastStep = steps.length > 0 && place === steps.length - 1;
    const slide = await changeSlide(call, slideIndex, ops, { continuesLastStep });
    if (slide) keep(continuesLastStep ? steps : [...steps, { step: typing.step, isWhole: !last?.steps.some(isSent) }]);
    return slide;
  };
}

/**
 * Undoes all of the steps or none. An agent's run may prevent that, or a step may no longer be in the history. In this
 * case, the old text is written again.
 */
async function undoSteps({ workspace, accessToken, historyBatches }: Call, count: number): Promise<boolean> {
  if (historyBatches.runId(accessToken) !== undefined) return false;
  const revision = () => workspace.documentMetrics(accessToken).revision;
  for (let undone = 0; undone < count; undone++) {
    try {
      await workspace.undo(accessToken, revision());
    } catch (error) {
      if (!isOneOf(errorCode(error), ["DOCUMENT_BUSY", "STEP_HELD_BY_RUN", "UNDO_EMPTY"])) throw error;
      for (; undone > 0; undone--) await workspace.redo(accessToken, revision());
      return false;
    }
  }
  return true;
}
