/** What documents begin with, for a small picture of each. The thread that reads them ends when nobody has asked for a while. */
import { once } from "node:events";
import { stat } from "node:fs/promises";
import { Worker } from "node:worker_threads";
import type { DesktopPayload, DocumentCover } from "../../../shared/desktop/index.ts";
import { AsyncMutex } from "../../../shared/index.ts";
import { workerPath } from "../../base/index.ts";
import type { Launcher } from "../state.ts";
import { fileOfThread, findRecent } from "./recent.ts";

const IDLE_MS = 20_000;
const LONGEST_MS = 15_000;
const MAX_BYTES = 80 * 1024 * 1024;
const MAX_HEAP_MB = 1024;

const reading = new AsyncMutex();
let reader: Worker | undefined;
let idle: NodeJS.Timeout | undefined;

function dismiss(): void {
  void reader?.terminate();
  reader = undefined;
}

async function find(launcher: Launcher, source: DesktopPayload<"documents.cover">): Promise<string | undefined> {
  return "id" in source ? findRecent(launcher, source) : fileOfThread(source.path);
}

export async function coverOf(
  launcher: Launcher,
  source: DesktopPayload<"documents.cover">,
): Promise<DocumentCover | null> {
  const path = await find(launcher, source);
  if (path === undefined || !/\.(pptx|xlsx|xlsm|xls|csv)$/i.test(path) || (await stat(path)).size > MAX_BYTES)
    return null;
  return reading.run(async () => {
    clearTimeout(idle);
    reader ??= new Worker(workerPath(launcher.installation, "cover"), {
      resourceLimits: { maxOldGenerationSizeMb: MAX_HEAP_MB },
    });
    const answer = once(reader, "message", { signal: AbortSignal.timeout(LONGEST_MS) });
    reader.postMessage(path);
    try {
      const [cover] = await answer;
      return cover;
    } catch {
      // It took too long or too much, and would be in the next one's way.
      dismiss();
      return null;
    } finally {
      idle = setTimeout(dismiss, IDLE_MS).unref();
    }
  });
}
