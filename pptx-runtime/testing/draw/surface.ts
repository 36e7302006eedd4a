import type { Image, SKRSContext2D } from "@napi-rs/canvas";

/** A canvas, and the slide's images by data URL; one that cannot be decoded, such as a metafile, is missing. */
export interface Surface {
  readonly ctx: SKRSContext2D;
  readonly images: ReadonlyMap<string | undefined, Image>;
}

export interface Size {
  readonly w: number;
  readonly h: number;
}

/** Paints without leaving a trace in the state of the canvas. */
export function isolated(ctx: SKRSContext2D, paint: () => void): void {
  ctx.save();
  paint();
  ctx.restore();
}
