import type { SizeEmu } from "../../../pptx-runtime/contract/index.ts";
import type { RenderNode, RenderSlide } from "../../../pptx-runtime/render/portable.ts";
import { isOneOf } from "../../../shared/index.ts";
import { isShape, type Layout, writtenText } from "../editor/index.ts";

const FOOTER_TYPES = ["ftr", "sldNum", "dt"] as const;
const TOLERANCE_PX = 1.5;

/** Each waits for its text. A layout that is changed for another brings its own. */
export function emptyPlaceholders(slide: RenderSlide | undefined): RenderNode[] {
  return (slide?.nodes ?? []).filter(
    (node) =>
      isShape(node) &&
      !node.decoration &&
      node.placeholder !== undefined &&
      !isOneOf(node.placeholder, FOOTER_TYPES) &&
      writtenText(node) === "",
  );
}

/**
 * The layout that the slide follows, told by what stands in the places of its placeholders: also a chart or a picture,
 * which took one's place. Nothing where that fits several alike.
 */
export function layoutInUse(
  slide: RenderSlide | undefined,
  layouts: readonly Layout[],
  size: SizeEmu,
): Layout | undefined {
  if (!slide) return undefined;
  const emuPerPx = size.cx / slide.widthPx;
  const nodes = slide.nodes.filter(({ decoration }) => !decoration);
  const isTaken = ({ x, y, cx, cy }: Layout["placeholders"][number]) =>
    nodes.some(({ box }) => {
      // The gaps on the left, at the top, on the right and at the bottom. A table is lower, a picture narrower.
      const [left, top] = [box.x - x / emuPerPx, box.y - y / emuPerPx];
      const [right, bottom] = [cx / emuPerPx - box.w - left, cy / emuPerPx - box.h - top];
      const isInside = [left, top, right, bottom].every((gap) => gap > -TOLERANCE_PX);
      return isInside && (left + right < TOLERANCE_PX || top + bottom < TOLERANCE_PX);
    });
  const fitting = layouts.filter(({ placeholders }) => placeholders.length > 0 && placeholders.every(isTaken));
  const most = Math.max(...fitting.map(({ placeholders }) => placeholders.length));
  const best = fitting.filter(({ placeholders }) => placeholders.length === most);
  return best.length === 1 ? best[0] : undefined;
}
