/** Has a workbook read by a worker of its own, which is ended with its answer. */
import { deferred } from "../../../shared/index.ts";
import type { WorkbookPreview, XlsxPreviewAnswer, XlsxPreviewRequest } from "./protocol.ts";
import { t } from "./texts.ts";

/** Formulas can go on for ever within one call, where no clock is looked at. */
const EVALUATING_MS = 30_000;
const READING_MS = 60_000;

class WorkerFailure extends Error {}

function parseOnce(bytes: ArrayBuffer, evaluates: boolean, signal: AbortSignal): Promise<WorkbookPreview> {
  const worker = new Worker(new URL("./xlsx-preview.worker.ts", import.meta.url), { type: "module" });
  const { promise, resolve, reject } = deferred<WorkbookPreview>();
  const tooLong = setTimeout(() => reject(new WorkerFailure(t.tooSlow())), evaluates ? EVALUATING_MS : READING_MS);
  const abort = () => reject(signal.reason);
  signal.addEventListener("abort", abort);
  worker.onmessage = ({ data }: MessageEvent<XlsxPreviewAnswer>) =>
    data.type === "preview" ? resolve(data.preview) : reject(new Error(t[data.problem]()));
  worker.onerror = (event) => {
    event.preventDefault();
    reject(new WorkerFailure(event.message || t.workerFailed()));
  };
  worker.postMessage({ type: "parse", bytes, evaluates } satisfies XlsxPreviewRequest);
  return promise.finally(() => {
    clearTimeout(tooLong);
    signal.removeEventListener("abort", abort);
    worker.terminate();
  });
}

export async function parseWorkbook(bytes: ArrayBuffer, signal: AbortSignal): Promise<WorkbookPreview> {
  try {
    return await parseOnce(bytes, true, signal);
  } catch (error) {
    if (!(error instanceof WorkerFailure) || signal.aborted) throw error;
    return parseOnce(bytes, false, signal);
  }
}
