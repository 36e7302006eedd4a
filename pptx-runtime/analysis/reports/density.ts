/**
 * Reports how much of the changed pages is empty, and how little content they have. Tools that change pages add both
 * reports to their results.
 */
import type { RenderSlide } from "../../render/index.ts";
import { cardNotes } from "../audit/cards.ts";
import { areaOf } from "../rectangles.ts";
import { type BlockRegion, visibleFreeRegion } from "../space/free-region.ts";
import { joinPresent, pageRef, percent } from "../wording.ts";
import { pageShape } from "./page-shape.ts";

const CONTENT_PAGE_MIN_CHARS = 300;
const CONTENT_PAGE_MAX_EMPTY_SHARE = 0.2;
const GUIDANCE =
  "Applies to content pages only; leave structural pages (cover, ending, section divider, agenda, transition) as " +
  "they are. On a content page, add the on-topic points, data or cases from your research that the page lacks " +
  "(search for more if needed), and stretch the main blocks down to the bottom of the content area. A sparse card " +
  "needs content, or fewer or smaller cards; splitting one thin block into several emptier ones does not count. An " +
  "invisible card is filled with the page background: give it the template's surface colour with its hairline " +
  "stroke, or remove its frame and keep its text. Larger type, wider spacing or filler does not count; if there is " +
  "nothing more to add, leave it";

interface Deck {
  readonly slides: readonly RenderSlide[];
}

interface Page {
  readonly index: number;
  readonly slide: RenderSlide;
}

/** The report on empty space. Undefined if none of the pages exists. */
export function formatLayoutWhitespace(deck: Deck, pageIndexes: Iterable<number>): string | undefined {
  const segments = pagesOf(deck, pageIndexes).map(
    ({ index, slide }, place) =>
      `${pageRef(index)}: ${place === 0 ? "largest empty area " : ""}${emptyArea(visibleFreeRegion(slide), slide)}`,
  );
  if (segments.length === 0) return undefined;
  const ending =
    segments.length === 1 ? " of the page; reference only — intentional whitespace needs no fix" : " — reference only";
  return segments.join("; ") + ending;
}

/** The report on the amount of content. Undefined if all pages are empty. */
export function formatLayoutDensity(deck: Deck, pageIndexes: Iterable<number>): string | undefined {
  const measured = pagesOf(deck, pageIndexes).flatMap((page) => measure(page, deck.slides.length) ?? []);
  if (measured.length === 0) return undefined;
  const flagged = joinPresent(
    "; ",
    measured.map(({ flag }) => flag),
  );
  return `${measured.map(({ segment }) => segment).join("; ")} — ${flagged ? `${flagged}. ${GUIDANCE}` : "reference only"}`;
}

function pagesOf({ slides }: Deck, indexes: Iterable<number>): Page[] {
  return [...new Set(indexes)]
    .sort((a, b) => a - b)
    .flatMap((index) => {
      const slide = slides[index];
      return slide ? { index, slide } : [];
    });
}

function emptyArea(region: BlockRegion, { widthPx, heightPx }: RenderSlide): string {
  const [x, w] = [region.x, region.w].map((share) => Math.round(share * widthPx));
  const [y, h] = [region.y, region.h].map((share) => Math.round(share * heightPx));
  return `${w}x${h}px at (${x},${y}), covering ${percent(areaOf(region))}`;
}

/** The first and the last page are the cover and the ending, and are never flagged. */
function measure({ index, slide }: Page, pageCount: number): { segment: string; flag: string } | undefined {
  const { elements, chars, charsPerBlock, typeLadder } = pageShape(slide);
  if (elements === 0) return undefined;
  const isContentPage = index > 0 && index < pageCount - 1;
  const free = visibleFreeRegion(slide);
  const isHollow = isContentPage && areaOf(free) > CONTENT_PAGE_MAX_EMPTY_SHARE;
  const notes = cardNotes(slide);
  const cardKinds = (["sparse", "empty", "invisible"] as const).filter((kind) => notes[kind].length > 0);
  const counted = (kind: keyof typeof notes) => `${notes[kind].length} ${kind} card(s)`;
  const segment = joinPresent("; ", [
    `${pageRef(index)}: ${chars} characters in ${elements} blocks (${Math.round(charsPerBlock)} per block)`,
    typeLadder.length > 0 && `type ${typeLadder.join("/")}px`,
    ...cardKinds.map((kind) => `${counted(kind)}: ${notes[kind].join(" | ")}`),
    isHollow && `largest empty area ${emptyArea(free, slide)}`,
  ]);
  const reasons = joinPresent(", ", [
    chars < CONTENT_PAGE_MIN_CHARS && `under ~${CONTENT_PAGE_MIN_CHARS} characters`,
    isHollow && `one empty block covering ${percent(areaOf(free))}`,
    ...cardKinds.map(counted),
  ]);
  return { segment, flag: isContentPage && reasons ? `P${index + 1} (${reasons})` : "" };
}
