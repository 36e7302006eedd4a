/**
 * A canvas can only intersect clips, so a clip is a list of shapes that are all intersected. Other combinations are
 * exact for simple shapes, and approximations for all others.
 */
import type { Matrix } from "./matrix.ts";
import { mapOutline, type Outline, rectangle } from "./outline.ts";

/** A clipping shape in canvas pixels. */
interface ClipShape {
  readonly outline: Outline;
  readonly fillRule: CanvasFillRule;
}

/** Undefined if nothing is clipped. */
export type ClipRegion = readonly ClipShape[] | undefined;

/** The modes in the order of their numbers in EMF+ records. */
export const COMBINE_MODES = ["replace", "intersect", "union", "xor", "exclude", "complement"] as const;
export type CombineMode = (typeof COMBINE_MODES)[number];

export const EMPTY_SHAPE: ClipShape = { outline: rectangle({ x: 0, y: 0, w: 0, h: 0 }), fillRule: "nonzero" };
const EVERYWHERE = rectangle({ x: -32768, y: -32768, w: 65536, h: 65536 });

export function clipShape(matrix: Matrix, outline: Outline, fillRule: CanvasFillRule = "evenodd"): ClipShape {
  return { outline: mapOutline(matrix, outline), fillRule };
}

/** Whether a shape is a single figure without holes. */
function isSimpleShape({ outline }: ClipShape): boolean {
  return outline.filter(({ op }) => op === "move").length <= 1;
}

/** The outside of a shape. For a shape whose outside can't be determined, this is the shape itself. */
function complementShape(shape: ClipShape): ClipShape {
  const isExact = shape.fillRule === "evenodd" || isSimpleShape(shape);
  return isExact ? { outline: [...shape.outline, ...EVERYWHERE], fillRule: "evenodd" } : shape;
}

function onlyShape(region: ClipRegion): ClipShape | undefined {
  return region?.length === 1 ? region[0] : undefined;
}

export function combineClipShape(current: ClipRegion, shape: ClipShape, mode: CombineMode): ClipRegion {
  const only = onlyShape(current);
  const joined = (fillRule: CanvasFillRule) =>
    only && isSimpleShape(only) && isSimpleShape(shape) && [{ outline: [...only.outline, ...shape.outline], fillRule }];
  switch (mode) {
    case "replace":
      return [shape];
    case "intersect":
      return [...(current ?? []), shape];
    case "exclude":
      return [...(current ?? []), complementShape(shape)];
    case "union":
      return joined("nonzero") || current;
    case "xor":
      return joined("evenodd") || combineClipShape(current, shape, "exclude");
    case "complement":
      if (!current) return [EMPTY_SHAPE];
      return only && isSimpleShape(only) ? [shape, complementShape(only)] : [shape];
  }
}

export function combineClipRegions(current: ClipRegion, next: ClipRegion, mode: CombineMode): ClipRegion {
  const [only, nextOnly] = [onlyShape(current), onlyShape(next)];
  if (nextOnly) return combineClipShape(current, nextOnly, mode);
  switch (mode) {
    case "replace":
      return next;
    case "intersect":
      return current && next ? [...current, ...next] : (current ?? next);
    case "union":
      return next && current;
    case "exclude":
      return next ? current : [EMPTY_SHAPE];
    case "xor":
      return next ? (current ?? next) : combineClipRegions(current, next, "complement");
    case "complement":
      if (!current) return [EMPTY_SHAPE];
      return only ? combineClipShape(next, only, "exclude") : (next ?? current);
  }
}

export function mapClip(matrix: Matrix, region: ClipRegion): ClipRegion {
  return region?.map(({ outline, fillRule }) => clipShape(matrix, outline, fillRule));
}
