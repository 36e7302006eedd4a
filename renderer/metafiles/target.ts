import type { Bitmap, Context2D, Scratch } from "../../pptx-runtime/paint/index.ts";
import type { ClipRegion } from "./clip.ts";
import { trace } from "./outline.ts";
import type { Reader } from "./reader.ts";

export interface MetafileHost {
  createScratch(width: number, height: number): Scratch;
  /** Decodes a PNG, JPEG or similar picture. */
  decodeImage(bytes: Uint8Array): Promise<Bitmap>;
}

export interface MetafileConvertOptions {
  /** The scale of the picture relative to its own size. */
  readonly dpiScale?: number;
  /** The pixels along the longer side, in place of `dpiScale`: for a picture that may be stretched to any size. */
  readonly longSide?: number;
  readonly maxWidth?: number;
  readonly maxHeight?: number;
  readonly maxCanvasDimension?: number;
  readonly maxRecords?: number;
  /** The font families for the font names in the file. */
  readonly fontFamilyMap?: ReadonlyMap<string, string>;
}

/** The playing of one file. */
export interface Job {
  readonly host: MetafileHost;
  readonly options: MetafileConvertOptions;
  /** The time limit, as measured by `performance`. */
  readonly deadline: number;
  playNested(file: Reader): Promise<Bitmap | null>;
}

/** The canvas that a file is played onto. */
export interface Target extends Scratch {
  readonly job: Job;
  /** The width of the thinnest line, which must outlast the shrinking of a large canvas. */
  readonly hairline: number;
  recordsLeft: number;
  /** The clip that the context has; it lies on the context's one saved level. */
  appliedClip: ClipRegion;
}

const DEFAULTS = { dpiScale: 2, maxCanvasDimension: 4096, maxRecords: 2_000_000 };
const HAIRLINES_PER_SIDE = 1000;

/** The size is the picture's own, in CSS pixels; without an area there is no canvas. */
export function createMetafileCanvas(job: Job, w: number, h: number): Target | undefined {
  if (!(w > 0 && h > 0 && Number.isFinite(w + h))) return undefined;
  const { dpiScale, longSide, maxCanvasDimension, maxRecords, maxWidth, maxHeight } = { ...DEFAULTS, ...job.options };
  const scale = Math.min(
    longSide ? longSide / Math.max(w, h) : dpiScale,
    maxCanvasDimension / Math.max(w, h),
    (maxWidth ?? Infinity) / w,
    (maxHeight ?? Infinity) / h,
  );
  const [width, height] = [Math.max(Math.round(w * scale), 1), Math.max(Math.round(h * scale), 1)];
  const scratch = job.host.createScratch(width, height);
  scratch.ctx.save();
  const hairline = Math.max(1, Math.max(width, height) / HAIRLINES_PER_SIDE);
  return { ...scratch, job, hairline, recordsLeft: maxRecords, appliedClip: undefined };
}

/** Counts a record against the limits. */
export function mayPlayOn(target: Target): boolean {
  return target.recordsLeft-- > 0 && performance.now() < target.job.deadline;
}

export function clipToShapes(ctx: Context2D, clip: ClipRegion): void {
  for (const { outline, fillRule } of clip ?? []) {
    trace(ctx, outline);
    ctx.clip(fillRule);
  }
}

/** All drawing goes through here: `draw` finds the context clipped, otherwise untouched, and may leave it as it likes. */
export function drawClipped(target: Target, clip: ClipRegion, draw: (ctx: Context2D) => void): void {
  const { ctx } = target;
  if (clip !== target.appliedClip) {
    ctx.restore();
    ctx.save();
    clipToShapes(ctx, clip);
    target.appliedClip = clip;
  }
  ctx.save();
  try {
    draw(ctx);
  } finally {
    ctx.restore();
  }
}
