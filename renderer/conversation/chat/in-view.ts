/**
 * Describes to agents what the person sees beside the open thread, since people refer to it as "this page" or "these
 * cells".
 */
import { withDeadline } from "../../../shared/index.ts";
import { openThreadId } from "../base/index.ts";

/**
 * The time that a message waits for an editor's description. It is enough for a slow computer, and limits the wait for
 * an editor that hangs.
 */
const PATIENCE_MS = 5000;

/** Describes what is visible in an editor. Returns `undefined` immediately if nothing of its kind is visible. */
type Describe = () => Promise<string | undefined> | undefined;

const describers: Describe[] = [];

/** Registers the function by which a kind of editor describes what is visible. */
export function describeViews(describe: Describe): void {
  describers.push(describe);
}

/** Waits for the editor that is opening beside a thread. Returns `undefined` immediately if there is none. */
type Opening = (threadId: string) => Promise<unknown> | undefined;

const openings: Opening[] = [];

/** Registers a kind of editor. Messages wait while one of them is opening, since they may be about its document. */
export function waitForEditors(opening: Opening): void {
  openings.push(opening);
}

/** The time after which a message is sent without waiting for the editor. The agent then opens the file itself. */
const OPENING_PATIENCE_MS = 15_000;

export function editorsOpening(threadId: string): Promise<unknown> | undefined {
  const waiting = openings.flatMap((opening) => opening(threadId) ?? []);
  return waiting.length > 0 ? withDeadline(Promise.all(waiting), OPENING_PATIENCE_MS, () => undefined) : undefined;
}

export async function inView(threadId: string): Promise<string | undefined> {
  if (threadId !== openThreadId()) return undefined;
  for (const describe of describers) {
    const view = describe();
    if (view) return withDeadline(view, PATIENCE_MS, () => undefined);
  }
  return undefined;
}
