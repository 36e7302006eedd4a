/** The old binary format is converted on a thread of its own, where a hostile file can be stopped. */
import { once } from "node:events";
import { Worker, type WorkerOptions } from "node:worker_threads";
import { errorMessage } from "../../../shared/index.ts";
import { WorkbookError } from "../package/index.ts";

const DEADLINE_MS = 60_000;
const MAX_HEAP_MB = 2048;
/** Reading makes millions of small things, most of them for a moment. */
const YOUNG_HEAP_MB = 192;

function startThread(options: WorkerOptions): Worker {
  if (!import.meta.url.endsWith(".ts"))
    return new Worker(new URL("../workers/old-workbook.js", import.meta.url), options);
  // Tests run the sources, which a thread doesn't understand by itself.
  const source = JSON.stringify(new URL("old-workbook.worker.ts", import.meta.url).href);
  const script = `import("tsx/esm/api").then(({ tsImport }) => tsImport(${source}, ${source}))`;
  return new Worker(script, { ...options, eval: true });
}

export async function convertXls(bytes: Uint8Array): Promise<Uint8Array> {
  const worker = startThread({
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
