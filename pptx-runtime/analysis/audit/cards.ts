/** Finds cards with too little content, and cards that can't be seen. */
import { isOneOf, sumOf } from "../../../shared/index.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { nonSpaceLength, runsOf } from "../reading/node-text.ts";
import { areaOf, bottomOf, centreInside, intersectionRect, liesWithin, pageRect, unionRect } from "../rectangles.ts";
import { isPaintedAs } from "../space/visible-rects.ts";
import { percent, sizeInPx } from "../wording.ts";
import { type AuditEntry, collectEntries } from "./entries.ts";
import { type LayoutFindings, normalIssue, WARNING_MARK } from "./issue.ts";
import { isSolidPanel } from "./overlap.ts";
import { isRectangular } from "./paint.ts";

const MIN_SIDE_PX = 6;
const CARD_MIN_W_PX = 160;
const CARD_MIN_H_PX = 130;
const CARD_MIN_FILL = 0.7;
const CARD_MIN_EMPTY_PX = 70;
/** A card of this share of the page needs at least `CARD_MIN_CHARS` characters. */
const CARD_MIN_CHARS_AREA_RATIO = 0.04;
const CARD_MIN_CHARS = 8;
const EMPTY_BELOW_ISSUE_PX = 60;
/**
 * The minimum height of a text frame that counts as the body of its card, relative to the card. If the text is lower
 * than this share of its frame, the frame counts as mostly empty.
 */
const BODY_SHARE = 0.6;
const CONTENT_BLOCK = { minW: 60, minH: 24, minShare: 0.005, maxShare: 0.6 };

interface CardNotes {
  readonly sparse: string[];
  readonly empty: string[];
  readonly invisible: string[];
}

/** A visible shape that is neither a line nor a background. */
export function isCardShape({ shape, w, h, isBackground }: AuditEntry): boolean {
  if (!shape || shape.line || isBackground) return false;
  return (shape.fill.kind !== "none" || shape.stroke !== undefined) && Math.min(w, h) >= MIN_SIDE_PX;
}

export function cardNotes(slide: RenderSlide): CardNotes {
  const entries = collectEntries(slide);
  const notes: CardNotes = { sparse: [], empty: [], invisible: [] };
  for (const card of entries) {
    const { shape } = card;
    if (!shape || !isCardShape(card) || card.w < CARD_MIN_W_PX || card.h < CARD_MIN_H_PX) continue;
    const note = (kind: keyof CardNotes, what: string) => notes[kind].push(`${card.label} ${sizeInPx(card)} — ${what}`);
    if (shape.type === "shape" && isPaintedAs(shape, slide.background)) {
      note("invisible", "fill equals the page background, so the card is invisible");
    }
    if (!isRectangular(shape)) continue;
    const held = entries
      .slice(card.nodeIndex + 1)
      .filter((entry) => (entry.text || isVisual(entry)) && centreInside(entry, card));
    const sparse = sparseness(card, held, areaOf(pageRect(slide)));
    if (sparse) note("sparse", sparse);
    if (!card.text && held.length === 0) note("empty", "no content inside");
  }
  return notes;
}

/** A text frame that fills its card, with a few lines at its top. */
export function topAnchoredFindings(entries: readonly AuditEntry[]): LayoutFindings {
  const findings: LayoutFindings = { issues: [], warnings: [] };
  // A shape that serves as the background of the page isn't a card.
  const panels = entries.filter((entry) => isSolidPanel(entry) && !entry.isBackground);
  for (const entry of entries) {
    const { text } = entry;
    if (entry.node.type !== "text" || text?.anchor !== "top" || text.contentHeight >= BODY_SHARE * entry.h) continue;
    const card = panels.find(
      (panel) =>
        panel.groupPath.at(-1) === entry.groupPath.at(-1) &&
        liesWithin(entry, panel, 1) &&
        entry.h >= BODY_SHARE * panel.h,
    );
    if (!card || hasHeading(card, entry, entries)) continue;
    const empty = Math.max(0, Math.round(bottomOf(card) - (entry.y + text.insets.t + text.contentHeight)));
    const finding = `Top-anchored text: ${entry.label} is top-aligned inside filled ${card.label}, leaving ${empty}px empty below its text`;
    if (empty >= EMPTY_BELOW_ISSUE_PX) findings.issues.push(normalIssue("overflow", finding));
    else findings.warnings.push(WARNING_MARK + finding);
  }
  return findings;
}

/**
 * Tells whether a card's text has a heading above it. Such a text belongs at the top of its frame: anchored lower, it
 * would be far away from the heading.
 */
function hasHeading(card: AuditEntry, text: AuditEntry, entries: readonly AuditEntry[]): boolean {
  return entries.some(
    (other) =>
      other !== text && other !== card && other.textRuns.length > 0 && centreInside(other, card) && other.y < text.y,
  );
}

/** The filled shapes at the top level that are large enough to structure the page. */
export function countContentBlocks(slide: RenderSlide): number {
  const { minW, minH, minShare, maxShare } = CONTENT_BLOCK;
  return slide.nodes.filter((node) => {
    const share = areaOf(node.box) / areaOf(pageRect(slide));
    const isFilled = node.type === "shape" && isOneOf(node.fill.kind, ["solid", "gradient"]);
    return isFilled && node.box.w >= minW && node.box.h >= minH && share >= minShare && share < maxShare;
  }).length;
}

function isVisual({ node }: AuditEntry): boolean {
  return isOneOf(node.type, ["picture", "chart", "table"]);
}

function contentRects(entry: AuditEntry): readonly PxRect[] {
  return isVisual(entry) ? [entry] : entry.textRuns;
}

/** Describes why a card is too empty. Undefined if it isn't. */
function sparseness(card: AuditEntry, held: readonly AuditEntry[], pageArea: number): string | undefined {
  const all = [card, ...held];
  const bounds = unionRect(all.flatMap(contentRects).filter((rect) => intersectionRect(rect, card)));
  if (!bounds) return undefined;
  const chars = sumOf(all.flatMap(({ text }) => runsOf(text)).map(({ text }) => nonSpaceLength(text)));
  const used = Math.min(bottomOf(card), bottomOf(bounds)) - card.y;
  const [fill, empty] = [used / card.h, card.h - used];
  const endsEarly = held.length > 0 && fill < CARD_MIN_FILL && empty >= CARD_MIN_EMPTY_PX;
  const saysLittle =
    !held.some(isVisual) && areaOf(card) >= CARD_MIN_CHARS_AREA_RATIO * pageArea && chars < CARD_MIN_CHARS;
  if (!endsEarly && !saysLittle) return undefined;
  return `content ends at ${percent(fill)} of its height, ${Math.round(empty)}px empty below, ${chars} characters inside`;
}
