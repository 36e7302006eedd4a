/**
 * Calculates the area for running text that shares its placeholder with a picture, a chart, a table or cards, or with a
 * bar that the deck's pages have in common.
 */
import { areaOf, bottomOf, intersectionArea, liesWithin, rightOf } from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { boxesOf, textOf } from "../drawn/sent-texts.ts";

/** The distance between the text and the elements beside it, relative to the page's width. */
const GUTTER = 0.02;
/** The minimum size of the area for running text, relative to the page. */
const MIN_ROOM = { w: 0.2, h: 0.12 };
/** A shape that covers this share of the text's place is its background. */
const GROUND = 0.8;
/**
 * The minimum width of an element that divides the text's place, relative to that place. Page numbers and logos are
 * smaller, and only in a corner.
 */
const BAR = 0.5;
/** The lowest end of a text box that is a heading above the whole text, relative to the height of the text's place. */
const HEADING = 0.25;

interface SharedPage {
  readonly page: RenderSlide;
  readonly drawn: readonly OpRecord[];
  /**
   * Elements that the page has in common with others, such as a page number. In some templates, the placeholders for
   * text extend over them.
   */
  readonly standing: readonly PxRect[];
}

/**
 * The part of the text's place that the drawn elements leave free. Parts beside them are preferred to those below. If
 * no part is large enough, or nothing is in the way, the whole place is returned.
 */
export function roomLeft(place: PxRect, { page: { widthPx, heightPx }, drawn, standing }: SharedPage): PxRect {
  const gutter = GUTTER * widthPx;
  const taken = boxesOf(drawn)
    .filter(([op, box]) => !isGround(op, box, place))
    .map(([op, box]) => (isHeading(op, box, place) ? { ...box, x: place.x, w: place.w } : box))
    .map(({ x, y, w, h }) => ({ x: x - gutter, y: y - gutter, w: w + 2 * gutter, h: h + 2 * gutter }))
    .filter((box) => intersectionArea(box, place) > 0);
  const others = standing.filter((box) => intersectionArea(box, place) > 0 && !covers(box, place));
  // If nothing is drawn there, the text gets its whole place, but doesn't extend behind a bar.
  const inTheWay = taken.length > 0 ? [...taken, ...others] : others.filter(({ w }) => w >= BAR * place.w);
  if (inTheWay.length === 0) return place;
  const parts = inTheWay.reduce<PxRect[]>(
    (free, rect) => withoutContained(free.flatMap((part) => partsBeside(part, rect))),
    [place],
  );
  const [best = place] = parts
    .filter(({ w, h }) => w >= MIN_ROOM.w * widthPx && h >= MIN_ROOM.h * heightPx)
    .sort((a, b) => a.y - b.y || areaOf(b) - areaOf(a));
  return best;
}

function covers(box: PxRect, place: PxRect): boolean {
  return intersectionArea(box, place) >= GROUND * areaOf(place);
}

function isHeading({ kind }: OpRecord, box: PxRect, place: PxRect): boolean {
  return kind === "textbox" && bottomOf(box) <= place.y + HEADING * place.h;
}

function isGround({ op, paragraphs }: OpRecord, box: PxRect, place: PxRect): boolean {
  return op === "addElement" && !textOf(paragraphs).trim() && covers(box, place);
}

/** The parts of `whole` to the left and right of `taken`, above and below it. */
function partsBeside(whole: PxRect, taken: PxRect): PxRect[] {
  if (intersectionArea(whole, taken) === 0) return [whole];
  const { x, y, w, h } = whole;
  const parts = [
    { ...whole, w: taken.x - x },
    { ...whole, x: rightOf(taken), w: x + w - rightOf(taken) },
    { ...whole, h: taken.y - y },
    { ...whole, y: bottomOf(taken), h: y + h - bottomOf(taken) },
  ];
  return parts.filter((part) => part.w > 0 && part.h > 0);
}

function withoutContained(parts: readonly PxRect[]): PxRect[] {
  const isIn = (part: PxRect, other: PxRect, isEarlier: boolean) =>
    liesWithin(part, other, 0) && (isEarlier || areaOf(other) > areaOf(part));
  return parts.filter((part, at) => !parts.some((other, place) => place !== at && isIn(part, other, place < at)));
}
