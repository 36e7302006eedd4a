/** The painter on a canvas that runs in Node. Its declarations are its own, though it follows the standard's. */
import { type Canvas, createCanvas, loadImage, Path2D as NodePath2D } from "@napi-rs/canvas";
import type { Bitmap, CanvasPlatform, Scratch } from "../../paint/index.ts";

export function nodeScratch(width: number, height: number): Scratch & { readonly canvas: Canvas } {
  const canvas = createCanvas(width, height);
  return { canvas, ctx: canvas.getContext("2d") } as unknown as Scratch & { canvas: Canvas };
}

export const nodePlatform: CanvasPlatform = {
  createScratch: nodeScratch,
  createPath: (svgPathData = "") => new NodePath2D(svgPathData) as unknown as Path2D,
};

export async function decodeInNode(bytes: Uint8Array): Promise<Bitmap> {
  return (await loadImage(Buffer.from(bytes))) as unknown as Bitmap;
}
