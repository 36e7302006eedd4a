/**
 * Converts files in the old binary format. This runs in a thread, which can be stopped if a malicious file takes too
 * long.
 */
import { once } from "node:events";
import { startThread } from "../../../machine/index.ts";
import { errorMessage } from "../../../shared/index.ts";
import { WorkbookError } from "../package/index.ts";

const DEADLINE_MS = 60_000;
const MAX_HEAP_MB = 2048;
/** The memory limit for short-lived objects, of which reading creates millions. */
const YOUNG_HEAP_MB = 192;

export async function convertXls(bytes: Uint8Array): Promise<Uint8Array> {
  const worker = startThread("old-workbook", import.meta.url, {
    execArgv: [],
    workerData: bytes,
    resourceLimits: { maxOldGenerationSizeMb: MAX_HEAP_MB, maxYoungGenerationSizeMb: YOUNG_HEAP_MB },
  });
  try {
    const [converted] = await once(worker, "message", { signal: AbortSignal.timeout(DEADLINE_MS) });
    return converted;
  } catch (cause) {
    if (/password|encrypt/i.test(errorMessage(cause)))
      throw new WorkbookError("XLSX_ENCRYPTED", "The workbook is protected by a password.", { cause });
    throw new WorkbookError("XLSX_DAMAGED", `The workbook can't be converted: ${errorMessage(cause)}`, { cause });
  } finally {
    await worker.terminate();
  }
}
