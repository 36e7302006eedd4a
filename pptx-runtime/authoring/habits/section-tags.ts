/**
 * Finds the tags that name each page's section, such as a small "RISKS" in a corner. They have the same position on most
 * pages, and the same words on all pages of a section.
 */
import { getOrCreate, maxOf } from "../../../shared/index.ts";
import { collectNodeInfos, hasText, type NodeInfo, rightOf } from "../../analysis/index.ts";
import type { RenderSlide } from "../../render/index.ts";

const TAGGED_PAGES = { min: 3, share: 0.5 };
const SAME_PLACE_PX = 8;
const MAX_LENGTH = 40;
/**
 * The maximum height of a tag, the maximum width of one with a fill, and the maximum distance between its middle and
 * the edge of the page, relative to the page. A wider bar holds a message.
 */
const TAG = { maxH: 0.12, maxFilledW: 0.3, margin: 0.16 };
/** The end of the page's header, in which the title is, relative to the page's height. */
const HEAD = 0.3;
/**
 * The maximum number of different words, as a share of the pages, for texts without a fill. Other small texts at the
 * edge, such as a title's translation, are different on each page.
 */
const MAX_WORDS_SHARE = 0.7;

export interface SectionTag {
  readonly slideIndex: number;
  readonly info: NodeInfo;
}

/** The tags in one position, at most one for each page, in the order of the pages. */
type TagSeries = readonly SectionTag[];

const found = new WeakMap<readonly RenderSlide[], TagSeries[]>();

/** The result is kept for each state of a deck, like its frame. */
export function sectionTags(slides: readonly RenderSlide[]): readonly TagSeries[] {
  return getOrCreate(found, slides, () => {
    const places: SectionTag[][] = [];
    for (const [slideIndex, slide] of slides.entries()) {
      for (const info of smallTextsAtEdge(slide)) {
        const series = places.find(([first]) => first && isSamePlace(first.info, info));
        if (!series) places.push([{ slideIndex, info }]);
        else if (series.at(-1)?.slideIndex !== slideIndex) series.push({ slideIndex, info });
      }
    }
    return places.filter((series) => nameSections(series, slides.length));
  });
}

/** The tag of the section to which a new page at index `place` belongs. */
export function tagAt(series: TagSeries, place: number): SectionTag | undefined {
  const on = (at: number) => series.find(({ slideIndex }) => slideIndex === at);
  return on(place - 1) ?? on(place) ?? series.findLast(({ slideIndex }) => slideIndex < place) ?? series[0];
}

/** A page of the section to which a new page at index `place` belongs, in a deck with tags. */
export function pageOfSection(slides: readonly RenderSlide[], place: number): number | undefined {
  return sectionTags(slides).flatMap((series) => tagAt(series, place)?.slideIndex ?? [])[0];
}

export function wordsOfTag({ info }: SectionTag): string {
  return info.text.trim();
}

function smallTextsAtEdge(slide: RenderSlide): NodeInfo[] {
  const { widthPx, heightPx } = slide;
  const texts = collectNodeInfos(slide).filter((info) => !info.locked && hasText(info));
  const titlePt = maxOf(
    texts.filter(({ y, h }) => y + h <= HEAD * heightPx).map(({ fontSizePt = 0 }) => fontSizePt),
    0,
  );
  return texts.filter(({ type, text, fill, x, y, w, h, fontSizePt = 0 }) => {
    const [across, down] = [(x + w / 2) / widthPx, (y + h / 2) / heightPx];
    const isAtEdge = Math.min(across, 1 - across, down, 1 - down) <= TAG.margin;
    const words = text.trim();
    const isSmall = h <= TAG.maxH * heightPx && (!fill || w <= TAG.maxFilledW * widthPx);
    const isShort = words.length <= MAX_LENGTH && !words.includes("\n");
    return type !== "table" && isSmall && isShort && isAtEdge && fontSizePt < titlePt;
  });
}

/** Text boxes may be as wide as their words, so it is enough if one side or the middle has the same position. */
function isSamePlace(one: NodeInfo, other: NodeInfo): boolean {
  const isNear = (distance: number) => Math.abs(distance) <= SAME_PLACE_PX;
  const sides = [one.x - other.x, rightOf(one) - rightOf(other), one.x + one.w / 2 - other.x - other.w / 2];
  const isAlike = one.fontSizePt === other.fontSizePt && Boolean(one.fill) === Boolean(other.fill);
  return isAlike && isNear(one.y - other.y) && isNear(one.h - other.h) && sides.some(isNear);
}

function nameSections(series: TagSeries, pageCount: number): boolean {
  const { length } = series;
  if (length < Math.max(TAGGED_PAGES.min, TAGGED_PAGES.share * pageCount)) return false;
  const words = series.map(wordsOfTag);
  const names = new Set(words);
  const sections = words.filter((name, at) => name !== words[at - 1]);
  if (names.size < 2 || sections.length > names.size) return false;
  if (names.size <= MAX_WORDS_SHARE * length) return true;
  // Texts that only differ by their numbers count the pages, and don't name sections.
  const isNamed = words.every((name) => /\p{L}/u.test(name)) && new Set(words.map(withoutNumbers)).size === names.size;
  return isNamed && series.every(({ info }) => info.fill);
}

function withoutNumbers(words: string): string {
  return words.replace(/\d+/g, "#");
}
