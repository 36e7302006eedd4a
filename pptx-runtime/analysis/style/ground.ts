/** Determines the background of a page's content: a colour, or a picture whose colours are known. */
import { blackOrWhiteOn, chromaOf, contrastRatio, luminance, mixColors } from "../../../ooxml/drawing/portable.ts";
import { compact } from "../../../shared/index.ts";
import type { PictureRenderNode, PxRect, RenderFill, RenderSlide, ShapeRenderNode } from "../../render/index.ts";
import { hexAlpha } from "../../render/portable.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { solidColor } from "../audit/paint.ts";
import { hex6 } from "../reading/node-colors.ts";
import { depthFirst } from "../reading/node-ids.ts";
import { areaOf, holdsPoint, intersectionArea, pageRect } from "../rectangles.ts";
import { panelOf } from "../space/content-area.ts";
import { tally } from "../tally.ts";

const COVERING = 0.98;
/** The maximum contrast within a gradient or picture that counts as an even background. */
const EVEN_CONTRAST = 1.5;
/** The middle of the page, relative to the page. The element behind it is the background of the content. */
const MIDDLE = { x: 0.2, y: 0.35, w: 0.6, h: 0.4 };
/** The minimum chroma and contrast of a mark on the background. */
const MARK = { chroma: 60, contrast: 2.5 };
/** The share of the background's colour in a pale fill, and the share of a drawing's colour in a mark. */
const SHADES = { paper: 0.45, mark: 0.6 };
const TINTED_CHROMA = 30;
/** The contrast up to which a shape is only a shade of the background. */
const SEEN = 1.1;

/** The average colours of a picture in a grid of cells, row by row. The colour of a transparent cell is missing. */
export type PictureColors = (dataUrl: string) => readonly (readonly string[])[] | undefined;

export interface Ground {
  /** The main colour. Undefined for patterns, and for pictures that can't be read. */
  readonly color?: string;
  /** Whether the background has almost the same colour everywhere. */
  readonly isPlain: boolean;
  /** A fill for elements on a picture, in the picture's colours. */
  readonly paper?: string;
}

/** The background in the middle of the page. In many presentations, it consists of shapes. */
export function groundOf(slide: RenderSlide, plain: string, pictureColors?: PictureColors): Ground {
  const page = pageRect(slide);
  const middle = { x: page.w * MIDDLE.x, y: page.h * MIDDLE.y, w: page.w * MIDDLE.w, h: page.h * MIDDLE.h };
  const panel = panelOf(slide);
  const fills = slide.nodes.flatMap((node): { fill: RenderFill; box: PxRect }[] => {
    // Elements of the page itself only count as a background if they cover the whole page.
    const area = node.decoration || node.background || node === panel ? middle : page;
    const isBehind = intersectionArea(node.box, area) >= COVERING * areaOf(area);
    return isBehind && (isShapeNode(node) || node.type === "picture") ? [{ fill: fillOf(node), box: node.box }] : [];
  });
  let ground: Ground = { color: plain, isPlain: true };
  for (const { fill, box } of [{ fill: slide.background, box: page }, ...fills]) {
    if (fill.kind === "none") continue;
    const cells = fill.kind === "image" && fill.dataUrl ? pictureColors?.(fill.dataUrl) : undefined;
    if (cells) {
      ground = pictureGround(cells, box, middle) ?? ground;
      continue;
    }
    const painted = solidColor(fill);
    const alpha = painted ? hexAlpha(painted) : 1;
    const beneath = ground.color;
    const color = painted && (alpha < 1 ? beneath && mixColors(painted, alpha, beneath) : hex6(painted));
    ground = compact({ color, isPlain: alpha < 1 ? ground.isPlain : isEven(fill) });
  }
  return ground;
}

function fillOf(node: ShapeRenderNode | PictureRenderNode): RenderFill {
  return node.type === "picture" ? compact({ kind: "image", mode: "stretch", dataUrl: node.dataUrl }) : node.fill;
}

/** The common colour of the cells behind the middle of the page. Undefined if the picture shows details there. */
function pictureGround(
  cells: readonly (readonly string[])[],
  { x, y, w, h }: PxRect,
  middle: PxRect,
): Ground | undefined {
  const placed = cells.flatMap((row, at) =>
    row.map((color, column) => ({
      color,
      isBehind: holdsPoint(middle, x + (w * (column + 0.5)) / row.length, y + (h * (at + 0.5)) / cells.length),
    })),
  );
  const behind = placed.flatMap(({ color, isBehind }) => (isBehind ? color : []));
  if (behind.length === 0 || behind.includes("")) return undefined;
  const [first = "", ...others] = behind;
  const color = others.reduce((mean, other, at) => mixColors(other, 1 / (at + 2), mean), first);
  const level = luminance(color) ?? 1;
  const isPlain = behind.every((each) => contrastRatio(each, level) <= EVEN_CONTRAST);
  return { color, isPlain, paper: paperOn(color) };
}

/** A fill for text. It is lighter than a light background, so that the text is easier to read. */
export function paperOn(color: string): string {
  return blackOrWhiteOn(color) === "#000000" ? mixColors(color, SHADES.paper, "#FFFFFF") : color;
}

/**
 * The main colour of a template's shapes and pictures that is visible on the background. Vivid colours are preferred.
 * If there is none, this is a darker shade of another colour.
 */
export function templateColor(slide: RenderSlide, ground: string, pictureColors?: PictureColors): string | undefined {
  const page = pageRect(slide);
  const usesOf = (fill: RenderFill, box: PxRect): [string | undefined, number][] => {
    const area = Math.min(areaOf(box), areaOf(page));
    if (fill.kind !== "image") return [[hex6(solidColor(fill)), area]];
    const cells = (fill.dataUrl && pictureColors?.(fill.dataUrl)?.flat()) || [];
    return cells.map((color) => [color || undefined, area / cells.length]);
  };
  const nodes = depthFirst(slide.nodes.filter(({ decoration, background }) => decoration || background));
  const uses = [
    ...usesOf(slide.background, page),
    ...nodes.flatMap((node) => (isShapeNode(node) || node.type === "picture" ? usesOf(fillOf(node), node.box) : [])),
  ];
  const level = luminance(ground) ?? 1;
  const colors = tally(uses).map(([color]) => color);
  const vivid = colors.find((each) => chromaOf(each) >= MARK.chroma && contrastRatio(each, level) >= MARK.contrast);
  if (vivid) return vivid;
  const drawn = colors.find((each) => contrastRatio(each, level) >= SEEN || chromaOf(each) >= TINTED_CHROMA);
  const far = blackOrWhiteOn(ground);
  const shades = drawn ? [drawn, mixColors(drawn, SHADES.mark, far), mixColors(drawn, SHADES.mark ** 2, far)] : [];
  return shades.find((each) => contrastRatio(each, level) >= MARK.contrast);
}

/** Whether it hardly changes from edge to edge. */
function isEven(fill: RenderFill): boolean {
  if (fill.kind !== "gradient") return fill.kind === "solid";
  const levels = fill.stops.map(({ color }) => (hexAlpha(color) < 1 ? undefined : luminance(color)));
  return fill.stops.every(({ color }) =>
    levels.every((level) => level !== undefined && contrastRatio(color, level) <= EVEN_CONTRAST),
  );
}
