/** An answer may end while the person is being asked what becomes of its document. */
import { setTimeout as sleep } from "node:timers/promises";

const POLL_MS = 200;
const LONGEST_DECISION_MS = 10 * 60_000;

interface ClosingDocument {
  /** Saves what the agent has done, and hands it over. */
  deliver(): Promise<unknown>;
  /** Whether it fails because nobody else can save the document until they have decided. */
  isClosing(error: unknown): boolean;
  /** Whether that was so, and now the editor has gone: at a quit it does once they have decided. */
  hasGone(error: unknown): boolean;
  deliverClosed(): Promise<void>;
}

export async function deliverOnceDecided(document: ClosingDocument): Promise<void> {
  for (const latest = Date.now() + LONGEST_DECISION_MS; ; await sleep(POLL_MS)) {
    try {
      await document.deliver();
      return;
    } catch (error) {
      if (document.hasGone(error)) return document.deliverClosed();
      if (!document.isClosing(error) || Date.now() > latest) throw error;
    }
  }
}
