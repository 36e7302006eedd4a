import { compact } from "../../../shared/index.ts";
import type { FillModel, GradientFill, ImageFill, ImageTile } from "../../file/index.ts";
import { pictureDpi } from "./picture-resolution.ts";
import type {
  MediaResolver,
  RenderFill,
  RenderGradient,
  RenderGradientFill,
  RenderImageEffects,
  RenderImageFill,
  RenderTile,
} from "./styles.ts";
import { emuToPx, rotToDeg, type Viewport } from "./viewport.ts";

const PATTERN_CELL_PX = 8;

export function resolveFill(fill: FillModel | undefined, viewport: Viewport, media?: MediaResolver): RenderFill {
  switch (fill?.type) {
    case "solid":
      return { kind: "solid", color: fill.color };
    case "gradient":
      return gradientFill(fill);
    case "image":
      return imageFill(fill, viewport, media);
    case "pattern":
      return {
        kind: "pattern",
        preset: fill.preset,
        fg: fill.fg,
        bg: fill.bg,
        cellPx: PATTERN_CELL_PX * viewport.scale,
      };
    default:
      return { kind: "none" };
  }
}

export function resolveGradient({ stops, angle = 0 }: Pick<GradientFill, "stops" | "angle">): RenderGradient {
  return { stops: stops.map(({ pos, color }) => ({ pos, color })), angleDeg: rotToDeg(angle) };
}

/** A copy of the recolourings that a picture or an image fill has. */
export function imageEffects({ duotone, lum, clrChange }: RenderImageEffects): RenderImageEffects {
  return compact<RenderImageEffects>({
    duotone: duotone && [...duotone],
    lum: lum && { ...lum },
    clrChange: clrChange && { ...clrChange },
  });
}

function gradientFill(fill: GradientFill): RenderGradientFill {
  const { path, fillTo } = fill;
  const linear: RenderGradientFill = { kind: "gradient", ...resolveGradient(fill) };
  if (!path) return linear;
  const center = fillTo && { x: (fillTo.l + 1 - fillTo.r) / 2, y: (fillTo.t + 1 - fillTo.b) / 2 };
  return compact<RenderGradientFill>({ ...linear, radial: true, path, center });
}

function imageFill(fill: ImageFill, viewport: Viewport, media: MediaResolver | undefined): RenderImageFill {
  const dataUrl = media?.(fill.mediaRef);
  return compact<RenderImageFill>({
    kind: "image",
    dataUrl,
    mode: fill.mode,
    alpha: fill.alpha,
    fillRect: fill.fillRect && { ...fill.fillRect },
    ...imageEffects(fill),
    tile: fill.tile && resolveTile(fill.tile, viewport, pictureDpi(dataUrl)),
  });
}

/** A tile at 100 % has the size that its picture states. */
function resolveTile({ sx, sy, tx, ty, algn }: ImageTile, { scale }: Viewport, dpi: number): RenderTile {
  const natural = (scale * 96) / dpi;
  return { scaleX: natural * sx, scaleY: natural * sy, txPx: emuToPx(tx, scale), tyPx: emuToPx(ty, scale), algn };
}
