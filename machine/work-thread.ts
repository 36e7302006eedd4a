/** Runs work on files from others in a thread. A small file can cause hours of work, and a thread can be stopped. */
import { once } from "node:events";
import { Worker, type WorkerOptions } from "node:worker_threads";
import { AsyncMutex } from "../shared/index.ts";

const IDLE_MS = 20_000;

/** Starts a thread with `NAME.worker.ts`. `here` is the URL of a module in the same folder. */
export function startThread(name: string, here: string, options: WorkerOptions): Worker {
  if (!here.endsWith(".ts")) return new Worker(new URL(`../workers/${name}.js`, here), options);
  // Tests run the sources, which have to be compiled for a thread.
  const source = JSON.stringify(new URL(`${name}.worker.ts`, here).href);
  const script = `import("tsx/esm/api").then(({ tsImport }) => tsImport(${source}, ${source}))`;
  return new Worker(script, { ...options, eval: true });
}

/** A thread that answers one request after the other. It ends after a while without requests. */
export class WorkThread<Request, Answer> {
  readonly #start: () => Worker;
  readonly #longestMs: number;
  readonly #turns = new AsyncMutex();
  #worker: Worker | undefined;
  #idle: NodeJS.Timeout | undefined;

  constructor(start: () => Worker, longestMs: number) {
    this.#start = start;
    this.#longestMs = longestMs;
  }

  /** Sends a request. Fails if the work exceeds the limits for time or memory, or immediately if it is aborted. */
  ask(request: Request, signal?: AbortSignal): Promise<Answer> {
    return new Promise((resolve, reject) => {
      // The work of others may take long before this request is processed.
      signal?.addEventListener("abort", () => reject(signal.reason), { once: true });
      this.#turns.run(() => this.#answer(request, signal)).then(resolve, reject);
    });
  }

  async #answer(request: Request, signal?: AbortSignal): Promise<Answer> {
    signal?.throwIfAborted();
    clearTimeout(this.#idle);
    const worker = this.#worker ?? this.#begin();
    const limit = AbortSignal.timeout(this.#longestMs);
    const answered = once(worker, "message", { signal: signal ? AbortSignal.any([signal, limit]) : limit });
    worker.postMessage(request);
    try {
      const [answer] = await answered;
      return answer;
    } catch (error) {
      // The thread is ended, since it would delay the next request.
      this.#dismiss();
      throw limit.aborted ? limit.reason : error;
    } finally {
      this.#idle = setTimeout(() => this.#dismiss(), IDLE_MS).unref();
    }
  }

  #begin(): Worker {
    const worker = this.#start();
    // The error is also reported to the request. It may arrive after the thread was replaced.
    worker.on("error", () => this.#worker === worker && this.#dismiss());
    worker.unref();
    this.#worker = worker;
    return worker;
  }

  #dismiss(): void {
    void this.#worker?.terminate();
    this.#worker = undefined;
  }
}
