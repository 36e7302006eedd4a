import { compact } from "../../../shared/index.ts";
import type { FillModel, GradientFill, ImageFill, ImageTile } from "../../file/index.ts";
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

/** The pixels per inch of a picture that doesn't name its own. */
const DEFAULT_DPI = 96;
const CM_PER_INCH = 2.54;
/**
 * The number of characters that are searched for the resolution: enough to skip a colour profile, and a multiple of
 * Base64's groups.
 */
const SEARCHED_CHARS = 4 * 8192;
const [PNG_START, JPEG_START] = [0x89504e47, 0xffd8];
const [PHYSICAL_SIZE, IMAGE_DATA] = [0x70485973, 0x49444154];

const PATTERN_CELL_PX = 8;

export function resolveFill(
  fill: FillModel | undefined,
  viewport: Pick<Viewport, "scale">,
  media?: MediaResolver,
): RenderFill {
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

function imageFill(
  fill: ImageFill,
  viewport: Pick<Viewport, "scale">,
  media: MediaResolver | undefined,
): RenderImageFill {
  const dataUrl = media?.(fill.mediaRef);
  return compact<RenderImageFill>({
    kind: "image",
    dataUrl,
    mode: fill.mode,
    alpha: fill.alpha,
    srcRect: fill.srcRect && { ...fill.srcRect },
    fillRect: fill.fillRect && { ...fill.fillRect },
    ...imageEffects(fill),
    tile: fill.tile && resolveTile(fill.tile, viewport, pictureDpi(dataUrl)),
  });
}

/** Calculates a tile's size. At 100 %, this is the size that the picture itself specifies. */
function resolveTile({ sx, sy, tx, ty, algn }: ImageTile, { scale }: Pick<Viewport, "scale">, dpi: number): RenderTile {
  const natural = (scale * 96) / dpi;
  return { scaleX: natural * sx, scaleY: natural * sy, txPx: emuToPx(tx, scale), tyPx: emuToPx(ty, scale), algn };
}

function pictureDpi(dataUrl: string | undefined): number {
  const comma = dataUrl?.indexOf(";base64,") ?? -1;
  if (!dataUrl || comma < 0) return DEFAULT_DPI;
  const start = comma + ";base64,".length;
  const bytes = Uint8Array.from(atob(dataUrl.slice(start, start + SEARCHED_CHARS)), (char) => char.charCodeAt(0));
  const view = new DataView(bytes.buffer);
  if (bytes.length < 20) return DEFAULT_DPI;
  const stated = view.getUint32(0) === PNG_START ? pngDpi(view) : jpegDpi(view);
  return stated && stated >= 1 ? stated : DEFAULT_DPI;
}

function pngDpi(view: DataView): number | undefined {
  for (let at = 8; at + 17 <= view.byteLength; at += 12 + view.getUint32(at)) {
    const type = view.getUint32(at + 4);
    if (type === IMAGE_DATA) return undefined;
    if (type === PHYSICAL_SIZE) return view.getUint8(at + 16) === 1 ? perCm(view.getUint32(at + 8) / 100) : undefined;
  }
  return undefined;
}

/** Reads the resolution of a JPEG. If it has a JFIF header, that comes first. */
function jpegDpi(view: DataView): number | undefined {
  if (view.getUint16(0) !== JPEG_START || view.getUint32(6) !== 0x4a464946) return undefined;
  const [unit, density] = [view.getUint8(13), view.getUint16(14)];
  if (unit === 1) return density;
  return unit === 2 ? perCm(density) : undefined;
}

function perCm(density: number): number {
  return Math.round(density * CM_PER_INCH);
}
