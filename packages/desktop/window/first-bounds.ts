import { overlapArea, type Rectangle, type Size } from "../base/rectangles.ts";
import type { Shell } from "./shell.ts";

/** Left free on every side, since a window manager adds its frame to the bounds. */
const MARGIN = 32;

/**
 * The browser would let a window that is larger than the display hang over its edge, close button and all. It also opens
 * one where it was left on a display that is there no more.
 */
export async function firstBounds(shell: Shell, wanted: Partial<Rectangle>): Promise<Partial<Rectangle>> {
  const { headless, firstBounds: opened } = shell.browser;
  const { x, y, width = 0, height = 0 } = wanted;
  const isSizeAlone = x === undefined && y === undefined;
  const isWhereOpened = x !== undefined && y !== undefined && x === opened?.x && y === opened.y;
  if (headless || !width || !height || !(isSizeAlone || isWhereOpened)) return wanted;
  const area = await shell.call("workArea");
  if (isWhereOpened && overlapArea({ x, y, width, height }, area) > 0) return wanted;
  return centred({ width, height }, area);
}

function centred(wanted: Size, area: Rectangle): Rectangle {
  const width = Math.min(wanted.width, area.width - 2 * MARGIN);
  const height = Math.min(wanted.height, area.height - 2 * MARGIN);
  return { x: area.x + (area.width - width) / 2, y: area.y + (area.height - height) / 2, width, height };
}
