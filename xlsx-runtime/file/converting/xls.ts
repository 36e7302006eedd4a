/** The old binary format is converted on a thread of its own, where a hostile file can be stopped. */
import { once } from "node:events";
import { createRequire } from "node:module";
import { Worker } from "node:worker_threads";
import { errorMessage } from "../../../shared/index.ts";
import { WorkbookError } from "../package/index.ts";

const DEADLINE_MS = 60_000;
const MAX_HEAP_MB = 2048;

const CONVERSION = `
  const { parentPort, workerData } = process.getBuiltinModule("node:worker_threads");
  const library = process.getBuiltinModule("node:module").createRequire(workerData.library)(workerData.library);
  const book = library.read(workerData.bytes, { type: "array", cellNF: true, cellStyles: true });
  parentPort.postMessage(library.write(book, { type: "buffer", bookType: "xlsx", bookSST: true }));
`;

/** Keeps values, formulas, number formats, sizes, merges, links, notes and names; fonts, fills and drawings are lost. */
export async function convertXls(bytes: Uint8Array): Promise<Uint8Array> {
  const workerData = { bytes, library: createRequire(import.meta.url).resolve("@e965/xlsx") };
  const worker = new Worker(CONVERSION, {
    eval: true,
    execArgv: [],
    workerData,
    resourceLimits: { maxOldGenerationSizeMb: MAX_HEAP_MB },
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
