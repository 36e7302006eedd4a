import { deferred } from "../../shared/index.ts";

export class WorkerFailure extends Error {
  /** Else it broke down. */
  readonly isLate: boolean;

  constructor(message: string, isLate = false) {
    super(message);
    this.isLate = isLate;
  }
}

interface Limits {
  /** Some texts are read without end within one call, where no clock is looked at. */
  readonly ms: number;
  readonly signal?: AbortSignal | undefined;
}

/** One question to a worker of its own, which is ended with its answer. So nothing foreign can hold up the page. */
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
  worker.postMessage(question);
  return promise.finally(() => {
    clearTimeout(tooLong);
    signal?.removeEventListener("abort", abort);
    worker.terminate();
  });
}
