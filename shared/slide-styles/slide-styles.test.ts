import { expect, test } from "vitest";
import { type Decoration, type PageDesign, SLIDE_STYLES, type TextPlace } from "./index.ts";

function luminance(color = ""): number {
  const [r = 0, g = 0, b = 0] = [1, 3, 5].map((at) => {
    const share = Number.parseInt(color.slice(at, at + 2), 16) / 255;
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * r + 0.7152 * g + 0.0722 * b;
}

function contrast(one: string | undefined, other: string | undefined): number {
  const [dark = 0, light = 0] = [luminance(one), luminance(other)].sort((a, b) => a - b);
  return (light + 0.05) / (dark + 0.05);
}

/** Compares the bounding boxes, although an ellipse or a triangle covers less than that. */
function touches({ frame: [x, y, w, h] }: Decoration, place: TextPlace): boolean {
  const [left, top, width, height] = place.frame;
  return x < left + width && left < x + w && y < top + height && top < y + h;
}

const holds = ({ frame: [x, y, w, h] }: Decoration, { frame: [left, top, width, height] }: TextPlace) =>
  x <= left && y <= top && x + w >= left + width && y + h >= top + height;

test.each(SLIDE_STYLES)("texts can be read in the style $id, and decoration keeps out of their way", (style) => {
  for (const design of [style.cover, style.page] satisfies PageDesign[]) {
    for (const place of [design.title, design.content]) {
      const panel = design.decorations.findLast((one) => holds(one, place));
      const behind = style.colors[panel?.fill ?? design.background];
      expect(contrast(style.colors[place.color], behind)).toBeGreaterThan(4.5);
      const inTheWay = design.decorations.filter((one) => touches(one, place) && !holds(one, place));
      expect(inTheWay.filter(({ kind }) => kind === "rect")).toEqual([]);
    }
  }
});
