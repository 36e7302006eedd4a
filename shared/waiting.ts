/** Ways to wait for other work. */

export interface Deferred<T> {
  readonly promise: Promise<T>;
  resolve(value: T): void;
  reject(reason: unknown): void;
}

/** A promise that is settled from outside. A failure that nobody waits for is dropped. */
export function deferred<T = void>(): Deferred<T> {
  let resolve: Deferred<T>["resolve"] = () => {};
  let reject: Deferred<T>["reject"] = () => {};
  const promise = new Promise<T>((...settle) => {
    [resolve, reject] = settle;
  });
  void ended(promise);
  return { promise, resolve, reject };
}

/** Completes when the work does, whether it succeeded or failed. */
export function ended(work: Promise<unknown>): Promise<void> {
  return work.then(ignore, ignore);
}

/** Starts the work at once, for an observer whose failure must not reach the caller. */
export function runUnobserved(work: () => unknown): void {
  void ended((async () => work())());
}

/** The work's outcome, or that of `onDeadline` when the time is up first. The work itself goes on. */
export async function withDeadline<T>(work: Promise<T>, timeoutMs: number, onDeadline: () => T): Promise<T> {
  const deadline = deferred();
  const timer = setTimeout(deadline.resolve, Math.min(timeoutMs, MAX_TIMER_MS));
  try {
    return await Promise.race([work, deadline.promise.then(onDeadline)]);
  } finally {
    clearTimeout(timer);
  }
}

/** Ends early, and without an error, when the signal is raised. */
export async function pause(ms: number, signal?: AbortSignal): Promise<void> {
  const stopped = deferred<unknown>();
  signal?.addEventListener("abort", stopped.resolve);
  if (!signal?.aborted) await withDeadline<unknown>(stopped.promise, ms, ignore);
  signal?.removeEventListener("abort", stopped.resolve);
}

/** The longest that work may hold up what else waits for its thread, such as a keystroke. */
const TURN_MS = 10;

/**
 * For long work on a thread that others need too: awaited between its steps, it lets them in when the time has come.
 * Strands of one work share one, or their turns would add up.
 */
export function turnTaker(): () => Promise<void> {
  let began = performance.now();
  let next: Promise<void> | undefined;
  const begin = () => {
    began = performance.now();
    next = undefined;
  };
  return async () => {
    if (!next && performance.now() - began < TURN_MS) return;
    next ??= pause(0).then(begin);
    await next;
  };
}

export function waitForAll(works: readonly Promise<void>[], timeoutMs: number): Promise<void> {
  return withDeadline(ended(Promise.all(works)), timeoutMs, ignore);
}

/** A timer that is set for longer fires at once. */
export const MAX_TIMER_MS = 2 ** 31 - 1;

function ignore(): void {}
