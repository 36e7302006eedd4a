/** The ops that reach into every slide: the page size, and replacing text. */
import { z } from "zod";
import { compact } from "../../../../shared/index.ts";
import { type DeckModel, matchesElementRef, replaceAllInDeck, setSlideSize } from "../../../file/index.ts";
import { isFiniteNumber, nullAsAbsent, readField, readText } from "../../fields.ts";
import { needs, refusal } from "../../guided-error.ts";
import { defineOp, type OpRecord } from "../../op.ts";
import { rereadText } from "../reread.ts";

/** A page's length, from 1 to 56 inches. The format allows no other, and other programs treat such a file as damaged. */
const PAGE_LENGTH = z.number().transform(Math.round).pipe(z.int().min(914400).max(51206400));

const setSlideSizeOp = defineOp({
  scope: "global",
  validate(op) {
    if (!isFiniteNumber(op.cx) || !isFiniteNumber(op.cy)) throw needs(op, '"cx"/"cy" (EMU)');
    return { cx: readField(op, "cx", PAGE_LENGTH), cy: readField(op, "cy", PAGE_LENGTH) };
  },
  apply({ cx, cy }, { opened }, op) {
    const before = { ...opened.deck.size };
    if (!setSlideSize(opened, cx, cy)) throw refusal(op, "the deck size could not be changed");
    return { before, after: { cx, cy } };
  },
});

/** The scope of a search, as the op names it. */
interface SearchScope {
  readonly slideIndex?: number;
  readonly elementRef?: string;
}

const findReplaceOp = defineOp({
  scope: "global",
  validate(op, { opened }) {
    const find = readText(op, "find", '"find": a non-empty search string');
    if (typeof op.replace !== "string") throw needs(op, '"replace"');
    const scope: SearchScope = compact({
      slideIndex: readField(op, "slideIndex", nullAsAbsent(z.number())),
      elementRef: readField(op, "elementId", nullAsAbsent(z.string())),
    });
    return { find, replace: op.replace, scope, elementId: scopedElementId(op, opened.deck, scope) };
  },
  apply({ find, replace, scope, elementId }, { opened }, op) {
    const flags = { matchCase: Boolean(op.matchCase), firstOnly: Boolean(op.firstOnly) };
    const options = compact({ ...flags, slideIndex: scope.slideIndex, elementId });
    const { count } = replaceAllInDeck(opened.deck, find, replace, {
      ...options,
      onReplaced: (slide, element) => rereadText(opened, slide, element),
    });
    if (count > 0) return { after: { count } };
    throw refusal(
      op,
      `"${find}" was not found ${describeScope(scope)}. Matching is per text run, so a phrase split across runs by ` +
        "mixed formatting will not match; read the target page and replace that run's text with setText instead",
    );
  },
});

function scopedElementId(op: OpRecord, deck: DeckModel, { slideIndex, elementRef }: SearchScope): string | undefined {
  if (elementRef === undefined) return undefined;
  const slides = deck.slides.filter((_, index) => slideIndex === undefined || index === slideIndex);
  const element = slides.flatMap(({ elements }) => elements).find((found) => matchesElementRef(found, elementRef));
  if (element) return element.id;
  const place = slideIndex === undefined ? "in the deck" : `on slide ${slideIndex}`;
  throw refusal(
    op,
    `elementId "${elementRef}" did not resolve to an element ${place} — use ids from get_deck_outline/read_slide`,
  );
}

function describeScope({ slideIndex, elementRef }: SearchScope): string {
  const element = elementRef === undefined ? [] : [`in element "${elementRef}"`];
  const slide = slideIndex === undefined ? [] : [`on slide ${slideIndex}`];
  return [...element, ...slide].join(" ") || "anywhere in the deck";
}

export const DECK_OPS = { setSlideSize: setSlideSizeOp, findReplace: findReplaceOp };
