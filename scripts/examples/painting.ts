/** Applies an agent's ops to a presentation with the program's own engine, and draws its pages. */
import { createCanvas, loadImage } from "@napi-rs/canvas";
import { normalizeOpUnits } from "../../pptx-runtime/agent-ops/index.ts";
import { type OpenedPptx, openPptx } from "../../pptx-runtime/file/index.ts";
import { NodeSlidesRenderResources } from "../../pptx-runtime/host-services/index.ts";
import { type OpRecord, runTxn } from "../../pptx-runtime/ops/index.ts";
import { paintSlide } from "../../pptx-runtime/paint/index.ts";
import { buildRenderSlide, type RenderSlide } from "../../pptx-runtime/render/index.ts";
import { nodePlatform, nodeScratch } from "../../pptx-runtime/testing/draw/node-canvas.ts";

export const PAGE = { w: 1280, h: 720 } as const;
const QUALITY = 84;

/** The size of a cover, which is twice that on a card. */
const COVER = { w: 640, h: 360 } as const;
/** The position of the second page on a cover. Its lower edge is cut off. */
const PEEK = { x: 328, y: 230, w: 288, h: 162 } as const;

const resources = new NodeSlidesRenderResources();
await resources.ready();

/**
 * Draws the pages. If a page doesn't exist in the presentation yet, it is added, with the layout of the page before it.
 */
export async function paintPages(deck: Uint8Array, pages: readonly (readonly OpRecord[])[]): Promise<Buffer[]> {
  const opened = await openPptx(deck);
  const { size, slides } = opened.deck;
  const canvas = { ...PAGE, factor: size.cx / PAGE.w };
  const ops = pages.flatMap((page, slide) => [
    ...(slide < slides.length ? [] : [{ op: "addBlankSlide", target: { slide: slide - 1 } }]),
    ...normalizeOpUnits(page, "px", canvas).map((op) => ({ ...op, target: { slide } })),
  ]);
  const { failures = [] } = runTxn(opened, { ops, detached: true });
  if (failures[0]) throw new Error(failures[0].error);
  return paintDeck(opened);
}

export function paintDeck(opened: OpenedPptx): Promise<Buffer[]> {
  return Promise.all(
    renderedPages(opened).map((tree) => {
      const picture = nodeScratch(PAGE.w, PAGE.h);
      paintSlide({ ctx: picture.ctx, platform: nodePlatform, images: new Map() }, tree);
      return picture.canvas.encode("webp", QUALITY);
    }),
  );
}

export function renderedPages(opened: OpenedPptx): RenderSlide[] {
  const { size, slides } = opened.deck;
  const metrics = resources.metrics(opened);
  return slides.map((slide, index) => {
    const media = resources.media(opened, slide.path);
    return buildRenderSlide(slide, size, { fitWidthPx: PAGE.w, metrics, media, slideNo: index + 1 });
  });
}

/**
 * Creates a cover from a picture in the size of a page. For a presentation, one of its pages is shown below the title.
 */
export async function coverOf(picture: Buffer, page?: Buffer): Promise<Buffer> {
  const canvas = createCanvas(COVER.w, COVER.h);
  const context = canvas.getContext("2d");
  context.imageSmoothingQuality = "high";
  context.drawImage(await loadImage(picture), 0, 0, COVER.w, COVER.h);
  if (page) {
    const { x, y, w, h } = PEEK;
    context.shadowColor = "rgb(15 20 28 / 35%)";
    context.shadowBlur = 24;
    context.shadowOffsetY = 6;
    context.drawImage(await loadImage(page), x, y, w, h);
  }
  return canvas.encode("webp", QUALITY);
}
