import type { RenderFill, RenderGradientFill, RenderPatternFill } from "../../render/portable.ts";
import { inflated } from "../bounds.ts";
import { toCanvasColor } from "../colors.ts";
import type { Figure } from "../figures.ts";
import { deviceScale, isolated, type Size, type Surface } from "../surface.ts";
import { linearGradient, MIDDLE, radialGradient } from "./gradient.ts";
import { expandGradientStops } from "./gradient-stops.ts";
import { paintImageFill, repeatOver } from "./image-fill.ts";
import { pathGradientBitmap } from "./path-gradient.ts";
import { patternTile } from "./pattern.ts";

/** The box that a fill is laid out in, from the origin of the context. */
interface FillBox extends Size {
  /** A gradient that follows the shape then has round rings. */
  readonly round?: boolean;
}

export function solid(color: string): RenderFill {
  return { kind: "solid", color };
}

export function paintFill(surface: Surface, figure: Figure, fill: RenderFill | undefined, box: FillBox): void {
  const { ctx } = surface;
  if (!fill || fill.kind === "none") return;
  isolated(ctx, () => {
    if (fill.kind === "solid") {
      ctx.fillStyle = toCanvasColor(fill.color);
      ctx.fill(figure.path);
    } else if (fill.kind === "gradient" && (fill.path ?? "circle") === "circle") {
      ctx.fillStyle = fill.radial ? radialGradient(ctx, fill, box) : linearGradient(ctx, fill, box);
      ctx.fill(figure.path);
    } else {
      ctx.clip(figure.path);
      if (fill.kind === "gradient") paintPathGradient(surface, figure, fill, box);
      else if (fill.kind === "pattern") paintPattern(surface, figure, fill);
      else paintImageFill(surface, figure, fill, box);
    }
  });
}

function paintPathGradient({ ctx, platform }: Surface, figure: Figure, fill: RenderGradientFill, box: FillBox): void {
  const rings = fill.path === "shape" && box.round ? "ellipse" : "rect";
  ctx.drawImage(pathGradientBitmap(platform, rings, fill.stops, box, fill.center ?? MIDDLE), 0, 0, box.w, box.h);
  // What reaches out of the box, such as the tip of a callout, continues the outermost colour.
  const { x, y, w, h } = inflated(figure.bounds(), 1);
  const outside = platform.createPath();
  outside.rect(x, y, w, h);
  outside.rect(0, 0, box.w, box.h);
  ctx.fillStyle = expandGradientStops(fill.stops).at(-1)?.color ?? "transparent";
  ctx.fill(outside, "evenodd");
}

/** Each bit covers whole device pixels, since anything between would shimmer; on a small picture the bits blend. */
function paintPattern({ ctx, platform }: Surface, figure: Figure, fill: RenderPatternFill): void {
  const tile = patternTile(platform, fill);
  const scale = deviceScale(ctx);
  const bitPx = (fill.cellPx / tile.width) * scale;
  const isCrisp = bitPx >= 0.5;
  const bit = (isCrisp ? Math.round(bitPx) : bitPx) / scale;
  ctx.imageSmoothingEnabled = !isCrisp;
  repeatOver(ctx, figure, tile, { x: 0, y: 0, w: bit * tile.width, h: bit * tile.height });
}
