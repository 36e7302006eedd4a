/**
 * Encodes pictures as PNG on threads of their own. That takes longer than painting, so the next ones are painted
 * meanwhile.
 */
import { clamp, type Deferred, deferred } from "../../../shared/index.ts";

const MAX_WRITERS = 4;
const FAILED = "PNG export encoding failed";

interface Writer {
  readonly worker: Worker;
  /** The pictures that the worker has yet to encode, in the order in which they were sent. */
  readonly waiting: Deferred<Blob>[];
}

export class PngWriters {
  readonly #writers: readonly Writer[];
  #written = 0;

  constructor() {
    const count = clamp(navigator.hardwareConcurrency - 1, 1, MAX_WRITERS);
    this.#writers = Array.from({ length: count }, startWriter);
  }

  async write(canvas: HTMLCanvasElement): Promise<Blob> {
    const picture = await createImageBitmap(canvas);
    const writer = this.#writers[this.#written++ % this.#writers.length];
    const png = deferred<Blob>();
    writer?.waiting.push(png);
    writer?.worker.postMessage(picture, [picture]);
    return png.promise;
  }

  /** Ends all workers. Pictures that haven't been encoded yet never will be. */
  close(): void {
    for (const { worker } of this.#writers) worker.terminate();
  }
}

function startWriter(): Writer {
  const worker = new Worker(new URL("./png.worker.ts", import.meta.url), { type: "module" });
  const waiting: Deferred<Blob>[] = [];
  worker.onmessage = ({ data }: MessageEvent<Blob | null>) => {
    const png = waiting.shift();
    if (data) png?.resolve(data);
    else png?.reject(new Error(FAILED));
  };
  worker.onerror = ({ message }) => {
    for (const { reject } of waiting.splice(0)) reject(new Error(message || FAILED));
  };
  return { worker, waiting };
}
