/**
 * Updates page and section numbers that are typed on the pages. Unlike number fields, they don't change by themselves
 * when pages are moved.
 */
import { groupBy } from "../../../shared/index.ts";
import { collectNodeInfos, type NodeInfo, nodeIndex, rightOf } from "../../analysis/index.ts";
import { type OpRecord, targetOf } from "../../ops/portable.ts";
import type { RenderNode, RenderSlide } from "../../render/index.ts";
import type { CopiedPage } from "../habits/model-page.ts";
import { isAtMargin, isHeadingNumber, PAGE_NUMBER, placeholderOf } from "../habits/page-frame.ts";
import { sectionTags } from "../habits/section-tags.ts";
import { nodeOp, textNodes } from "../node-ops.ts";

const SAME_PLACE_PX = 8;
/** The first and the last page, which often have no number. */
const COVERS = 2;
/**
 * The minimum share of pages with a number, without the covers, in a deck with page numbers. If there are fewer, they
 * may count milestones or steps.
 */
const USUAL = 0.5;
/**
 * The minimum length of a series of numbers that count the pages. Shorter ones may belong to sections with a single
 * page each.
 */
const MIN_SERIES = 5;
const LEADING_ZERO = /(?<!\d)0\d/;
/** Matches what separates a page number from the words beside it, as in "Monthly · 7" or "7 | Monthly". */
const APART = /\s*[·•|｜]\s*|\s+[-–—]\s+|\s{2,}|\t/g;

interface NumberedPage {
  readonly at: number;
  readonly number: number;
}

interface TypedNumber extends NumberedPage {
  readonly info: NodeInfo;
}

/**
 * Corrects typed page numbers after slides were moved. `order` has the previous index of each page. For a copy, this is
 * the index of its original, and for a new page, it is -1. Only numbers that count the pages without gaps are
 * corrected.
 */
export function withPagesMoved(slides: readonly RenderSlide[], order: readonly number[]): OpRecord[] {
  return pageNumbers(slides).flatMap((series) => {
    const numbered = order.flatMap((source, to) => {
      const typed = series.find(({ at }) => at === source);
      return typed ? { typed, to } : [];
    });
    const [first] = series;
    const start = first && first.number !== first.at + 1 ? first.number - (numbered[0]?.to ?? 0) : 1;
    const countsAll = isInStep(series);
    const digits = series.some(({ info }) => LEADING_ZERO.test(numberedPart(info).text)) ? 2 : 1;
    const total = series.every(({ info }) => totalOf(info) === slides.length) ? order.length : undefined;
    return numbered.flatMap(({ typed: { at, info, number: old }, to }, rank) => {
      const number = countsAll ? start + to : (first?.number ?? 1) + rank;
      const isRight = number === old && (total === undefined || total === slides.length);
      return isRight ? [] : numberOp(to, slides[at], info, { number, total, digits });
    });
  });
}

/**
 * Corrects the numbers for a new page at index `to`, and on the pages behind it. `slides` are the pages before it was
 * added.
 */
export function withPageAdded(
  slides: readonly RenderSlide[],
  copied: CopiedPage | undefined,
  to: number,
): { readonly onPage: OpRecord[]; readonly onOthers: OpRecord[] } {
  const ops = withPagesMoved(slides, [...slides.keys()].toSpliced(to, 0, copied?.slideIndex ?? -1));
  const isOnPage = (op: OpRecord) => targetOf(op).slide === to;
  const isGone = (op: OpRecord) => copied?.content.some(({ id }) => [targetOf(op).el, op.group].includes(id));
  const inSection = copied ? sectionNumbers(slides, copied, to) : [];
  return {
    onPage: [
      ...[...ops, ...inSection].filter((op) => isOnPage(op) && !isGone(op)),
      ...(copied ? otherNumbers(slides, copied, to) : []),
    ],
    onOthers: [...ops, ...inSection].filter((op) => !isOnPage(op)),
  };
}

/**
 * Updates section numbers beside the title, such as "2.1". The new page gets the next number of its section, and the
 * section's later pages move on by one.
 */
function sectionNumbers(slides: readonly RenderSlide[], { slideIndex }: CopiedPage, to: number): OpRecord[] {
  const slide = slides[slideIndex];
  const own = slide && textNodes(slide).find((info) => isSectionNumber(info, slide));
  if (!own) return [];
  const pages = slides.flatMap((page, at) => {
    const info = textNodes(page).find((other) => isSectionNumber(other, page) && isSamePlace(own, other));
    const [section = 0, number = 0] = info?.text.split(".").map(Number) ?? [];
    return info ? [{ at, page, info, section, number }] : [];
  });
  const before = pages.findLast(({ at }) => at < to);
  const { section, number: next } = before
    ? { ...before, number: before.number + 1 }
    : (pages[0] ?? { section: 1, number: 1 });
  const behind = pages.filter((page) => page.at >= to && page.section === section && page.number >= next);
  return [
    numberOp(to, slide, own, { number: section, total: next, digits: 1 }),
    ...behind.map(({ at, page, info, number }) =>
      numberOp(at + 1, page, info, { number: section, total: number + 1, digits: 1 }),
    ),
  ];
}

function isSectionNumber(info: NodeInfo, slide: RenderSlide): boolean {
  return info.text.includes(".") && isHeadingNumber(info, slide);
}

/** Updates the other numbers typed on a copied page, such as that of its chapter. */
function otherNumbers(slides: readonly RenderSlide[], { slideIndex, content }: CopiedPage, to: number): OpRecord[] {
  const slide = slides[slideIndex];
  if (!slide) return [];
  const ofPages = pageNumbers(slides)
    .flat()
    .flatMap(({ at, info }) => (at === slideIndex ? info.id : []));
  const tags = sectionTags(slides)
    .flat()
    .flatMap((tag) => (tag.slideIndex === slideIndex ? tag.info.id : []));
  const stay = typedOn(slide).filter(
    (info) =>
      standsAlone(info) &&
      !ofPages.includes(info.id) &&
      !tags.includes(info.id) &&
      !content.some((gone) => gone.id === info.id || gone.id === info.groupId),
  );
  return stay.flatMap((info) => {
    const pages = slides.flatMap((page, at) => numberAt(page, info).map((number) => ({ at, number })));
    const next = nextNumber(pages, to);
    // The next chapter number may already be in use, since there is none between the second and the third chapter. Then
    // the new page gets the number of the chapter before it. This can't happen with page numbers.
    const isOfSection = pages.some((page) => page.number !== page.at + 1);
    const isTaken =
      isOfSection && info.y < slide.heightPx / 2 && pages.some(({ at, number }) => at >= to && number === next);
    const number = isTaken ? (pages.findLast(({ at }) => at < to)?.number ?? next) : next;
    return numberOf(info) === number ? [] : numberOp(to, slide, info, { number, digits: digitsOf(info).length });
  });
}

/**
 * Finds series of page numbers. They have the same position on several pages, and each is one more than the one before.
 */
function pageNumbers(slides: readonly RenderSlide[]): TypedNumber[][] {
  const places: TypedNumber[][] = [];
  for (const [at, slide] of slides.entries()) {
    for (const info of typedOn(slide)) {
      const typed = { at, info, number: numberOf(info) };
      const place = places.find(
        ([first]) =>
          first && first.at !== at && isSamePlace(first.info, info) && standsAlone(first.info) === standsAlone(info),
      );
      if (place) place.push(typed);
      else places.push([typed]);
    }
  }
  return places.filter((series) => {
    const [first] = series;
    const isOnePerPage = new Set(series.map(({ at }) => at)).size === series.length;
    const isUsual = series.length >= Math.max(2, USUAL * (slides.length - COVERS));
    if (!first || !isUsual || !isOnePerPage) return false;
    if (series.every(({ at, number }) => number === at + 1)) return true;
    if (isInStep(series) && series.length >= Math.max(MIN_SERIES, slides.length - COVERS)) return true;
    // At the top of pages, other series of numbers belong to sections or steps.
    const isLow = first.info.y >= (slides[first.at]?.heightPx ?? 0) / 2;
    return isLow && (isInStep(series) || series.every(({ number }, rank) => number === first.number + rank));
  });
}

function typedOn(slide: RenderSlide): NodeInfo[] {
  const nodes = nodeIndex(slide);
  return textNodes(slide).filter((info) => {
    const node = nodes.get(info.id);
    // A text with words and a number is a footer at the bottom of a page, but a title at the top.
    const isInPlace = standsAlone(info)
      ? isAtMargin(info, slide) || isHeadingNumber(info, slide)
      : isAtMargin(info, slide) && info.y >= slide.heightPx / 2;
    return !placeholderOf(node) && !hasField(node) && isInPlace && numberOf(info) > 0;
  });
}

function hasField(node: RenderNode | undefined): boolean {
  const lines = node && "text" in node ? (node.text?.lines ?? []) : [];
  return lines.some(({ runs }) => runs.some(({ isField }) => isField));
}

function standsAlone({ text }: NodeInfo): boolean {
  return PAGE_NUMBER.test(text.trim());
}

/** The part of a text that is its page number, and its offset. Without such a part, this is the whole text. */
function numberedPart(info: NodeInfo): { readonly text: string; readonly from: number } {
  const text = info.text.trim();
  const whole = { text, from: 0 };
  if (standsAlone(info) || text.includes("\n")) return whole;
  const gaps = [...text.matchAll(APART)].map(({ index, 0: gap }) => ({ start: index, end: index + gap.length }));
  const parts = [
    ...gaps.map(({ end }) => ({ text: text.slice(end), from: end })),
    ...gaps.toReversed().map(({ start }) => ({ text: text.slice(0, start), from: 0 })),
  ];
  return parts.find((part) => PAGE_NUMBER.test(part.text)) ?? whole;
}

function digitsOf(info: NodeInfo): string {
  return PAGE_NUMBER.exec(numberedPart(info).text)?.[2] ?? "";
}

function numberOf(info: NodeInfo): number {
  return Number(digitsOf(info));
}

/** The total number of pages that a text contains, such as the 12 in "2 / 12". */
function totalOf(info: NodeInfo): number | undefined {
  const [total] = /\d+/.exec(PAGE_NUMBER.exec(numberedPart(info).text)?.[3] ?? "") ?? [];
  return total === undefined ? undefined : Number(total);
}

interface NewNumber {
  readonly number: number;
  /** The total number of pages, if the text states it and it changes. */
  readonly total?: number | undefined;
  readonly digits: number;
}

/**
 * The op that writes a new number. `page` is the slide with the old number, whose digits may look different from the
 * words around them.
 */
function numberOp(
  slideIndex: number,
  page: RenderSlide | undefined,
  info: NodeInfo,
  { number, total, digits }: NewNumber,
): OpRecord {
  const before = info.text.trim().slice(0, numberedPart(info).from).match(/\d+/g) ?? [];
  const numbers = [...before.map(() => undefined), number, total];
  const renumbered = (text: string) =>
    text.replace(/\d+/g, (old) => {
      const next = numbers.shift();
      return next === undefined ? old : String(next).padStart(digits, "0");
    });
  const node = page && nodeIndex(page).get(info.id);
  const drawn = node && "text" in node ? (node.text?.lines.flatMap(({ runs }) => runs) ?? []) : [];
  const runs = [...groupBy(drawn, ({ srcRunIdx }) => srcRunIdx ?? 0)].map(([srcRun, parts]) => ({
    text: parts.map(({ text }) => text).join(""),
    srcRun,
  }));
  const isWhole = runs.length > 1 && runs.map(({ text }) => text).join("") === info.text;
  const paragraph = isWhole
    ? { srcPara: 0, runs: runs.map((run) => ({ ...run, text: renumbered(run.text) })) }
    : { runs: [{ text: renumbered(info.text.trim()) }] };
  return nodeOp("setText", slideIndex, info, { paragraphs: [paragraph] });
}

/** Compares positions by one side or by the middle, since a box that fits its text grows with its number. */
function isSamePlace(one: NodeInfo, other: NodeInfo): boolean {
  const isNear = (distance: number) => Math.abs(distance) <= SAME_PLACE_PX;
  const sides = [one.x - other.x, rightOf(one) - rightOf(other), one.x + one.w / 2 - other.x - other.w / 2];
  return isNear(one.y - other.y) && sides.some(isNear);
}

function numberAt(page: RenderSlide, info: NodeInfo): number[] {
  const there = collectNodeInfos(page).filter((other) => isSamePlace(info, other));
  return there.flatMap((other) => numberOf(other) || []).slice(0, 1);
}

/** Tells whether the numbers count the pages, including those that show no number. */
function isInStep(pages: readonly NumberedPage[]): boolean {
  return pages.every(({ at, number }) => number - at === (pages[0]?.number ?? 0) - (pages[0]?.at ?? 0));
}

/**
 * The number of a new page. It is one more than the number before it if the numbers count pages, and otherwise the
 * same, since it belongs to the section.
 */
function nextNumber(pages: readonly NumberedPage[], to: number): number {
  const before = pages.findLast(({ at }) => at < to) ?? pages[0];
  if (!before) return to + 1;
  if (isInStep(pages)) return Math.max(1, before.number + to - before.at);
  const isCounting = pages.every(({ number }, rank) => number === (pages[0]?.number ?? 0) + rank);
  return before.number + (isCounting ? 1 : 0);
}
