import type { Bitmap } from "../../../pptx-runtime/paint/index.ts";
import { readIfComplete } from "../../../shared/index.ts";
import { type ClipRegion, COMBINE_MODES, combineClipRegions, EMPTY_SHAPE } from "../clip.ts";
import type { Typeface } from "../fonts.ts";
import { toBitmap } from "../gdi/dib.ts";
import { type Outline, rectangle } from "../outline.ts";
import type { Reader } from "../reader.ts";
import type { Job } from "../target.ts";
import { type PlusBrush, type PlusPen, parseEmfPlusBrushObject, parseEmfPlusPen } from "./brushes.ts";
import { parseEmfPlusPath, readRect } from "./values.ts";

const [NODE_RECT, NODE_PATH, NODE_EMPTY, NODE_INFINITE] = [0x10000000, 0x10000001, 0x10000002, 0x10000003];
const MAX_DEPTH = 64;

export type PlusObject =
  | PlusBrush
  | PlusPen
  | { readonly kind: "plus-path"; readonly outline: Outline }
  | { readonly kind: "plus-region"; readonly region: ClipRegion }
  | { readonly kind: "plus-image"; readonly bitmap: Promise<Bitmap | null>; readonly isMetafile: boolean }
  | ({ readonly kind: "plus-font"; readonly size: number; readonly unit: number } & Typeface)
  | {
      readonly kind: "plus-stringformat";
      readonly flags: number;
      readonly alignment: number;
      readonly lineAlignment: number;
    };

/** The number of bytes for each pixel, and the kind of alpha in the fourth one. */
const PIXEL_FORMATS: Readonly<Record<number, readonly [size: number, alpha?: "straight" | "premultiplied"]>> = {
  137224: [3],
  139273: [4],
  2498570: [4, "straight"],
  925707: [4, "premultiplied"],
};

/** Undefined for types that aren't needed for drawing. */
export function parseEmfPlusObject(job: Job, type: number, data: Reader): PlusObject | undefined {
  switch (type) {
    case 1:
      return parseEmfPlusBrushObject(data);
    case 2:
      return parseEmfPlusPen(data);
    case 3:
      return { kind: "plus-path", outline: parseEmfPlusPath(data) };
    case 4:
      return { kind: "plus-region", region: parseRegionNode(data.skip(8)) };
    case 5: {
      const isMetafile = data.skip(4).u32() === 2;
      const bitmap = isMetafile ? job.playNested(data.part(data.skip(4).u32())) : readBitmap(job, data);
      return { kind: "plus-image", isMetafile, bitmap: bitmap.catch(() => null) };
    }
    case 6: {
      const [size, unit, style] = [data.skip(4).f32(), data.u32(), data.u32()];
      const [bold = false, italic = false, underline = false, strikeOut = false] = [1, 2, 4, 8].map(
        (bit) => (style & bit) > 0,
      );
      return {
        kind: "plus-font",
        size,
        unit,
        bold,
        italic,
        underline,
        strikeOut,
        family: data.utf16(data.skip(4).u32()),
      };
    }
    case 7: {
      const [, flags = 0, , alignment = 0, lineAlignment = 0] = data.list("u32", 5);
      return { kind: "plus-stringformat", flags, alignment, lineAlignment };
    }
    default:
      return undefined;
  }
}

async function readBitmap({ host }: Job, data: Reader): Promise<Bitmap | null> {
  const [width = 0, height = 0, stride = 0, format = 0, isCompressed] = data.list("i32", 5);
  const bytes = data.take(data.left);
  if (isCompressed) return host.decodeImage(bytes);
  const [size, alphaKind] = PIXEL_FORMATS[format] ?? [];
  if (!size || width <= 0 || height <= 0 || stride < width * size || stride * height > bytes.length) return null;
  const pixels = new Uint8ClampedArray(4 * width * height);
  for (let pixel = 0; pixel < width * height; pixel++) {
    const at = Math.floor(pixel / width) * stride + (pixel % width) * size;
    const alpha = alphaKind ? (bytes[at + 3] ?? 0) : 255;
    const gain = alphaKind === "premultiplied" ? 255 / (alpha || 255) : 1;
    for (let channel = 0; channel < 3; channel++) pixels[4 * pixel + channel] = (bytes[at + 2 - channel] ?? 0) * gain;
    pixels[4 * pixel + 3] = alpha;
  }
  return toBitmap(host, { width, height, data: pixels });
}

/** Reads a region, which is a tree of shapes and combinations. Returns it as a clip in world units. */
function parseRegionNode(data: Reader, depth = 0): ClipRegion {
  if (depth > MAX_DEPTH) throw new RangeError("The region is nested too deeply");
  const type = data.u32();
  const mode = COMBINE_MODES[type];
  if (mode) return combineClipRegions(parseRegionNode(data, depth + 1), parseRegionNode(data, depth + 1), mode);
  if (type === NODE_INFINITE) return undefined;
  if (type === NODE_RECT) return [{ outline: rectangle(readRect(data)), fillRule: "evenodd" }];
  if (type === NODE_PATH) {
    const path = data.part(data.i32());
    const outline = readIfComplete(() => parseEmfPlusPath(path));
    return [outline ? { outline, fillRule: "evenodd" } : EMPTY_SHAPE];
  }
  if (type !== NODE_EMPTY) console.warn(`parseRegionNode: unknown node type 0x${type.toString(16)}`);
  return [EMPTY_SHAPE];
}
