import { clamp, LruCache } from "../../../shared/index.ts";
import type { RenderFill, RenderGradientFill, RenderPatternFill } from "../../render/portable.ts";
import { inflated } from "../bounds.ts";
import { toCanvasColor } from "../colors.ts";
import type { Figure } from "../figures.ts";
import { type Bitmap, type CanvasPlatform, deviceScale, isolated, type Size, type Surface } from "../surface.ts";
import { linearGradient, MIDDLE, radialGradient } from "./gradient.ts";
import { colorAt, expandGradientStops, parsedStops, recolorTransparentStops, type Stops } from "./gradient-stops.ts";
import { paintImageFill, repeatOver } from "./image-fill.ts";
import { PATTERN_BITS } from "./pattern-bits.ts";

const SIDE = 8;
const EVEN_MIXTURE = "aa55aa55aa55aa55";

const tiles = new LruCache<string, Bitmap>(200);

/** The maximum size of the bitmap. It has no sharp edges, so a small one can be enlarged. */
const MAX_SIDE_PX = 256;
const RAMP_STEPS = 256;

const bitmaps = new LruCache<string, Bitmap>(100);

/** The box that a fill is laid out in, from the origin of the context. */
export interface FillBox extends Size {
  /** Whether a gradient that follows the shape has round rings. */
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
      // A node's box also has a position, which the context's transform already includes.
      const size = { w: box.w, h: box.h };
      ctx.fillStyle = fill.radial ? radialGradient(ctx, fill, size) : linearGradient(ctx, fill, size);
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
  // Parts outside the box, such as the tip of a callout, continue the outermost colour.
  const { x, y, w, h } = inflated(figure.bounds(), 1);
  const outside = platform.createPath();
  outside.rect(x, y, w, h);
  outside.rect(0, 0, box.w, box.h);
  ctx.fillStyle = expandGradientStops(fill.stops).at(-1)?.color ?? "transparent";
  ctx.fill(outside, "evenodd");
}

/**
 * Paints a pattern. Each bit covers whole device pixels, since it would flicker otherwise. In small pictures, the bits
 * are blended.
 */
function paintPattern({ ctx, platform }: Surface, figure: Figure, fill: RenderPatternFill): void {
  const tile = patternTile(platform, fill);
  const scale = deviceScale(ctx);
  const bitPx = (fill.cellPx / tile.width) * scale;
  const isCrisp = bitPx >= 0.5;
  const bit = (isCrisp ? Math.round(bitPx) : bitPx) / scale;
  ctx.imageSmoothingEnabled = !isCrisp;
  repeatOver(ctx, figure, tile, { x: 0, y: 0, w: bit * tile.width, h: bit * tile.height });
}

/**
 * A gradient that no canvas has: its rings, rectangles or ellipses, grow from `center` (in fractions of the box) to
 * the box's edges. It is meant to be stretched over the box.
 */
function pathGradientBitmap(
  platform: CanvasPlatform,
  rings: "rect" | "ellipse",
  stops: Stops,
  size: Size,
  center: { readonly x: number; readonly y: number },
): Bitmap {
  const [width, height] = [clamp(Math.ceil(size.w), 1, MAX_SIDE_PX), clamp(Math.ceil(size.h), 1, MAX_SIDE_PX)];
  return bitmaps.getOrCreate(JSON.stringify([rings, stops, width, height, center]), () => {
    const sorted = parsedStops(recolorTransparentStops(stops.toSorted((one, other) => one.pos - other.pos)));
    const ramp = new Uint8ClampedArray(4 * RAMP_STEPS);
    for (let step = 0; step < RAMP_STEPS; step++) {
      const [red, green, blue, alpha] = colorAt(sorted, step / (RAMP_STEPS - 1));
      ramp.set([red, green, blue, 255 * alpha], 4 * step);
    }
    const { canvas, ctx } = platform.createScratch(width, height);
    const image = ctx.createImageData(width, height);
    const [colors, pixels] = [new Uint32Array(ramp.buffer), new Uint32Array(image.data.buffer, image.data.byteOffset)];
    for (let row = 0; row < height; row++) {
      const down = shareToEdge((row + 0.5) / height, center.y);
      for (let column = 0; column < width; column++) {
        const across = shareToEdge((column + 0.5) / width, center.x);
        const pos = rings === "rect" ? Math.max(across, down) : Math.sqrt(across * across + down * down);
        pixels[row * width + column] = colors[Math.round(Math.min(pos, 1) * (RAMP_STEPS - 1))] ?? 0;
      }
    }
    ctx.putImageData(image, 0, 0);
    return canvas;
  });
}

function shareToEdge(at: number, focus: number): number {
  return at < focus ? (focus - at) / focus : (at - focus) / (1 - focus);
}

/** One cell of a pattern, with a pixel for each bit. */
function patternTile(platform: CanvasPlatform, { preset, fg, bg }: RenderPatternFill): Bitmap {
  return tiles.getOrCreate(`${preset}|${fg}|${bg}`, () => {
    const bits = PATTERN_BITS.get(preset) ?? EVEN_MIXTURE;
    const { canvas, ctx } = platform.createScratch(SIDE, SIDE);
    for (let y = 0; y < SIDE; y++) {
      const row = Number.parseInt(bits.slice(2 * y, 2 * y + 2), 16);
      for (let x = 0; x < SIDE; x++) {
        ctx.fillStyle = toCanvasColor(row & (0x80 >> x) ? fg : bg);
        ctx.fillRect(x, y, 1, 1);
      }
    }
    return canvas;
  });
}
