/**
 * Recognises pages that share their width with a large picture. A new page has no such picture, and would look half
 * empty with the same layout.
 */
import { bottomOf, type NodeInfo, rightOf } from "../../analysis/index.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";

/**
 * The minimum width of a large picture, relative to the page. Smaller pictures are logos and icons, and titles don't
 * make room for them.
 */
const LARGE = 0.25;
const LEEWAY_PX = 4;

/** The large picture beside a title that limits the title's width. */
export function pictureBeside(
  title: PxRect,
  infos: readonly NodeInfo[],
  { widthPx }: RenderSlide,
): NodeInfo | undefined {
  const middle = title.y + title.h / 2;
  return infos.find(
    (info) =>
      info.type === "picture" &&
      info.w >= LARGE * widthPx &&
      info.y <= middle &&
      middle <= bottomOf(info) &&
      (info.x >= rightOf(title) - LEEWAY_PX || rightOf(info) <= title.x + LEEWAY_PX),
  );
}

/** Widens a text's place by the space of the picture beside it, so that both margins are the same. */
export function acrossPicture(text: PxRect, picture: PxRect, { widthPx }: RenderSlide): PxRect {
  const margin = picture.x > text.x ? text.x : widthPx - rightOf(text);
  return { x: margin, y: text.y, w: widthPx - 2 * margin, h: text.h };
}

export function reachesEdge(info: PxRect, { widthPx, heightPx }: RenderSlide): boolean {
  return info.x <= 1 || info.y <= 1 || rightOf(info) >= widthPx - 1 || bottomOf(info) >= heightPx - 1;
}
