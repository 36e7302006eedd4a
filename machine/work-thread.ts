/** Foreign files are read on a thread of their own: a small one can ask for hours of work, and a thread can be stopped. */
import { once } from "node:events";
import { Worker, type WorkerOptions } from "node:worker_threads";
import { AsyncMutex } from "../shared/index.ts";

const IDLE_MS = 20_000;

/** `here` is the address of the module beside which `NAME.worker.ts` lies. */
export function startThread(name: string, here: string, options: WorkerOptions): Worker {
  if (!here.endsWith(".ts")) return new Worker(new URL(`../workers/${name}.js`, here), options);
  // Tests run the sources, which a thread doesn't understand by itself.
  const source = JSON.stringify(new URL(`${name}.worker.ts`, here).href);
  const script = `import("tsx/esm/api").then(({ tsImport }) => tsImport(${source}, ${source}))`;
  return new Worker(script, { ...options, eval: true });
}

/** Answers each request by one message, one after the other. The thread ends when nobody has asked for a while. */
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

  /** Fails when the work takes too long or too much, and at once when it is given up. */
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
