/**
 * `npm run draw -- DECK FOLDER` writes a PNG of each slide, painted from its render tree, for developers to look at.
 */
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { join, resolve } from "node:path";
import { GlobalFonts } from "@napi-rs/canvas";
import { playMetafile } from "../../../renderer/metafiles/index.ts";
import { openPptx } from "../../file/index.ts";
import { NodeSlidesRenderResources } from "../../host-services/index.ts";
import { type Bitmap, collectSlideImageUrls, paintSlide } from "../../paint/index.ts";
import { buildRenderSlide, type RenderSlide } from "../../render/index.ts";
import { decodeInNode, nodePlatform, nodeScratch } from "./node-canvas.ts";

const WIDTH_PX = 1280;

async function decodePicture(url: string): Promise<Bitmap | null> {
  const bytes = Buffer.from(url.slice(url.indexOf(",") + 1), "base64");
  const host = { createScratch: nodeScratch, decodeImage: decodeInNode };
  const played = await playMetafile(host, bytes, url.slice("data:".length, url.indexOf(";")), { longSide: WIDTH_PX });
  return played ?? decodeInNode(bytes).catch(() => null);
}

async function slideToPng(slide: RenderSlide): Promise<Buffer> {
  const images = new Map<string, Bitmap | null>();
  for (const url of collectSlideImageUrls([slide])) images.set(url, await decodePicture(url));
  const { canvas, ctx } = nodeScratch(Math.round(slide.widthPx), Math.round(slide.heightPx));
  paintSlide({ ctx, platform: nodePlatform, images }, slide);
  return canvas.encode("png");
}

async function drawDeck(deckPath: string, folder: string): Promise<void> {
  const resources = new NodeSlidesRenderResources();
  await resources.ready();
  const opened = await openPptx(await readFile(deckPath));
  const { slides, size } = opened.deck;
  const metrics = resources.metrics(opened);
  const trees = slides.map((slide, index) => {
    const media = resources.media(opened, slide.path);
    return buildRenderSlide(slide, size, { fitWidthPx: WIDTH_PX, metrics, media, slideNo: index + 1 });
  });
  // Fonts that the canvas can't find itself, such as embedded ones, are only known after measuring.
  for (const { id, family } of resources.listPrivateFontFaces()) {
    const data = resources.getPrivateFontData(id);
    if (data) GlobalFonts.register(Buffer.from(data), family);
  }
  await mkdir(folder, { recursive: true });
  for (const [index, tree] of trees.entries()) {
    await writeFile(join(folder, `slide-${String(index + 1).padStart(3, "0")}.png`), await slideToPng(tree));
  }
  console.log(`${trees.length} slides drawn into ${folder}`);
}

// npm runs scripts in the project's root. This variable has the folder from which it was called.
const [deck, folder] = process.argv.slice(2).map((path) => resolve(process.env.INIT_CWD ?? "", path));
if (deck && folder) {
  await drawDeck(deck, folder);
} else {
  console.error("Usage: npm run draw -- DECK FOLDER");
  process.exitCode = 2;
}
