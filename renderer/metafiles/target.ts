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
  /**
   * The number of pixels along the longer side. It replaces `dpiScale` for pictures that may be stretched to any size.
   */
  readonly longSide?: number;
  readonly maxWidth?: number;
  readonly maxHeight?: number;
  readonly maxCanvasDimension?: number;
  readonly maxRecords?: number;
  /** The font families for the font names in the file. */
  readonly fontFamilyMap?: ReadonlyMap<string, string>;
}

/** What is needed to play a file. */
export interface Job {
  readonly host: MetafileHost;
  readonly options: MetafileConvertOptions;
  /** The time limit, as measured by `performance`. */
  readonly deadline: number;
  playNested(file: Reader): Promise<Bitmap | null>;
}

/** The canvas on which a file is drawn. */
export interface Target extends Scratch {
  readonly job: Job;
  /** The width of the thinnest line, which must remain visible when a large canvas is shown smaller. */
  readonly hairline: number;
  recordsLeft: number;
  /** The clip of the context. The state without it is saved in the context, so that it can be replaced. */
  appliedClip: ClipRegion;
}

const DEFAULTS = { dpiScale: 2, maxCanvasDimension: 4096, maxRecords: 2_000_000 };
const HAIRLINES_PER_SIDE = 1000;

/** Creates the canvas for a picture of this size in CSS pixels. Undefined if the size is empty or invalid. */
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

/** Counts a record, and tells whether it is still within the limits. */
export function mayPlayOn(target: Target): boolean {
  return target.recordsLeft-- > 0 && performance.now() < target.job.deadline;
}

export function clipToShapes(ctx: Context2D, clip: ClipRegion): void {
  for (const { outline, fillRule } of clip ?? []) {
    trace(ctx, outline);
    ctx.clip(fillRule);
  }
}

/**
 * Draws with a clip. All drawing has to use this. `draw` may change the context's state, which is restored afterwards.
 */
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
