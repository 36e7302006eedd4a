/** Promises that are resolved by other code, have a time limit, or run in order. */
import { DesktopError } from "./errors.ts";

export interface Deferred<Value> {
  readonly promise: Promise<Value>;
  resolve(value: Value): void;
  reject(error: unknown): void;
}

/** A promise with its functions. If nobody waits for it, its rejection doesn't count as unhandled. */
export function deferred<Value = void>(): Deferred<Value> {
  let resolve: (value: Value) => void = ignore;
  let reject: (error: unknown) => void = ignore;
  const promise = new Promise<Value>((onValue, onError) => {
    resolve = onValue;
    reject = onError;
  });
  promise.catch(ignore);
  return { promise, resolve, reject };
}

export function within<Value>(limitMs: number, what: string, work: Promise<Value>): Promise<Value> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new DesktopError("DESKTOP_TIMEOUT", `${what} took too long`)), limitMs);
    work.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}

/** Runs steps one after another. If one fails, only its own caller gets the error. */
export class Sequence {
  #last: Promise<unknown> = Promise.resolve();

  run<Value>(step: () => Value | Promise<Value>): Promise<Value> {
    const result = this.#last.then(step);
    this.#last = result.catch(ignore);
    return result;
  }
}

/** Ignores errors of work on something that may be closed at any time, which makes the work unnecessary. */
export function ignore(): undefined {
  return undefined;
}
