import { collectNodeInfos, largestFreeRegion } from "../../../../pptx-runtime/analysis/index.ts";
import type { RenderSlide } from "../../../../pptx-runtime/contract/index.ts";
import { isShape, writtenText } from "../../editor/index.ts";

/** The smallest free part that is worth using. This and the two lengths below are shares of the slide. */
const MIN_ROOM = { w: 0.25, h: 0.14 };
const MARGIN = 0.05;
const GUTTER = 0.015;

export interface PlacementBox {
  readonly xPx: number;
  readonly yPx: number;
  readonly wPx: number;
  readonly hPx: number;
}

const isLength = (value: unknown): value is number => Number.isFinite(value);

/** The largest free part of the slide. An empty placeholder counts as free. Undefined if all parts are too small. */
export function freeBox(slide: RenderSlide): PlacementBox | undefined {
  const { widthPx, heightPx, nodes } = slide;
  const standing = nodes.filter((node) => !isShape(node) || !node.placeholder || writtenText(node) !== "");
  const [margin, gutter] = [MARGIN * widthPx, GUTTER * widthPx];
  const taken = [
    { x: 0, y: 0, w: widthPx, h: margin },
    { x: 0, y: heightPx - margin, w: widthPx, h: margin },
    { x: 0, y: 0, w: margin, h: heightPx },
    { x: widthPx - margin, y: 0, w: margin, h: heightPx },
    ...collectNodeInfos({ ...slide, nodes: standing }).map(({ x, y, w, h }) => ({
      x,
      y: y - gutter,
      w,
      h: h + 2 * gutter,
    })),
  ];
  const { x, y, w, h } = largestFreeRegion(slide, MIN_ROOM, taken);
  return w > 0 ? { xPx: x * widthPx, yPx: y * heightPx, wPx: w * widthPx, hPx: h * heightPx } : undefined;
}

/**
 * The box that a model has given, or the middle of the slide if it has given none. Undefined if the box is incomplete,
 * or not wholly on the slide.
 */
export function resolvePlacementBox(
  { widthPx, heightPx }: { readonly widthPx: number; readonly heightPx: number },
  { xPx, yPx, wPx, hPx }: Partial<Record<keyof PlacementBox, unknown>>,
): PlacementBox | undefined {
  if ([xPx, yPx, wPx, hPx].every((value) => value === undefined)) {
    return { xPx: widthPx * 0.2, yPx: heightPx * 0.2, wPx: widthPx * 0.6, hPx: heightPx * 0.6 };
  }
  if (!isLength(xPx) || !isLength(yPx) || !isLength(wPx) || !isLength(hPx)) return undefined;
  const fits = xPx >= 0 && yPx >= 0 && wPx > 0 && hPx > 0 && xPx + wPx <= widthPx && yPx + hPx <= heightPx;
  return fits ? { xPx, yPx, wPx, hPx } : undefined;
}
