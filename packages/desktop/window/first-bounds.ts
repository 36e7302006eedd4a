import { overlapArea, type Rectangle, type Size, sameSize } from "../base/rectangles.ts";
import type { Shell } from "./shell.ts";

/** The margin on all sides, since a window manager adds its frame to the bounds. */
const MARGIN = 32;

/**
 * The bounds of a new window. Without this, the browser would open a window that is larger than the display with its
 * close button outside, or at its previous position on a display that is no longer there.
 */
export async function firstBounds(shell: Shell, wanted: Partial<Rectangle>): Promise<Partial<Rectangle>> {
  const { headless, firstBounds: opened } = shell.browser;
  const { x, y, width = 0, height = 0 } = wanted;
  const isSizeAlone = x === undefined && y === undefined;
  const isWhereOpened = x !== undefined && y !== undefined && x === opened?.x && y === opened.y;
  if (headless || !width || !height || !(isSizeAlone || isWhereOpened)) return wanted;
  const area = await shell.call("workArea");
  if (isWhereOpened && overlapArea({ x, y, width, height }, area) > 0) return wanted;
  const isAsOpened = isSizeAlone && opened !== undefined && sameSize(opened, { width, height });
  return isAsOpened ? cut(opened, area) : centred({ width, height }, area);
}

/** Only moves the right and the bottom edge. The person has already seen the window there, and would see it jump. */
function cut(opened: Rectangle, area: Rectangle): Rectangle {
  const [x, y] = [Math.max(opened.x, area.x), Math.max(opened.y, area.y)];
  const width = Math.min(opened.width, area.x + area.width - x - MARGIN);
  const height = Math.min(opened.height, area.y + area.height - y - MARGIN);
  return { x, y, width, height };
}

function centred(wanted: Size, area: Rectangle): Rectangle {
  const width = Math.min(wanted.width, area.width - 2 * MARGIN);
  const height = Math.min(wanted.height, area.height - 2 * MARGIN);
  return { x: area.x + (area.width - width) / 2, y: area.y + (area.height - height) / 2, width, height };
}
