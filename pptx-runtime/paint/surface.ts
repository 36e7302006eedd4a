export type Context2D = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

/** A decoded picture, or a canvas that holds one. */
export type Bitmap = CanvasImageSource & { readonly width: number; readonly height: number };

/** An off-screen canvas with its context. */
export interface Scratch {
  readonly canvas: Bitmap;
  readonly ctx: Context2D;
}

/** The functions that the painter would otherwise take from a page's globals. */
export interface CanvasPlatform {
  /** Creates a canvas. `forReading` tells that its pixels will be read. */
  createScratch(width: number, height: number, forReading?: boolean): Scratch;
  createPath(svgPathData?: string): Path2D;
}

export interface Surface {
  readonly ctx: Context2D;
  readonly platform: CanvasPlatform;
  /** The pictures by address. `null` is a picture that can't be decoded; one that is absent is still loading. */
  readonly images: { get(url: string): Bitmap | null | undefined };
}

export interface Size {
  readonly w: number;
  readonly h: number;
}

/** Restores the state of the context after painting. */
export function isolated(ctx: Context2D, paint: () => void): void {
  ctx.save();
  try {
    paint();
  } finally {
    ctx.restore();
  }
}

/** The number of device pixels for each unit of the context's current coordinates. */
export function deviceScale(ctx: Context2D): number {
  const { a, b, c, d } = ctx.getTransform();
  return Math.sqrt(Math.abs(a * d - b * c));
}
