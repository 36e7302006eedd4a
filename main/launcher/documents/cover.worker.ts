/** Reads the beginning of a document in a worker thread, since a large file would delay all editors. */
import { readFile } from "node:fs/promises";
import { basename } from "node:path";
import { parentPort } from "node:worker_threads";
import { openPptx } from "../../../pptx-runtime/file/index.ts";
import { NodeSlidesRenderResources } from "../../../pptx-runtime/host-services/index.ts";
import { buildRenderSlide } from "../../../pptx-runtime/render/index.ts";
import type { DocumentCover } from "../../../shared/desktop/index.ts";
import { firstCells } from "./first-cells.ts";

const WIDTH_PX = 480;

const resources = new NodeSlidesRenderResources();

async function firstSlide(bytes: Uint8Array): Promise<DocumentCover | null> {
  await resources.ready();
  const opened = await openPptx(bytes);
  const { slides, size } = opened.deck;
  const [first] = slides;
  if (!first) return null;
  const media = resources.media(opened, first.path);
  const metrics = resources.metrics(opened);
  return { slide: buildRenderSlide(first, size, { fitWidthPx: WIDTH_PX, metrics, media, slideNo: 1 }) };
}

parentPort?.on("message", async (path: string) => {
  const read = (bytes: Uint8Array) => (/\.pptx$/i.test(path) ? firstSlide(bytes) : firstCells(bytes, basename(path)));
  // A broken document is listed, too. Its error is shown when it is opened.
  const cover = await readFile(path)
    .then(read)
    .catch(() => null);
  parentPort?.postMessage(cover);
});
