/** Describes for agents what the person sees beside the open thread, since people say "this page" and "these cells". */

import { withDeadline } from "../../../shared/index.ts";
import { openThreadId } from "../base/index.ts";

/**
 * How long a message waits for an editor's description: long enough for a slow machine, and not forever for an editor
 * that hangs.
 */
const PATIENCE_MS = 5000;

/** Gives `undefined` at once when nothing of its kind is in sight. */
type Describe = () => Promise<string | undefined> | undefined;

const describers: Describe[] = [];

/** Registers editors that can describe what is in sight. */
export function describeViews(describe: Describe): void {
  describers.push(describe);
}

/** Gives `undefined` at once unless an editor is opening beside the thread. */
type Opening = (threadId: string) => Promise<unknown> | undefined;

const openings: Opening[] = [];

/** Registers editors for which messages wait while they open, since a message may be about the document. */
export function waitForEditors(opening: Opening): void {
  openings.push(opening);
}

/** After this time the message is sent without the editor. The agent then opens the file by itself. */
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
