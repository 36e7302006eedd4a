/** Keeps track of edits that aren't in the document yet: text that is being typed, and requests under way. */
import { reportFailure } from "./reporting.ts";

/**
 * What happens after the typed text has been sent. "read": an agent or an automatic save reads the document, which must
 * not affect the typing. "edit": an edit follows, so the undo step of the typing ends. "leave": the field may be
 * removed.
 */
export type AfterCommit = "read" | "edit" | "leave";

type Commit = (next: AfterCommit) => unknown;

const commits = new Set<Commit>();
const underWay = new Set<Promise<unknown>>();

/**
 * Registers a field that holds typed text. `commit` sends what has been typed since its last call, and leaves the field
 * open. It must read its field and its target before it waits for anything, since the field may be gone a moment later.
 * Until the field is left, it may keep back what can't be had without disturbing an input method.
 */
export function registerTransientEdit(commit: Commit): () => void {
  commits.add(commit);
  return () => commits.delete(commit);
}

const PAUSE_MS = 1000;
const MAX_UNSENT_MS = 2000;

/**
 * Calls `send` at each pause in the typing, and at least every two seconds, since text that wasn't sent is lost in a
 * crash.
 */
export function sendAtPauses(send: () => void) {
  let pause: ReturnType<typeof setTimeout> | undefined;
  let unsentSince: number | undefined;
  return {
    typed(): void {
      unsentSince ??= Date.now();
      clearTimeout(pause);
      const left = unsentSince + MAX_UNSENT_MS - Date.now();
      pause = setTimeout(
        () => {
          unsentSince = undefined;
          send();
        },
        Math.min(PAUSE_MS, left),
      );
    },
    stop: () => clearTimeout(pause),
  };
}

/** Sends all typed text to the document. It fails if any part does, so that nothing is saved or closed without it. */
export async function flushTransientEdits(next: AfterCommit = "edit"): Promise<void> {
  await Promise.all([...commits].map((commit) => commit(next)));
}

/** Sends all typed text before a field closes. */
export function commitTransientEdits(): Promise<void> {
  return flushTransientEdits("leave").catch(reportFailure);
}

export function trackEdit<Answer>(edit: Promise<Answer>): Promise<Answer> {
  const showBusy = () => globalThis.document?.body.toggleAttribute("data-editing", underWay.size > 0);
  function forget() {
    underWay.delete(edit);
    showBusy();
  }
  underWay.add(edit);
  showBusy();
  edit.then(forget, forget);
  return edit;
}

export function isEditUnderWay(): boolean {
  return underWay.size > 0;
}

/** Waits until the document holds everything that the person has done so far. */
export async function settle(next?: AfterCommit): Promise<void> {
  await flushTransientEdits(next);
  await Promise.allSettled(underWay);
}

/**
 * Runs `work` once the document holds all earlier edits. Later ones wait for it in turn, so `work` itself must not call
 * `settle`.
 */
export function afterEarlierEdits<Result>(work: () => Promise<Result>): Promise<Result> {
  const earlier = Promise.allSettled(underWay);
  return trackEdit(Promise.all([earlier, flushTransientEdits()]).then(work));
}
