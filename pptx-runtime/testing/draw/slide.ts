/** Walks a render tree. Reflections, soft edges, inner shadows and compound lines are left unpainted. */

import { type Canvas, createCanvas, type Image, loadImage } from "@napi-rs/canvas";
import { isRecord, RADIANS_PER_DEGREE } from "../../../shared/index.ts";
import type { PlaceholderChipNode, RenderNode, RenderSlide, TableRenderNode } from "../../pptx-render/index.ts";
import { paintChart } from "./chart.ts";
import { paintFill, paintStroke } from "./paint.ts";
import { polylinePath, rectPath } from "./paths.ts";
import { paintPicture } from "./picture.ts";
import { paintShape } from "./shape.ts";
import { isolated, type Surface } from "./surface.ts";
import { paintText } from "./text.ts";

export async function paintSlide(slide: RenderSlide): Promise<Canvas> {
  const canvas = createCanvas(Math.round(slide.widthPx), Math.round(slide.heightPx));
  const surface = { ctx: canvas.getContext("2d"), images: await loadImages(slide) };
  const page = { w: canvas.width, h: canvas.height };
  paintFill(surface, rectPath(page), { kind: "solid", color: "#FFFFFF" }, page);
  paintFill(surface, rectPath(page), slide.background, page);
  for (const node of slide.nodes) paintNode(surface, node, false);
  return canvas;
}

async function loadImages(slide: RenderSlide): Promise<Map<string, Image>> {
  const images = new Map<string, Image>();
  for (const url of new Set(dataUrls(slide))) {
    const image = await loadImage(Buffer.from(url.slice(url.indexOf(",") + 1), "base64")).catch(() => undefined);
    if (image) images.set(url, image);
  }
  return images;
}

function dataUrls(value: unknown): string[] {
  if (Array.isArray(value)) return value.flatMap(dataUrls);
  if (!isRecord(value)) return [];
  return [...(typeof value.dataUrl === "string" ? [value.dataUrl] : []), ...Object.values(value).flatMap(dataUrls)];
}

/** `inMirror` says that the groups around the node mirror it an odd number of times. */
function paintNode(surface: Surface, node: RenderNode, inMirror: boolean): void {
  const { ctx } = surface;
  const { x, y, w, h, rotationDeg, flipH, flipV } = node.box;
  const mirrored = inMirror !== (flipH !== flipV);
  isolated(ctx, () => {
    ctx.translate(x + w / 2, y + h / 2);
    ctx.rotate(rotationDeg * RADIANS_PER_DEGREE);
    ctx.scale(flipH ? -1 : 1, flipV ? -1 : 1);
    ctx.translate(-w / 2, -h / 2);
    paintContent(surface, node, mirrored);
  });
}

function paintContent(surface: Surface, node: RenderNode, mirrored: boolean): void {
  switch (node.type) {
    case "shape":
    case "text":
      paintShape(surface, node);
      // Text turns with its shape but is never mirrored.
      if (mirrored) surface.ctx.transform(-1, 0, 0, 1, node.box.w, 0);
      if (node.text) paintText(surface.ctx, node.text);
      break;
    case "picture":
      paintPicture(surface, node);
      break;
    case "group":
      for (const child of node.children) paintNode(surface, child, mirrored);
      break;
    case "table":
      paintTable(surface, node);
      break;
    case "chart":
      paintChart(surface, node);
      break;
    case "placeholder-chip":
      paintChip(surface, node);
      break;
  }
}

function paintTable(surface: Surface, { box, bgFill, cells }: TableRenderNode): void {
  const { ctx } = surface;
  paintFill(surface, rectPath(box), bgFill, box);
  for (const cell of cells) {
    isolated(ctx, () => {
      ctx.translate(cell.x, cell.y);
      paintFill(surface, rectPath(cell), cell.fill, cell);
      if (cell.text) paintText(ctx, cell.text);
    });
  }
  for (const { x, y, w, h, borders } of cells) {
    paintStroke(ctx, polylinePath([x, y, x, y + h]), borders?.l, box);
    paintStroke(ctx, polylinePath([x + w, y, x + w, y + h]), borders?.r, box);
    paintStroke(ctx, polylinePath([x, y, x + w, y]), borders?.t, box);
    paintStroke(ctx, polylinePath([x, y + h, x + w, y + h]), borders?.b, box);
  }
}

function paintChip(surface: Surface, { box, label }: PlaceholderChipNode): void {
  const { ctx } = surface;
  paintFill(surface, rectPath(box), { kind: "solid", color: "#F2F2F2" }, box);
  paintStroke(ctx, rectPath(box), { color: "#999999", widthPx: 1, dash: [4, 3] }, box);
  ctx.font = "14px sans-serif";
  ctx.fillStyle = "#666666";
  ctx.textAlign = "center";
  ctx.fillText(label, box.w / 2, box.h / 2);
}
