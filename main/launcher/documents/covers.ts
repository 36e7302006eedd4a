/** Reads the beginnings of documents for their thumbnails. */
import { Worker } from "node:worker_threads";
import { fileStatus } from "@quorvel/desktop";
import { WorkThread } from "../../../machine/index.ts";
import type { DesktopPayload, DocumentCover } from "../../../shared/desktop/index.ts";
import { isWorkbookPath } from "../../../shared/index.ts";
import { workerPath } from "../../base/index.ts";
import type { Launcher } from "../state.ts";
import { fileOfThread, findRecent } from "./recent.ts";

const MAX_MS = 15_000;
const MAX_BYTES = 80 * 1024 * 1024;
const MAX_HEAP_MB = 1024;

let reader: WorkThread<string, DocumentCover | null> | undefined;

async function find(launcher: Launcher, source: DesktopPayload<"documents.cover">): Promise<string | undefined> {
  return "id" in source ? findRecent(launcher, source) : fileOfThread(source.path);
}

export async function coverOf(
  launcher: Launcher,
  source: DesktopPayload<"documents.cover">,
): Promise<DocumentCover | null> {
  const path = await find(launcher, source);
  if (path === undefined || !(/\.pptx$/i.test(path) || isWorkbookPath(path))) return null;
  const { size } = (await fileStatus(path)) ?? {};
  if (size === undefined || size > MAX_BYTES) return null;
  reader ??= new WorkThread(
    () =>
      new Worker(workerPath(launcher.installation, "cover"), {
        resourceLimits: { maxOldGenerationSizeMb: MAX_HEAP_MB },
      }),
    MAX_MS,
  );
  // Documents that take too much time or memory have no thumbnail.
  return reader.ask(path).catch(() => null);
}
