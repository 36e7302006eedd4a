/** An answer may end while the person is being asked what becomes of its document. */
import { setTimeout as sleep } from "node:timers/promises";
import { deferred } from "../../shared/index.ts";

const POLL_MS = 200;
const LONGEST_DECISION_MS = 10 * 60_000;

interface OpenInEditor {
  /** It has met that question, and nobody else can save the document until they have decided. */
  isBeingClosed: boolean;
}

interface Delivery {
  /** Saves what the agent has done, and hands it over. */
  deliver(): Promise<unknown>;
  isClosing(error: unknown): boolean;
  isGone(error: unknown): boolean;
  deliverClosed(): Promise<void>;
}

/** At a quit the editor goes once they have decided, and then the program ends: `parting`. A call may stay unanswered. */
export async function deliverOnceDecided(
  document: OpenInEditor,
  { deliver, isClosing, isGone, deliverClosed }: Delivery,
  parting: AbortSignal,
): Promise<void> {
  for (const latest = Date.now() + LONGEST_DECISION_MS; ; await sleep(POLL_MS)) {
    try {
      await unlessGone(document, deliver(), parting);
      if (!document.isBeingClosed || !parting.aborted) return;
    } catch (error) {
      document.isBeingClosed ||= isClosing(error);
      const isUndecided = isClosing(error) && Date.now() < latest;
      if (isUndecided && !parting.aborted) continue;
      if (!isUndecided && !isGone(error)) throw error;
    }
    return deliverClosed();
  }
}

/** Waits for `work`, but not for an editor that goes before the program does. */
export async function unlessGone(
  document: OpenInEditor | undefined,
  work: Promise<unknown>,
  parting: AbortSignal,
): Promise<void> {
  if (!document?.isBeingClosed) return void (await work);
  const parted = deferred();
  parting.addEventListener("abort", () => parted.resolve(), { once: true });
  if (!parting.aborted) await Promise.race([work, parted.promise]);
}
