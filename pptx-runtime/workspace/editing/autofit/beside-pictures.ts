/** Shortens title frames that reach over a picture or a logo of the template, once new words would cover it. */
import { minOf, sumOf } from "../../../../shared/index.ts";
import { areaOf, bottomOf, intersectionArea, isBackdrop, rightOf, wordRects } from "../../../analysis/index.ts";
import type { OpRecord } from "../../../ops/index.ts";
import type { PxRect, RenderNode, RenderSlide, ShapeRenderNode } from "../../../render/index.ts";
import { type FittingText, placingOp, textNode } from "./fitting-texts.ts";

const GAP_PX = 12;
/** The share of its frame's area that a text must keep. With less, it would be better placed elsewhere. */
const MIN_SHARE = 0.5;
/** The minimum overlap in square pixels. A smaller one is only the edge of a letter. */
const TOUCH = 40;
/** How many times as much of a picture a text must cover as its old words did before its frame is shortened. */
const MUCH_MORE = 1.5;
/** The maximum size of a template's logos, relative to the page. Larger drawings are backgrounds. */
const LOGO = 0.25;
/** If a picture is behind at least this share of a text's frame, it is the text's background. */
const GROUND_SHARE = 0.5;

/** The ops that shorten the frames. `texts` aren't rotated, and have already shrunk if they shrink to fit. */
export function besidePicturesOps(
  texts: readonly FittingText[],
  slide: RenderSlide,
  slideIndex: number,
  before: () => RenderSlide | undefined,
): OpRecord[] {
  const isLogo = ({ decoration, box: { w, h } }: RenderNode) =>
    decoration === true && w <= LOGO * slide.widthPx && h <= LOGO * slide.heightPx;
  const pictures = slide.nodes.flatMap((node) =>
    (node.type === "picture" || isLogo(node)) && !isBackdrop(node.box, slide) ? node.box : [],
  );
  return texts.flatMap((fitting) => {
    const { id } = fitting.element;
    const node = textNode(slide, id);
    if (!node) return [];
    const { box } = node;
    const neighbours = pictures.filter((picture) => intersectionArea(picture, box) < GROUND_SHARE * areaOf(box));
    const met = neighbours.filter((picture) => coveredBy(node, picture) > TOUCH);
    const earlier = met.length > 0 ? before() : undefined;
    const old = earlier && textNode(earlier, id);
    const isCovered = (picture: PxRect, by: ShapeRenderNode) =>
      coveredBy(node, picture) > Math.max(TOUCH, MUCH_MORE * coveredBy(by, picture));
    if (!old || !met.some((picture) => isCovered(picture, old))) return [];

    const room = inTheMiddle(roomWithin(box, neighbours), node);
    if (areaOf(room) < MIN_SHARE * areaOf(box)) return [];
    return [placingOp(fitting, slideIndex, slide, box, room)];
  });
}

/** Centred text stays centred as on the other pages. */
function inTheMiddle(room: PxRect, { box, text }: ShapeRenderNode): PxRect {
  if (text?.lines[0]?.align !== "center") return room;
  const cut = Math.max(room.x - box.x, rightOf(box) - rightOf(room));
  return { ...room, x: box.x + cut, w: Math.max(0, box.w - 2 * cut) };
}

/** The area of a picture that a text covers, in square pixels. */
function coveredBy({ box, text }: ShapeRenderNode, picture: PxRect): number {
  return sumOf((text ? wordRects(box, text) : []).map((word) => intersectionArea(word, picture)));
}

/** The room above the pictures or beside them, whichever is larger. */
function roomWithin({ x, y, w, h }: PxRect, pictures: readonly PxRect[]): PxRect {
  const frame = { x, y, w, h };
  const inTheWay = pictures.filter((picture) => intersectionArea(picture, frame) > 0);
  const top = minOf(
    inTheWay.map((picture) => picture.y),
    bottomOf(frame),
  );
  const above = { ...frame, h: Math.max(0, top - GAP_PX - y) };
  const starts = [x, ...inTheWay.map((picture) => rightOf(picture) + GAP_PX)].filter((start) => start >= x);
  const beside = starts.map((start) => {
    const ahead = inTheWay.filter((picture) => rightOf(picture) + GAP_PX > start).map((picture) => picture.x - GAP_PX);
    return { ...frame, x: start, w: Math.max(0, minOf(ahead, rightOf(frame)) - start) };
  });
  return beside.reduce((widest, room) => (areaOf(room) > areaOf(widest) ? room : widest), above);
}
