/**
 * Builds the title and running text of a page without placeholders for them. Each becomes a text box in the deck's
 * looks, in the position where the placeholder would be.
 */
import { compact, isRecord, minOf } from "../../../shared/index.ts";
import {
  type BlockRegion,
  bottomOf,
  contentArea,
  freeRoom,
  type NodeInfo,
  rightOf,
  templateOf,
} from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { PxRect, RenderNode, RenderSlide } from "../../render/index.ts";
import { heightOf, largestFit } from "../designed/type-fit.ts";
import { inDeckPoints } from "../drawn/deck-points.ts";
import type { PageLook } from "../drawn/open-looks.ts";
import { boxOf, directionOf, textOf } from "../drawn/sent-texts.ts";
import type { ModelPage } from "../habits/model-page.ts";
import { areaBelow, BELOW_TITLE, columnOf } from "../habits/side-column.ts";
import { TITLE_SCALE } from "./layout-looks.ts";
import type { PageTexts, Role } from "./page-texts.ts";
import { inPlacesLooks } from "./placed-texts.ts";
import { markLike, type PointMark } from "./point-marks.ts";

/**
 * In a deck without titles, the number of full-width characters that must fit on a new title's line. It determines the
 * size.
 */
const USUAL_TITLE_EMS = 18;
/** The minimum size of a title, as a multiple of the text's size below it. */
const MIN_TITLE_SCALE = 1.2;
/**
 * The minimum size of running text that is easy to read, relative to the page's shorter side. If the deck's own text is
 * smaller, as below a row of figures, new text has this size, provided that the title is large enough.
 */
const EASY = 1 / 30;
/** The position of a title in a deck that has none, relative to the page. */
const TITLE_BAND = { top: 0.05, height: 0.15 };
/** Margins of a deck without placeholders, relative to the page. */
const FOOTER_TOP = 0.9;
const MARGIN = { least: 0.03, usual: 0.06, widest: 0.08 };
/** In points: the minimum space between two points of a list. It is wider in decks whose points have no bullets. */
const POINT_GAP = { bulleted: 6, plain: 12 };
const SMALLER = [0.9, 0.8, 0.7, 0.6];

interface PageWithoutPlace {
  /** A page of the deck, from which the new one gets its size, scale and template. */
  readonly page: RenderSlide;
  /** What the new page shows before the texts are added. */
  readonly frame: RenderSlide;
  readonly area: BlockRegion | undefined;
  readonly isPainted: boolean;
  readonly house: PageLook;
  readonly model?: ModelPage | undefined;
  readonly texts: PageTexts;
  readonly isDrawn: boolean;
  readonly hasOwnLooks: boolean;
  readonly roomIn: (place: PxRect) => PxRect;
}

export function inOwnBox(op: OpRecord, role: Role, place: PageWithoutPlace): OpRecord {
  const { page, frame, area, isPainted, house, model, texts, isDrawn, hasOwnLooks, roomIn } = place;
  const box = isDrawn || (role === "body" && texts.addsElements) ? boxOf(op) : undefined;
  const shared = (room: PxRect) => (role === "body" ? roomIn(room) : room);
  if (model) {
    const isBelow = hasOwnLooks && !isPainted && !columnOf(model.title, frame);
    const room = isBelow ? roomBelow(model.title, page) : roomBeside(model.title, frame, area);
    const { fontSizePx: bodyPx, isPlaced } = model.usualText ?? {};
    // The size of the text in a placeholder applies to all running text. A text box may contain a small text beside a
    // picture.
    const sizes = { bodyPx, titlePx: role === "body" && isPlaced ? undefined : model.title.fontSizePx };
    const own = markLike(model, house.points);
    const isPlain = model.hasPlainPoints || own.bullet === "number";
    return styledTextBox(op, role, box ?? shared(room), place, {
      ...sizes,
      mark: own.bullet || isPlain ? own : undefined,
      gapPt: isPlain ? POINT_GAP.plain : POINT_GAP.bulleted,
    });
  }
  if (box) return styledTextBox(op, role, box, place);
  return styledTextBox(
    op,
    role,
    shared(roomOn(page, role, area)),
    place,
    sizesWithoutTitles(house, roomOn(page, "title", area)),
  );
}

/** The area for a title, or for the text below it, without the template's own shapes. */
export function roomOn(page: RenderSlide, role: Role, area: BlockRegion | undefined): PxRect {
  const { x, w, y, h } = contentArea(page, area);
  const top = TITLE_BAND.top * page.heightPx;
  const below = Math.max(y, top + TITLE_BAND.height * page.heightPx);
  const part =
    role === "title" ? { x, w, y: top, h: TITLE_BAND.height * page.heightPx } : { x, w, y: below, h: y + h - below };
  return contentArea(page, freeRoom(templateOf(page), part, { w: 0, h: 0 }).region);
}

/** The area for content beside the model's title and the other elements that its copy keeps. */
function roomBeside(title: NodeInfo, frame: RenderSlide, area: BlockRegion | undefined): PxRect {
  return contentArea(frame, freeRoom(frame, areaBelow(title, frame, area), { w: 0, h: 0 }).region);
}

/**
 * The area below a title on a page without placeholders. It begins at the title's left edge, unless the title has the
 * page's full width, and ends above the template's drawings.
 */
function roomBelow(title: NodeInfo, page: RenderSlide): PxRect {
  const { widthPx, heightPx } = page;
  const y = bottomOf(title) + BELOW_TITLE * heightPx;
  const x = title.x < MARGIN.least * widthPx || title.align === "center" ? MARGIN.usual * widthPx : title.x;
  const margin = Math.min(x, MARGIN.widest * widthPx);
  const right = Math.min(Math.max(rightOf(title), widthPx - margin), widthPx - MARGIN.least * widthPx);
  const w = (x === title.x ? right : widthPx - margin) - x;
  const isBelow = ({ box }: RenderNode) => box.y >= y && box.x < x + w && rightOf(box) > x;
  const drawn = templateOf(page).nodes.filter(isBelow);
  const bottom = minOf(
    drawn.map(({ box }) => box.y),
    FOOTER_TOP * heightPx,
  );
  return { x, w, y, h: bottom - y };
}

interface TextHabits {
  /** The bullet or number before each point. */
  readonly mark?: PointMark | undefined;
  readonly gapPt?: number;
  readonly bodyPx?: number | undefined;
  readonly titlePx?: number | undefined;
}

/**
 * The sizes for a deck without titles. They are the same on all its pages: a title of usual length fits on one line,
 * and is larger than the text below.
 */
function sizesWithoutTitles({ title, bodyPx }: PageLook, room: PxRect): TextHabits {
  const wantedPx = Math.max(title?.fontSizePx ?? 0, bodyPx * TITLE_SCALE);
  const titlePx = fittingPx(wantedPx, "一".repeat(USUAL_TITLE_EMS), room);
  return { titlePx, bodyPx: Math.min(bodyPx, titlePx / MIN_TITLE_SCALE) };
}

/** A text box for the title or the running text, in the deck's sizes and colours. */
function styledTextBox(
  op: OpRecord,
  role: Role,
  { x, y, w, h }: PxRect,
  { page, house: { detail, title, points, bodyPx: usualPx } }: Pick<PageWithoutPlace, "page" | "house">,
  { bodyPx: minPx = usualPx, titlePx: likePx, mark = { bullet: "char" }, gapPt = POINT_GAP.bulleted }: TextHabits = {},
): OpRecord {
  const easyPx = EASY * Math.min(page.widthPx, page.heightPx);
  const bodyPx = Math.max(minPx, Math.min(easyPx, (likePx ?? 0) / MIN_TITLE_SCALE));
  const isTitle = role === "title";
  const titlePx = likePx ?? Math.max(title?.fontSizePx ?? 0, bodyPx * TITLE_SCALE);
  const paragraphs = inPlacesLooks(Array.isArray(op.paragraphs) ? op.paragraphs : []);
  const fontSize = fittingPx(isTitle ? titlePx : bodyPx, textOf(paragraphs), {
    w,
    h: isTitle ? h : Math.max(h, w / 4),
  });
  const color = (isTitle && title?.color) || detail.color;
  const sizeAt = (level: unknown) => (level ? (points?.below?.size ?? 1) * fontSize : fontSize);
  const isList = !isTitle && paragraphs.length > 1;
  const box = {
    op: "addElement",
    kind: "textbox",
    offset: { x, y, cx: w, cy: h },
    ...(typeof op.clientRef === "string" && { clientRef: op.clientRef }),
    paragraphs: paragraphs.map(({ runs, ...paragraph }) => ({
      align: "left",
      ...directionOf(op.paragraphs),
      ...(isList && mark),
      ...paragraph,
      runs: runs.map((run) => ({ ...run, ...compact({ fontSize: sizeAt(paragraph.level), color }) })),
    })),
  };
  return isList ? withGaps(inDeckPoints(box, points, page), gapPt) : box;
}

function withGaps(op: OpRecord, leastPt: number): OpRecord {
  const paragraphs = Array.isArray(op.paragraphs) ? op.paragraphs.filter(isRecord) : [];
  // Lines that are far apart need no more space between points.
  const gapOf = ({ spaceAfterPt = 0, lineSpacingPct }: Record<string, unknown>) =>
    Math.max(lineSpacingPct === undefined ? leastPt : 0, Number(spaceAfterPt));
  return { ...op, paragraphs: paragraphs.map((one) => ({ ...one, spaceAfterPt: gapOf(one) })) };
}

/** The size, somewhat reduced if necessary, at which the text fits its frame. */
function fittingPx(sizePx: number, text: string, { w, h }: Pick<PxRect, "w" | "h">): number {
  const lines = text.split("\n");
  return largestFit([sizePx, ...SMALLER.map((share) => share * sizePx)], (size) => {
    return (
      heightOf(
        lines.map((line) => ({ text: line, size })),
        w - size,
      ) <= h
    );
  });
}
