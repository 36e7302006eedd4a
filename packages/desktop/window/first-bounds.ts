import type { Rectangle } from "../base/rectangles.ts";
import type { Shell } from "./shell.ts";

/** Left free on every side, since a window manager adds its frame to the bounds. */
const MARGIN = 32;

/** The browser would let a window that is larger than the display hang over its edge, close button and all. */
export async function firstBounds(shell: Shell, wanted: Partial<Rectangle>): Promise<Partial<Rectangle>> {
  const isSizeAlone = wanted.x === undefined && wanted.y === undefined;
  if (!isSizeAlone || !wanted.width || !wanted.height || shell.browser.headless) return wanted;
  const area = await shell.call("workArea");
  const width = Math.min(wanted.width, area.width - 2 * MARGIN);
  const height = Math.min(wanted.height, area.height - 2 * MARGIN);
  return { x: area.x + (area.width - width) / 2, y: area.y + (area.height - height) / 2, width, height };
}
