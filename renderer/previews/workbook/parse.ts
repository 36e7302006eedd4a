/** Reads a workbook in a worker, which is terminated after its answer. */
import { askWorker, WorkerFailure } from "../../rich-content/index.ts";
import type { XlsxPreview, XlsxPreviewAnswer, XlsxPreviewRequest } from "./protocol.ts";
import { t } from "./texts.ts";

/** The time limit for formulas. A single call can run for ever, and can't be interrupted. */
const EVALUATING_MS = 30_000;
const READING_MS = 60_000;

async function parseOnce(request: Omit<XlsxPreviewRequest, "type">, signal: AbortSignal): Promise<XlsxPreview> {
  const worker = new Worker(new URL("./xlsx-preview.worker.ts", import.meta.url), { type: "module" });
  const question: XlsxPreviewRequest = { type: "parse", ...request };
  const ms = request.evaluates ? EVALUATING_MS : READING_MS;
  const answer = await askWorker<XlsxPreviewAnswer>(worker, question, { ms, signal });
  if (answer.type === "preview") return answer.preview;
  throw new Error(t[answer.problem]());
}

export async function parseWorkbook(bytes: ArrayBuffer, title: string, signal: AbortSignal): Promise<XlsxPreview> {
  try {
    return await parseOnce({ bytes, title, evaluates: true }, signal);
  } catch (error) {
    if (!(error instanceof WorkerFailure) || signal.aborted) throw error;
    return parseOnce({ bytes, title, evaluates: false }, signal).catch((failure) => {
      if (!(failure instanceof WorkerFailure)) throw failure;
      throw new Error(failure.isLate ? t.tooSlow() : failure.message || t.workerFailed());
    });
  }
}
