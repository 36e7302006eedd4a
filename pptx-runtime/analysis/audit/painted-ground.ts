/** Reads the colours behind the words of a page from its picture, since no file tells the colours of a photograph. */
import { rgbToHex } from "../../../ooxml/drawing/portable.ts";
import type { ChartLabel, ChartRenderNode, PxRect, RenderNode, RenderSlide } from "../../render/index.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { pointInPolygon } from "./paint.ts";

/** Renders a page as pixels, with four bytes for each. Undefined if rendering isn't possible. */
export type PaintPage = (
  slide: RenderSlide,
  width: number,
) => { readonly width: number; readonly height: number; readonly rgba: Uint8ClampedArray } | undefined;

/** The background colour at a point of the page. Undefined if there is a picture that can't be rendered. */
export type GroundAt = (x: number, y: number) => string | undefined;

const WIDTH_PX = 480;
const OPAQUE = 255;
/** The usual width of a letter. */
const HALF_EM = 0.5;

/** The page is rendered when the first colour is requested. */
export function paintedGround(slide: RenderSlide, paint: PaintPage): GroundAt {
  let picture: ReturnType<PaintPage> | null = null;
  return (x, y) => {
    if (picture === null) picture = paint({ ...slide, nodes: slide.nodes.map(withoutWords) }, WIDTH_PX);
    if (!picture) return undefined;
    const { width, height, rgba } = picture;
    const [column, row] = [Math.floor((x / slide.widthPx) * width), Math.floor((y / slide.heightPx) * height)];
    if (column < 0 || row < 0 || column >= width || row >= height) return undefined;
    const [r = 0, g = 0, b = 0, alpha] = rgba.subarray(4 * (row * width + column));
    return alpha === OPAQUE ? rgbToHex(r, g, b) : undefined;
  };
}

/** The place of a chart's label in its chart. The width is an estimate. */
export function labelBox({ text, x, y, fontSizePx }: ChartLabel): PxRect {
  return { x, y, w: Math.max(1, HALF_EM * text.length) * fontSizePx, h: fontSizePx };
}

/** The areas of a chart on which labels lie. Many markers are polygons, too, but labels stand beside them. */
export function areasBeneathLabels({ labels, polylines }: ChartRenderNode): ChartRenderNode["polylines"] {
  const middles = labels.map(labelBox).map(({ x, y, w, h }) => [x + w / 2, y + h / 2] as const);
  return polylines.filter(({ fill, points }) => fill && middles.some((middle) => pointInPolygon(points, ...middle)));
}

function withoutWords(node: RenderNode): RenderNode {
  if (node.type === "group") return { ...node, children: node.children.map(withoutWords) };
  // A line is drawn through its labels, and isn't their background.
  if (node.type === "chart") return { ...node, labels: [], polylines: areasBeneathLabels(node), markers: [] };
  if (node.type === "table") return { ...node, cells: node.cells.map(({ text: _, ...cell }) => cell) };
  if (!isShapeNode(node)) return node;
  const { text: _, ...bare } = node;
  return bare;
}
