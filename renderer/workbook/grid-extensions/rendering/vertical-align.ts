import { VerticalAlign } from "@univerjs/core";
import { DocSimpleSkeleton, Documents, FontCache, Text } from "@univerjs/engine-render";
import { FONT_SIZE, LINE } from "./line-heights.ts";

let isPatched = false;

function hasOneLine(text: Documents): boolean {
  const [page, ...pages] = text.getSkeleton()?.getSkeletonData()?.pages ?? [];
  const lines = page?.sections.flatMap(({ columns }) => columns.flatMap((column) => column.lines)) ?? [];
  return pages.length === 0 && lines.length === 1;
}

/**
 * How much lower a centred line stands than the grid has it. Its room is above the letters, as in texts of several lines:
 * Chinese ones would touch the cell's upper edge. It never stands lower than one at the bottom.
 */
function centring(lineHeight: number, font: string, height: number): number {
  const room = LINE * Number(FONT_SIZE.exec(font)?.[1] ?? 0) - lineHeight;
  return Math.max(0, Math.min(room, height - lineHeight) / 2);
}

/**
 * A text that is taller than its cell shows its beginning. Under middle and bottom alignment the grid would push its
 * first lines out of the cell, and show the middle or the end. A single line that hardly fits, as of a font with tall lines,
 * keeps its baseline where its neighbours have theirs.
 */
export function patchVerticalAlign(): void {
  if (isPatched) return;
  isPatched = true;
  const offsetOf = Reflect.get(Documents.prototype, "_verticalHandler") as (...args: unknown[]) => number;
  Reflect.set(Documents.prototype, "_verticalHandler", function (this: Documents, ...args: unknown[]): number {
    const offset = offsetOf.apply(this, args);
    const [, paddingTop] = args;
    if (offset >= 0 || hasOneLine(this)) return offset;
    return typeof paddingTop === "number" ? paddingTop : 0;
  });
  const draw = Text.drawWith;
  Text.drawWith = function (this: typeof Text, context, props, given) {
    const { vAlign = VerticalAlign.TOP, text, fontStyle, warp, width, height } = props;
    const isTop = vAlign === VerticalAlign.TOP;
    const layout =
      given ?? new DocSimpleSkeleton(text, fontStyle, Boolean(warp), width, isTop ? height : Number.POSITIVE_INFINITY);
    const lines = layout.calculate();
    const [first] = lines;
    const startsOnTop = isTop || (lines.length > 1 && layout.getTotalHeight() > height);
    if (!first) return draw.call(this, context, props, layout);
    if (!startsOnTop) {
      const isCentred = vAlign === VerticalAlign.MIDDLE && lines.length === 1;
      const lower = isCentred ? centring(first.height, fontStyle, height) : 0;
      return draw.call(this, context, { ...props, top: (props.top ?? 0) + lower }, layout);
    }
    // Letters that another font must lend may stand out above the line.
    const { actualBoundingBoxAscent } = FontCache.getMeasureText(first.text, fontStyle);
    const top = (props.top ?? 0) + Math.max(0, actualBoundingBoxAscent - first.baseline);
    return draw.call(this, context, { ...props, vAlign: VerticalAlign.TOP, top }, layout);
  };
}
