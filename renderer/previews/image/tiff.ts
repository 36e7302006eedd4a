import UTIF from "utif2";
import { t } from "../texts.ts";

/** The maximum size. A file of a few bytes can declare any size. */
const MAX_PIXELS = 64_000_000;

const sideOf = (tag: unknown) => (Array.isArray(tag) ? Number(tag[0]) : 0);

/** Converts the first page of a TIFF file to a PNG, and returns its data URL. */
export function tiffAsPng(bytes: ArrayBuffer): string {
  const [page] = UTIF.decode(bytes);
  const pixels = sideOf(page?.t256) * sideOf(page?.t257);
  if (!page || !(pixels > 0 && pixels <= MAX_PIXELS)) throw new Error(t.badImage());
  UTIF.decodeImage(bytes, page);
  const { width, height } = page;
  const canvas = Object.assign(document.createElement("canvas"), { width, height });
  canvas.getContext("2d")?.putImageData(new ImageData(new Uint8ClampedArray(UTIF.toRGBA8(page)), width, height), 0, 0);
  return canvas.toDataURL();
}
