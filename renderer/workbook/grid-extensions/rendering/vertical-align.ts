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
 * The distance by which a centred line is moved down. Line spacing is above the letters, as in texts of several lines,
 * or Chinese characters would touch the upper edge of the cell. Since the line is centred, half of the spacing is above
 * it. A centred line is never lower than a bottom-aligned one.
 */
function centring(lineHeight: number, font: string, height: number): number {
  const room = LINE * Number(FONT_SIZE.exec(font)?.[1] ?? 0) - lineHeight;
  return Math.max(0, Math.min(room, height - lineHeight) / 2);
}

/**
 * Shows the beginning of a text that is taller than its cell. If it is centred or bottom-aligned, the grid would show
 * its middle or end. A single line that is slightly too tall, because of its font, keeps the same baseline as its
 * neighbours.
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
    // Characters taken from a fallback font may be taller than the line.
    const { actualBoundingBoxAscent } = FontCache.getMeasureText(first.text, fontStyle);
    const top = (props.top ?? 0) + Math.max(0, actualBoundingBoxAscent - first.baseline);
    return draw.call(this, context, { ...props, vAlign: VerticalAlign.TOP, top }, layout);
  };
}
