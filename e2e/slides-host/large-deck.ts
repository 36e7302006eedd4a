import { randomBytes } from "node:crypto";
import { encode } from "fast-png";
import { buildDeck, shapeXml, solidFillXml } from "../../pptx-runtime/testing/index.ts";
import { EMU_PER_PX } from "../../shared/index.ts";

const SIDE = 592;
const BACKGROUND = '<p:bg><p:bgPr><a:blipFill><a:blip r:embed="rId2"/><a:stretch/></a:blipFill></p:bgPr></p:bg>';

/** About 1 MiB of noise, which can't be compressed. All of its colours are more green than red. */
function noisePicture(): Uint8Array {
  const data = randomBytes(SIDE * SIDE * 4).map((byte, at) => [byte >> 2, 192 + (byte >> 2), byte, 255][at % 4] ?? 0);
  return encode({ width: SIDE, height: SIDE, data }, { zlib: { level: 1 } });
}

/** A deck in which each slide has a red square that covers the point (200, 200). */
export function largeDeck(slideCount: number, { background = true } = {}): Uint8Array {
  const box = [100 * EMU_PER_PX, 100 * EMU_PER_PX, 300 * EMU_PER_PX, 300 * EMU_PER_PX] as const;
  const slide = {
    shapes: shapeXml({ id: 2, box, properties: solidFillXml("FF0000") }),
    ...(background && { background: BACKGROUND, rels: [{ id: "rId2", type: "image", target: "../media/noise.png" }] }),
  };
  const parts = background ? { "ppt/media/noise.png": noisePicture() } : undefined;
  return buildDeck({ slides: Array.from({ length: slideCount }, () => slide), parts });
}
