/** What the person looks at beside the open thread, in words for its agents: they say "this page" and "these cells". */

import { withDeadline } from "../../../shared/index.ts";
import { openThreadId } from "../base/index.ts";

/** An editor that hangs keeps no message from its way. One on a slow machine is waited for: people write "these cells". */
const PATIENCE_MS = 5000;

/** Answers `undefined` at once while it has nothing in sight. */
type Describe = () => Promise<string | undefined> | undefined;

const describers: Describe[] = [];

/** From now on these editors are asked too. */
export function describeViews(describe: Describe): void {
  describers.push(describe);
}

/** Answers `undefined` unless an editor is just opening beside the thread. */
type Opening = (threadId: string) => Promise<unknown> | undefined;

const openings: Opening[] = [];

/** From now on messages wait for these editors, since they may be about what opens there. */
export function waitForEditors(opening: Opening): void {
  openings.push(opening);
}

/** After that an agent opens the file by itself. */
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
