/** Reads a workbook in a worker, which is terminated after its answer. */
import { askWorker, WorkerFailure } from "../../rich-content/index.ts";
import type { XlsxFile, XlsxPreview, XlsxPreviewAnswer, XlsxPreviewRequest } from "./protocol.ts";
import { t } from "./texts.ts";

/** The time limit for formulas. A single call can run for ever, and can't be interrupted. */
const EVALUATING_MS = 30_000;
const READING_MS = 60_000;

/** The time after an answer until the next worker is started. Meanwhile, the page draws the preview. */
const DRAWING_MS = 500;
/** The time for which a started worker waits for a file. */
const WAITING_MS = 5 * 60_000;

const startWorker = () => new Worker(new URL("./xlsx-preview.worker.ts", import.meta.url), { type: "module" });

/** The worker for the next file, which has already loaded its modules. */
let next: Worker | undefined;

function prepareNext(): void {
  if (next) return;
  const worker = startWorker();
  const forget = () => {
    if (next !== worker) return;
    worker.terminate();
    next = undefined;
  };
  worker.onerror = forget;
  setTimeout(forget, WAITING_MS);
  worker.postMessage({ type: "prepare" } satisfies XlsxPreviewRequest);
  next = worker;
}

function takeWorker(): Worker {
  const worker = next ?? startWorker();
  next = undefined;
  return worker;
}

interface Request extends Pick<XlsxFile, "evaluates" | "title"> {
  readonly file: Promise<ArrayBuffer>;
}

async function parseOnce({ file, ...request }: Request, signal: AbortSignal): Promise<XlsxPreview> {
  const question = file.then((bytes): XlsxPreviewRequest => ({ type: "parse", bytes, ...request }));
  const ms = request.evaluates ? EVALUATING_MS : READING_MS;
  const answer = await askWorker<XlsxPreviewAnswer>(takeWorker(), question, { ms, signal });
  setTimeout(prepareNext, DRAWING_MS);
  if (answer.type === "preview") return answer.preview;
  throw new Error(t[answer.problem]());
}

export async function parseWorkbook(
  file: Promise<ArrayBuffer>,
  title: string,
  signal: AbortSignal,
): Promise<XlsxPreview> {
  try {
    return await parseOnce({ file, title, evaluates: true }, signal);
  } catch (error) {
    if (!(error instanceof WorkerFailure) || signal.aborted) throw error;
    return parseOnce({ file, title, evaluates: false }, signal).catch((failure) => {
      if (!(failure instanceof WorkerFailure)) throw failure;
      throw new Error(failure.isLate ? t.tooSlow() : failure.message || t.workerFailed());
    });
  }
}
