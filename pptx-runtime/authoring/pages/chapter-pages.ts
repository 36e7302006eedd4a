/**
 * Plans pages that open a chapter and only have a title. They are copies of the deck's own chapter pages, or else of
 * its cover.
 */
import { collectNodeInfos, hasText, likeliestTitle, type NodeInfo, nodeIndex } from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { RenderSlide } from "../../render/index.ts";
import { widthOf } from "../designed/type-fit.ts";
import { coversOf, type ModelPage, ownElements, templateKey } from "../habits/model-page.ts";
import { isAtMargin, placeholderOf } from "../habits/page-frame.ts";
import { nodeOp } from "../node-ops.ts";

/** Numerals in words, up to ten. */
const NUMERALS = [
  "一 二 三 四 五 六 七 八 九 十",
  "I II III IV V VI VII VIII IX X",
  "one two three four five six seven eight nine ten",
].map((series) => series.split(" "));
const NUMERAL = `\\d{1,2}|${NUMERALS.map((series) => series.toReversed().join("|")).join("|")}`;
const NAMES = "part|chapter|section|teil|kapitel|abschnitt|partie|chapitre|parte|cap[ií]tulo|secci[oó]n";
const UNITS = "部分|[章节節部篇编編]|부";
/** Matches titles such as "Part 2: The plan", "Teil III", "第二部分" or "2부". */
const NAMED_CHAPTER = new RegExp(
  `^(?:(?:${NAMES})\\s+(${NUMERAL})(?![.\\d\\p{L}])|第\\s*(${NUMERAL})\\s*(?:${UNITS})|(${NUMERAL})\\s*(?:${UNITS})(?!\\p{L}))`,
  "iu",
);
/** Matches titles such as "三、计划" or "3. The plan". These only count if the deck's own chapters have numbers. */
const NUMBERED_CHAPTER = new RegExp(`^(${NUMERAL})\\s*[、.．:：)）](?!\\d)`, "iu");
/** Matches a text that only consists of a chapter's number. */
const CHAPTER_NUMBER = new RegExp(
  `^(?:第|(?:${NAMES}|no\\.?)\\s*)?\\s*(${NUMERAL})\\s*(?:${UNITS})?\\s*[、.．]?$`,
  "iu",
);
/** Matches a number without a word such as "Part". Beside a larger title, it numbers a step or a note. */
const BARE_NUMBER = new RegExp(`^(?:${NUMERAL})\\s*[、.．]?$`, "iu");
const SEPARATORS = /^[\s、.．:：)）|–—-]+/u;

/** The range for the middle of a chapter page's title, relative to the page's height. */
const MIDDLE = { from: 0.25, to: 0.75 };
/** The maximum number of characters on a chapter page. */
const MAX_LENGTH = 120;

/** The maximum width of a title on one line, relative to its frame. */
const ONE_LINE = 0.95;

interface OpeningPage extends ModelPage {
  /** The chapter's number, if it is in a text of its own. */
  readonly mark?: NodeInfo;
}

export interface ChapterStart {
  readonly model: ModelPage;
  /** The title's text on the new page, without the number if that is a separate text. */
  readonly words: string;
  /** Ops that run on the copy. */
  readonly ops: OpRecord[];
  readonly notices: string[];
}

export function opensChapter(title: string): boolean {
  return NAMED_CHAPTER.test(title);
}

export function chapterStart(slides: readonly RenderSlide[], title: string): ChapterStart | undefined {
  const [cover, ...others] = slides.map((slide, at) => openingPage(slide, at, at === 0 && isCoverOf(slides)));
  const chapter = others.findLast(
    (page) => page && (page.mark || NAMED_CHAPTER.test(page.title.text) || NUMBERED_CHAPTER.test(page.title.text)),
  );
  const opening = NAMED_CHAPTER.exec(title) ?? (chapter && NUMBERED_CHAPTER.exec(title));
  const model = chapter ?? (slides.length > 1 ? cover : undefined);
  if (!opening || !model) return undefined;
  const words = title.slice(opening[0].length).replace(SEPARATORS, "");
  if (!chapter?.mark) {
    const isOnOneLine = widthOf(title, model.title.fontSizePx ?? 0, true) <= ONE_LINE * model.title.w;
    const notices = chapter ? [] : ["This deck has no pages that open chapters. The new one is made like its cover."];
    return { model, words: isOnOneLine || !words ? title : `${opening[0]}\n${words}`, ops: [], notices };
  }
  const number = numberIn(opening.slice(1).find(Boolean) ?? "");
  const old = chapter.mark.text.trim();
  const [, like = ""] = CHAPTER_NUMBER.exec(old) ?? [];
  // The last match is the number: in "Part I", the word before it may contain a numeral's letters as well.
  const at = old.lastIndexOf(like);
  const text = old.slice(0, at) + numeral(number, like) + old.slice(at + like.length);
  const ops = [nodeOp("setText", 0, chapter.mark, { paragraphs: [{ runs: [{ text }] }] })];
  const notice = `Like the deck's other chapter pages, it has its number, ${JSON.stringify(text)}, apart from the title.`;
  return { model, words: words || title, ops, notices: [notice] };
}

function numberIn(text: string): number {
  const places = NUMERALS.map((series) => series.findIndex((each) => each.toLowerCase() === text.toLowerCase()));
  return Number(text) || Math.max(...places) + 1;
}

function numeral(number: number, like: string): string {
  const series = NUMERALS.find((each) => each.some((one) => one.toLowerCase() === like.toLowerCase()));
  const word = series?.[number - 1];
  if (!word) return String(number).padStart(like.length, "0");
  if (like === like.toUpperCase()) return word.toUpperCase();
  return like[0] === like[0]?.toUpperCase() ? word[0]?.toUpperCase() + word.slice(1) : word;
}

/**
 * Tells whether the first page is a cover: it has a subtitle, or a background or drawings of the template that no
 * other page has. A cover's title may have any position.
 */
export function isCoverOf([first, ...others]: readonly RenderSlide[]): boolean {
  const groundOf = (slide?: RenderSlide) => JSON.stringify(slide?.background) + templateKey(slide);
  return (first && coversOf([first]).size > 0) || others.every((slide) => groundOf(slide) !== groundOf(first));
}

/** Reads a slide as a chapter page or a cover. Undefined if it contains more than a title and a number. */
export function openingPage(
  slide: RenderSlide,
  slideIndex: number,
  isAnywhere: boolean,
  maxLength = MAX_LENGTH,
): OpeningPage | undefined {
  const own = ownElements(slide);
  if (!own || slide.hidden || own.some(({ type }) => type === "chart" || type === "table")) return undefined;
  const nodes = nodeIndex(slide);
  const grouped = collectNodeInfos(slide).filter((info) => info.groupId && hasText(info));
  const holdsWords = (info: NodeInfo) => hasText(info) || grouped.some(({ groupId }) => groupId === info.id);
  const isPlace = ({ id }: NodeInfo) => placeholderOf(nodes.get(id)) !== undefined;
  const texts = own.filter((info) => holdsWords(info) || isPlace(info));
  const isInMiddle = ({ y, h }: NodeInfo) =>
    y + h / 2 >= MIDDLE.from * slide.heightPx && y + h / 2 <= MIDDLE.to * slide.heightPx;
  const isPageNumber = (info: NodeInfo) => /^\d+$/.test(info.text.trim()) && isAtMargin(info, slide);
  const marks = texts.filter((info) => CHAPTER_NUMBER.test(info.text.trim()) && !isPageNumber(info));
  const mark = marks.find(isInMiddle);
  const written = texts.filter((info) => info !== mark && hasText(info));
  const title = likeliestTitle(written, slide);
  const { length } = written.map(({ text }) => text).join("");
  const isNote = mark && BARE_NUMBER.test(mark.text.trim()) && (mark.fontSizePt ?? 0) < (title?.fontSizePt ?? 0);
  // A page with several numbers lists the chapters, or shows a diagram.
  if (!title || marks.length > 1 || isNote || !(isAnywhere || isInMiddle(title)) || length > maxLength)
    return undefined;
  const content = texts.filter((info) => info !== title && info !== mark && !isAtMargin(info, slide));
  return {
    slideIndex,
    title,
    content,
    isMisplaced: false,
    hasTextPlace: false,
    isNumbered: false,
    ...(mark && { mark }),
  };
}
