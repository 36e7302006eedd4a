/** Has a workbook read by a worker of its own, which is ended with its answer. */
import { deferred } from "../../../shared/index.ts";
import type { XlsxPreview, XlsxPreviewAnswer, XlsxPreviewRequest } from "./protocol.ts";
import { t } from "./texts.ts";

/** Formulas can go on for ever within one call, where no clock is looked at. */
const EVALUATING_MS = 30_000;
const READING_MS = 60_000;

class WorkerFailure extends Error {}

function parseOnce(request: Omit<XlsxPreviewRequest, "type">, signal: AbortSignal): Promise<XlsxPreview> {
  const worker = new Worker(new URL("./xlsx-preview.worker.ts", import.meta.url), { type: "module" });
  const { promise, resolve, reject } = deferred<XlsxPreview>();
  const tooLong = setTimeout(
    () => reject(new WorkerFailure(t.tooSlow())),
    request.evaluates ? EVALUATING_MS : READING_MS,
  );
  const abort = () => reject(signal.reason);
  signal.addEventListener("abort", abort);
  worker.onmessage = ({ data }: MessageEvent<XlsxPreviewAnswer>) =>
    data.type === "preview" ? resolve(data.preview) : reject(new Error(t[data.problem]()));
  worker.onerror = (event) => {
    event.preventDefault();
    reject(new WorkerFailure(event.message || t.workerFailed()));
  };
  worker.postMessage({ type: "parse", ...request } satisfies XlsxPreviewRequest);
  return promise.finally(() => {
    clearTimeout(tooLong);
    signal.removeEventListener("abort", abort);
    worker.terminate();
  });
}

export async function parseWorkbook(bytes: ArrayBuffer, title: string, signal: AbortSignal): Promise<XlsxPreview> {
  try {
    return await parseOnce({ bytes, title, evaluates: true }, signal);
  } catch (error) {
    if (!(error instanceof WorkerFailure) || signal.aborted) throw error;
    return parseOnce({ bytes, title, evaluates: false }, signal);
  }
}
