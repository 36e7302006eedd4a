/** Paints on a canvas in Node. Its package has type declarations of its own, although it follows the standard. */
import { createRequire } from "node:module";
import type { Canvas } from "@napi-rs/canvas";
import { orElse } from "../../../shared/index.ts";
import type { Bitmap, CanvasPlatform, Scratch } from "../../paint/index.ts";

type Library = typeof import("@napi-rs/canvas");

const load = createRequire(import.meta.url);

let library: Library | null | undefined;

/** The canvas library. Undefined on systems that it doesn't support. */
function canvasLibrary(): Library | undefined {
  library ??= orElse(() => load("@napi-rs/canvas") as Library, null);
  return library ?? undefined;
}

export const hasNodeCanvas = () => canvasLibrary() !== undefined;

function required(): Library {
  const found = canvasLibrary();
  if (!found) throw new Error("there is no canvas for this system");
  return found;
}

export function nodeScratch(width: number, height: number): Scratch & { readonly canvas: Canvas } {
  const canvas = required().createCanvas(width, height);
  return { canvas, ctx: canvas.getContext("2d") } as unknown as Scratch & { canvas: Canvas };
}

export const nodePlatform: CanvasPlatform = {
  createScratch: nodeScratch,
  createPath: (svgPathData = "") => new (required().Path2D)(svgPathData) as unknown as Path2D,
};

export async function decodeInNode(bytes: Uint8Array): Promise<Bitmap> {
  return (await required().loadImage(Buffer.from(bytes))) as unknown as Bitmap;
}

/** Decodes a picture synchronously. Undefined if that isn't possible, or the bytes are no picture. */
export function decodeAtOnce(bytes: Uint8Array): Bitmap | undefined {
  const image = new (required().Image)();
  const isRead = orElse(() => {
    image.src = Buffer.from(bytes);
    return image.complete && image.width > 0;
  }, undefined);
  return isRead ? (image as unknown as Bitmap) : undefined;
}
