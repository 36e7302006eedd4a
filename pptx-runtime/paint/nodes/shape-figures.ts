import { getOrCreate } from "../../../shared/index.ts";
import type { ShapeRenderNode } from "../../render/portable.ts";
import { buildClipPath, ellipseFigure, type Figure, lineFigure, svgFigure } from "../figures.ts";
import type { CanvasPlatform } from "../surface.ts";

interface ShapeFigures {
  readonly filled: readonly Figure[];
  readonly stroked: readonly Figure[];
  /** The faces that look lit or shaded. */
  readonly lit?: Figure;
  readonly shaded?: Figure;
}

/**
 * The figures of nodes. They are kept because the stage paints the same nodes whenever the pointer moves, and path data
 * is slow to parse.
 */
const known = new WeakMap<ShapeRenderNode, ShapeFigures>();

export function isRound({ presetGeometry }: ShapeRenderNode): boolean {
  return presetGeometry === "ellipse" || presetGeometry === "flowChartConnector";
}

export function shapeFigures(platform: CanvasPlatform, shape: ShapeRenderNode): ShapeFigures {
  return getOrCreate(known, shape, () => {
    const { box, line, pathData, fillPathData, strokePathData, litPathData, shadedPathData, polygonPoints } = shape;
    if (line) return { filled: [], stroked: [lineFigure(platform, line.points, line.bezier)] };
    const figuresOf = (data: string | undefined) => (data ? [svgFigure(platform, data, box)] : []);
    if (pathData || fillPathData || strokePathData) {
      const both = figuresOf(pathData);
      const [[lit], [shaded]] = [figuresOf(litPathData), figuresOf(shadedPathData)];
      const filled = [...figuresOf(fillPathData), ...both];
      return { filled, stroked: [...both, ...figuresOf(strokePathData)], lit, shaded };
    }
    const outline =
      isRound(shape) && !polygonPoints ? ellipseFigure(platform, box) : buildClipPath(platform, shape, box);
    return { filled: [outline], stroked: [outline] };
  });
}
