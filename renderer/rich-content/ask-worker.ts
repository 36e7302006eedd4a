import { deferred } from "../../shared/index.ts";

export class WorkerFailure extends Error {
  /** True after a timeout, and false after an error in the worker. */
  readonly isLate: boolean;

  constructor(message: string, isLate = false) {
    super(message);
    this.isLate = isLate;
  }
}

interface Limits {
  /** The time limit in milliseconds. Some texts are parsed for ever in a single call, which can't be interrupted. */
  readonly ms: number;
  readonly signal?: AbortSignal | undefined;
}

/**
 * Sends a question to a worker, and terminates it after the answer. So foreign content can't block the page. The
 * question may still be in the making while the worker starts.
 */
export function askWorker<Answer>(worker: Worker, question: unknown, { ms, signal }: Limits): Promise<Answer> {
  const { promise, resolve, reject } = deferred<Answer>();
  const tooLong = setTimeout(() => reject(new WorkerFailure("The time is up", true)), ms);
  const abort = () => reject(signal?.reason);
  signal?.addEventListener("abort", abort);
  worker.onmessage = ({ data }: MessageEvent<Answer>) => resolve(data);
  worker.onerror = (event) => {
    event.preventDefault();
    reject(new WorkerFailure(event.message));
  };
  Promise.resolve(question)
    .then((ready) => worker.postMessage(ready))
    .catch(reject);
  return promise.finally(() => {
    clearTimeout(tooLong);
    signal?.removeEventListener("abort", abort);
    worker.terminate();
  });
}
