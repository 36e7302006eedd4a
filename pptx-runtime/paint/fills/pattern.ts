import { LruCache } from "../../../shared/index.ts";
import type { RenderPatternFill } from "../../render/portable.ts";
import { toCanvasColor } from "../colors.ts";
import type { Bitmap, CanvasPlatform } from "../surface.ts";
import { PATTERN_BITS } from "./pattern-bits.ts";

const SIDE = 8;
const EVEN_MIXTURE = "aa55aa55aa55aa55";

const tiles = new LruCache<string, Bitmap>(200);

/** One cell, a pixel for each bit. */
export function patternTile(platform: CanvasPlatform, { preset, fg, bg }: RenderPatternFill): Bitmap {
  return tiles.getOrCreate(`${preset}|${fg}|${bg}`, () => {
    const bits = PATTERN_BITS.get(preset) ?? EVEN_MIXTURE;
    const { canvas, ctx } = platform.createScratch(SIDE, SIDE);
    for (let y = 0; y < SIDE; y++) {
      const row = Number.parseInt(bits.slice(2 * y, 2 * y + 2), 16);
      for (let x = 0; x < SIDE; x++) {
        ctx.fillStyle = toCanvasColor(row & (0x80 >> x) ? fg : bg);
        ctx.fillRect(x, y, 1, 1);
      }
    }
    return canvas;
  });
}
