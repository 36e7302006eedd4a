/** Chooses the pages to audit after a write, and whether to compare them with their earlier state. */
import {
  type AuditDelta,
  auditSlideLayout,
  changedTextIssues,
  collectNodeInfos,
  diffAuditIssues,
  elementsNamed,
  formatAudit,
  formatAuditDelta,
  formatLayoutWhitespace,
  isVacant,
  nodeIndex,
} from "../../analysis/index.ts";
import { sharedElements, strikingTexts, usualPlaces } from "../../authoring/index.ts";
import { paintSmall } from "../../host-services/index.ts";
import { targetedPart } from "../../ops/index.ts";
import type { DeckSnapshot } from "../adapter/records.ts";
import type { Written } from "../adapter/writes.ts";
import { isDeckOp } from "../ops/vocabulary.ts";
import type { FoundDeck } from "./found-pages.ts";
import { ifAny } from "./results.ts";

const OVERFLOW = "Text overflow: ";
const OUT_OF_BOUNDS = "Out of bounds: ";
const LOW_CONTRAST = "Low contrast: ";

function tagged(findings: readonly string[], index: number): string[] {
  return findings.map((finding) => `P${index + 1} (index ${index}): ${finding}`);
}

function findingsOf({ slides }: DeckSnapshot, index: number, complete: boolean): string[] {
  const slide = slides[index];
  return slide ? auditSlideLayout(slide, { complete, paint: paintSmall }) : ["page could not be rendered for audit"];
}

/** Audits the present state of a page, and finds the texts that a change has made worse. */
export function auditPage(snapshot: DeckSnapshot, index: number, before: DeckSnapshot): string {
  return formatAudit([
    ...tagged(findingsOf(snapshot, index, false), index),
    ...changedTexts(snapshot, index, before),
  ]).trim();
}

function changedTexts({ slides, slideIds }: DeckSnapshot, index: number, before: DeckSnapshot): string[] {
  const [old, now] = [before.slides[before.slideIds.indexOf(slideIds[index] ?? "")], slides[index]];
  return old && now ? tagged(changedTextIssues(old, now), index) : [];
}

/**
 * Tells whether a finding concerns something that the page has in common with others, such as a pale page number or the
 * position of its title.
 */
function isOfDeck({ slides }: DeckSnapshot, index: number): (finding: string) => boolean {
  let shared: string[] | undefined;
  let inPlace: string[] | undefined;
  return (finding) => {
    const ids = elementsNamed(finding);
    shared ??= sharedElements(slides, index).map(({ id }) => id);
    const isOfPage = ids.some((id) => !shared?.includes(id));
    if (!isOfPage || !finding.includes(OUT_OF_BOUNDS)) return ids.length > 0 && !isOfPage;
    inPlace ??= usualPlaces(slides, index);
    return ids.every((id) => shared?.includes(id) || inPlace?.includes(id));
  };
}

/** The ops that add a page. They refer to the page before it, which doesn't change. */
const PAGE_ADDING_OPS = ["addBlankSlide", "addSlideWithLayout", "duplicateSlide"];

/** The pages to audit after a write: all of them if a master, a layout or the deck as a whole was edited. */
export function touchedAuditIndexes({ mutation, snapshot: { slideIds } }: Written): number[] {
  const { records = [] } = mutation.transaction;
  if (records.some(({ op }) => targetedPart(op) || isDeckOp(op.op))) return [...slideIds.keys()];
  const touched = new Set(
    records.flatMap(({ op, slideId, created = [] }) =>
      PAGE_ADDING_OPS.includes(op.op) ? created : [slideId, ...created],
    ),
  );
  return [...slideIds.keys()].filter((index) => touched.has(slideIds[index]));
}

/**
 * Compares pages with their earlier state. A page is recognised by its id. On a new one, issues that the deck's other
 * pages have as well aren't counted as new.
 */
function deltaOf(after: DeckSnapshot, indexes: readonly number[], before: DeckSnapshot): AuditDelta {
  const earlierOf = (index: number) => before.slideIds.indexOf(after.slideIds[index] ?? "");
  const findings = indexes.map((index) => ({ index, lines: findingsOf(after, index, true) }));
  const delta = diffAuditIssues(
    findings.flatMap(({ index, lines }) => {
      const earlier = earlierOf(index);
      return tagged(earlier < 0 ? lines.filter(isOfDeck(after, index)) : findingsOf(before, earlier, true), index);
    }),
    findings.flatMap(({ index, lines }) => tagged(lines, index)),
  );
  const changed = indexes.flatMap((index) => changedTexts(after, index, before));
  return { ...delta, introduced: [...delta.introduced, ...changed] };
}

/**
 * Separates the issues that the latest write has caused from older ones of the same agent that it still has to correct.
 */
function deltaSince(after: DeckSnapshot, indexes: readonly number[], found: FoundDeck): AuditDelta {
  const delta = deltaOf(after, indexes, found);
  if (!found.latest || delta.introduced.length + delta.worsened.length === 0) return delta;
  const { introduced, worsened, uncompared } = deltaOf(after, indexes, found.latest);
  const isNew = (line: string) => [introduced, worsened, uncompared].some((lines) => lines.includes(line));
  return {
    ...delta,
    introduced: delta.introduced.filter(isNew),
    worsened: delta.worsened.filter(isNew),
    stillOpen: [...delta.introduced, ...delta.worsened].filter((line) => !isNew(line)),
  };
}

/** The maximum lengths of texts that are too long for their frames according to the audit. */
function tooLongTexts({ slides }: DeckSnapshot, indexes: readonly number[], { introduced, worsened }: AuditDelta) {
  return indexes.flatMap((index) => {
    const slide = slides[index];
    const findings = tagged([OVERFLOW], index).flatMap((start) =>
      [...introduced, ...worsened].filter((line) => line.startsWith(start)),
    );
    if (!slide || findings.length === 0) return [];
    const nodes = nodeIndex(slide);
    return collectNodeInfos(slide).flatMap(({ id, text, h }) => {
      const node = nodes.get(id);
      const layout = node && "text" in node ? node.text : undefined;
      if (!layout?.lines.length || !findings.some((line) => line.includes(`${OVERFLOW}${id}"`))) return [];
      // Only whole lines count.
      const room = h - layout.insets.t - layout.insets.b;
      const lines = Math.max(1, Math.floor((room / layout.contentHeight) * layout.lines.length));
      const shortenToAbout = Math.floor((text.length * lines) / layout.lines.length);
      return shortenToAbout < text.length ? [{ elementId: id, characters: text.length, shortenToAbout }] : [];
    });
  });
}

/** The fields with which a result reports what a change did to the layout of these pages. */
export function deltaAudit(after: DeckSnapshot, indexes: readonly number[], before: FoundDeck) {
  const delta = deltaSince(after, indexes, before);
  const layoutAudit =
    indexes.length > 0
      ? formatAuditDelta(delta).trim()
      : "⚠️ audit requested but no surviving slide-local mutation was recorded.";
  return { auditScope: "delta", layoutAudit, tooLong: ifAny(tooLongTexts(after, indexes, delta)) };
}

export function auditTouchedPages(written: Written, before: FoundDeck) {
  return deltaAudit(written.snapshot, touchedAuditIndexes(written), before);
}

export function auditChangedPage(after: DeckSnapshot, index: number, before: FoundDeck) {
  return { ...deltaAudit(after, [index], before), layoutWhitespace: formatLayoutWhitespace(after, [index]) };
}

/** Audits a page that was added in the style of the deck. */
export function auditAddedPage(snapshot: DeckSnapshot, index: number) {
  return auditNewPage(snapshot, index, strikingTexts(snapshot.slides, index));
}

export function auditNewPage(snapshot: DeckSnapshot, index: number, further: readonly string[] = []) {
  const layoutWhitespace = formatLayoutWhitespace(snapshot, [index]);
  const isInherited = isOfDeck(snapshot, index);
  const slide = snapshot.slides[index];
  const found = [
    ...findingsOf(snapshot, index, false),
    ...(slide ? changedTextIssues({ ...slide, nodes: [] }, slide) : []),
  ];
  const own = [...found.filter((finding) => !isInherited(finding)), ...further];
  return { auditScope: "absolute", layoutAudit: formatAudit(tagged(own, index)).trim(), layoutWhitespace };
}

/** Lists the texts that are hard to read, except for those that the deck's pages have in common. */
export function faintTexts(snapshot: DeckSnapshot): string[] {
  return snapshot.slides.flatMap((_, index) => {
    const isInherited = isOfDeck(snapshot, index);
    const faint = findingsOf(snapshot, index, true).filter((finding) => finding.startsWith(LOW_CONTRAST));
    return tagged(
      faint.filter((finding) => !isInherited(finding)),
      index,
    );
  });
}

/**
 * Finds the blank first page of a new deck, which is easily forgotten when others are added. Blank pages at other
 * positions may be intended.
 */
export function pagesLeftBlank({ slides }: DeckSnapshot, newIndex: number): string[] {
  const isFilled = slides
    .slice(0, newIndex)
    .map(({ bgOwn, nodes }) => bgOwn || nodes.some((node) => !node.decoration && !isVacant(node)));
  const [first, last] = [isFilled.indexOf(true), isFilled.lastIndexOf(true)];
  const blank = [...isFilled.keys()].filter((index) => first < 0 || index < first || index > last);
  if (blank.length === 0) return [];
  const [pages, are] = blank.length === 1 ? ["Page", "is"] : ["Pages", "are"];
  const numbers = blank.map((index) => index + 1).join(", ");
  return [`${pages} ${numbers} ${are} still blank. Fill what is not meant to stay so, or delete it.`];
}

export function structuredAuditChangedPage(after: DeckSnapshot, index: number, before: FoundDeck) {
  const {
    introduced,
    worsened,
    stillOpen = [],
    uncompared,
    preExisting,
    improved,
  } = deltaSince(after, [index], before);
  return {
    introduced,
    worsened,
    stillOpen: ifAny(stillOpen),
    uncompared,
    preExistingCount: preExisting.length,
    improvedCount: improved.length,
  };
}
