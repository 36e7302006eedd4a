/**
 * Finds slides for the document, which knows them by their places. Others may move slides at any time, so a place is only
 * good until the next wait.
 */
import { CodedError, errorCode, isOneOf } from "../../../shared/index.ts";
import { runtime } from "./adapter.ts";
import { editor } from "./store.ts";

const RETRY_MS = 30;
const PATIENCE_MS = 10_000;

/** The present place of a slide. It is -1 if the slide is gone. */
export function placeOf(slideId: string | undefined): number {
  return editor.getState().slides.findIndex((slide) => slide.slideId === slideId);
}

/** Reads something by a place. Undefined if another slide may have been there at that time. */
export async function readInPlace<Answer>(read: () => Promise<Answer>): Promise<Answer | undefined> {
  const order = runtime.orderedSince();
  const answer = await read();
  return order !== undefined && order === runtime.orderedSince() ? answer : undefined;
}

export function pauseForOrder(): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, RETRY_MS));
}

/** Waits while others' new order is still on its way. An edit of several slides would be refused until then. */
export async function untilInOrder(): Promise<void> {
  const askedAt = performance.now();
  while (runtime.orderedSince() === undefined && performance.now() - askedAt < PATIENCE_MS) await pauseForOrder();
}

/** Asks the document about a slide until the answer is certainly about this one. Undefined if the slide is gone. */
export async function askSlide<Answer>(
  slideId: string | undefined,
  ask: (slideIndex: number) => Promise<Answer>,
): Promise<Answer | undefined> {
  const { documentKey } = editor.getState();
  for (const askedAt = performance.now(); performance.now() - askedAt < PATIENCE_MS; await pauseForOrder()) {
    const slideIndex = placeOf(slideId);
    if (slideIndex < 0 || documentKey !== editor.getState().documentKey) return undefined;
    const answer = await readInPlace(() => ask(slideIndex));
    if (answer !== undefined) return answer;
  }
  throw new CodedError("STALE_REVISION", "The slides are being moved all the time");
}

/**
 * Sends an edit, and repeats it for as long as the edits of others overtake it. `send` has to name the present place of
 * its slide each time.
 */
export async function untilAdmitted<Answer>(send: () => Promise<Answer>): Promise<Answer> {
  for (const askedAt = performance.now(); ; await pauseForOrder()) {
    try {
      return await send();
    } catch (error) {
      const isOvertaken = isOneOf(errorCode(error), ["REVISION_CONFLICT", "STALE_REVISION"]);
      if (!isOvertaken || performance.now() - askedAt > PATIENCE_MS) throw error;
    }
  }
}
