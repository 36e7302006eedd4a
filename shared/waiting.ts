/** Ways to wait for other work. */

export interface Deferred<T> {
  readonly promise: Promise<T>;
  resolve(value: T): void;
  reject(reason: unknown): void;
}

/** A promise that is settled from outside. If it is rejected and nobody waits for it, the error is ignored. */
export function deferred<T = void>(): Deferred<T> {
  let resolve: Deferred<T>["resolve"] = () => {};
  let reject: Deferred<T>["reject"] = () => {};
  const promise = new Promise<T>((...settle) => {
    [resolve, reject] = settle;
  });
  void ended(promise);
  return { promise, resolve, reject };
}

/** Resolves when the work has ended, whether it succeeded or failed. */
export function ended(work: Promise<unknown>): Promise<void> {
  return work.then(ignore, ignore);
}

/** Starts work whose errors are ignored, such as the call of an observer. */
export function runUnobserved(work: () => unknown): void {
  void ended((async () => work())());
}

/** Returns the result of the work, or that of `onDeadline` if the time is up first. The work itself continues. */
export async function withDeadline<T>(work: Promise<T>, timeoutMs: number, onDeadline: () => T): Promise<T> {
  const deadline = deferred();
  const timer = setTimeout(deadline.resolve, Math.min(timeoutMs, MAX_TIMER_MS));
  try {
    return await Promise.race([work, deadline.promise.then(onDeadline)]);
  } finally {
    clearTimeout(timer);
  }
}

/** Waits for some time. Ends early, without an error, when the signal is aborted. */
export async function pause(ms: number, signal?: AbortSignal): Promise<void> {
  const stopped = deferred<unknown>();
  signal?.addEventListener("abort", stopped.resolve);
  if (!signal?.aborted) await withDeadline<unknown>(stopped.promise, ms, ignore);
  signal?.removeEventListener("abort", stopped.resolve);
}

/** The longest time in milliseconds for which work may block its thread, for example for a keystroke. */
const TURN_MS = 10;

/**
 * For long work on a thread that others need, too. The returned function is awaited between the steps, and lets other
 * work run when the time is up. Parallel parts of the same work should share one function, or their times would add up.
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

/** The maximum delay of a timer. Timers with a longer one fire at once. */
export const MAX_TIMER_MS = 2 ** 31 - 1;

function ignore(): void {}
