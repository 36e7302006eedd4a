/**
 * Turns the titles of presentations that are drawn with text boxes into placeholders with the same looks, which a
 * template can fill.
 */
import {
  attrOfFirst,
  escapeXmlText,
  findStartTag,
  getAttr,
  replaceElements,
  rewriteElement,
  setAttr,
  xmlTag,
} from "../../../ooxml/index.ts";
import {
  bestBy,
  bottomOf,
  collectNodeInfos,
  hasText,
  intersectionArea,
  isBackdrop,
  liesWithin,
  likeliestTitle,
  type NodeInfo,
  nodeIndex,
} from "../../../pptx-runtime/analysis/index.ts";
import {
  type LayoutPlaceholder,
  type SlideSize,
  type TextAlign,
  TITLE_TYPES,
} from "../../../pptx-runtime/file/index.ts";
import type { PxRect, RenderSlide } from "../../../pptx-runtime/render/index.ts";

/**
 * Relative to the page: the area of a content page in which its title can be, the title's minimum font size, and the
 * minimum width of its placeholder.
 */
const TITLE_ZONE = 0.3;
const MIN_TITLE_SIZE = 0.035;
const MIN_WIDTH = { content: 0.7, cover: 0.5 };
/** Relative to the page: the minimum width and the maximum height of a coloured bar that contains the title itself. */
const BAND = { minWidth: 0.4, maxHeight: 0.15 };
/** The id of a title that is taken out of its group, since placeholders can't be in groups. */
const LIFTED_ID = 9003;
const MARGIN = 0.05;
/** The maximum height of a title with two lines, relative to the page. */
const TALL = 0.25;
/** The text below a cover's title: its height relative to the page, and its font size relative to the title's. */
const REMARKS = { height: 0.24, minHeight: 0.07, gap: 0.02, scale: 0.5, id: 9001, types: ["subTitle", "body"] };

/** Matches the number of a chapter, such as "02", "第三章" or "Part One", but not "Partners". */
const CHAPTER =
  /^(?:0?\d|[一二三四五六七八九十]|第.{1,2}(?:[章节]|部分)|(?:part|chapter)(?:\W*\d+|\s+(?:\S|[ivx]+|one|two|three|four|five|six|seven|eight|nine|ten)))[.、]?$/i;
const MAX_TEXTS_ON_DIVIDER = 4;
/** The line height in font sizes. */
const LINE = 1.4;

const EMPTY_TEXT = `<p:sp><p:nvSpPr><p:cNvPr id="${REMARKS.id}" name="副标题"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr><a:xfrm/><a:prstGeom prst="rect"><a:avLst/></a:prstGeom></p:spPr><p:txBody><a:bodyPr wrap="square"><a:normAutofit/></a:bodyPr><a:p/></p:txBody></p:sp>`;
const ALIGNMENTS: Partial<Record<TextAlign, string>> = {
  center: "ctr",
  right: "r",
  justify: "just",
  distribute: "dist",
};

interface PageKind {
  /** The page opens the presentation or a chapter, and has a line or two below its title. */
  readonly isOpening: boolean;
  /** The layout's placeholder for the text below the title. */
  readonly remarks?: LayoutPlaceholder | undefined;
}

/** Returns the slide's XML with the placeholders that it needs. It is unchanged if it has them already. */
export function withTextPlaces(
  xml: string,
  slide: RenderSlide,
  { cx }: SlideSize,
  { isOpening, remarks: ofLayout }: PageKind,
): string {
  const places = slide.nodes.flatMap((node) => (!node.decoration && "placeholder" in node ? node : []));
  const titles = places.filter(({ placeholder }) => TITLE_TYPES.has(placeholder ?? ""));
  const placed = titles.length === 1 ? titles[0] : undefined;
  const isComplete = !isOpening || places.some(({ placeholder = "" }) => REMARKS.types.includes(placeholder));
  if (placed && isComplete) return xml;
  const nodes = nodeIndex(slide);
  const title = placed
    ? collectNodeInfos(slide).find((info) => nodes.get(info.id) === placed && hasText(info))
    : drawnTitle(slide, isOpening);
  if (!title) return xml;
  const scale = cx / slide.widthPx;
  const { widthPx, heightPx } = slide;
  const width = (isOpening ? MIN_WIDTH.cover : MIN_WIDTH.content) * widthPx;
  const remark = isOpening ? longestBelow(slide, title) : undefined;
  const whole = placed ? title : widened(title, width, widthPx);
  // Many covers have only a single text.
  const saysAll = isOpening && !placed && !remark && whole.h >= TALL * heightPx;
  const frame = saysAll ? { ...whole, h: whole.h / 2 } : whole;
  const column = remark ? widened(remark, width, widthPx) : frame;
  const below = roomForRemarks(slide, { ...column, y: Math.max(bottomOf(frame), remark?.y ?? 0) });
  const hasRemarks = isOpening && below.h >= REMARKS.minHeight * heightPx;
  const fontSizePt = Math.round(REMARKS.scale * (title.fontSizePt ?? 0));
  const asRemarks = (shape: string, like: NodeInfo) => {
    const sized = shape
      .replace(/ sz="\d+"/g, ` sz="${fontSizePt}00"`)
      .replace(/ b="1"/g, "")
      .replace(/ anchor="(?:ctr|b)"/, "");
    return asPlace(sized, '<p:ph type="subTitle" idx="1"/>', below, scale, { ...like, fontSizePt });
  };
  const mark = isOpening ? chapterMark(slide) : undefined;
  const panel = mark && nodes.get(mark.id);
  const isPanel = panel && "fill" in panel && panel.fill && panel.fill.kind !== "none";
  let lifted = "";
  const placedXml = replaceElements(xml, "p:sp", (shape) => {
    const id = `e_${attrOfFirst(shape, "p:cNvPr", "id")}`;
    if (id === title.id && title.inGroup) {
      lifted = asPlace(shape, '<p:ph type="title"/>', frame, scale, title).replace(/ id="\d+"/, ` id="${LIFTED_ID}"`);
      return withoutRuns(shape);
    }
    if (id === title.id) {
      const place = placed ? shape : asPlace(shape, '<p:ph type="title"/>', frame, scale, title);
      const isAsInLayout = findStartTag(shape, "a:xfrm") === undefined;
      if (ofLayout && isAsInLayout && !remark) return place + inheritedPlace(ofLayout);
      return hasRemarks && !remark ? place + asRemarks(EMPTY_TEXT, title) : place;
    }
    if (hasRemarks && remark && id === remark.id) return asRemarks(shape, remark);
    // The shape behind the number is kept.
    if (id === mark?.id) return isPanel ? withoutRuns(shape) : "";
    // Some programs mark all texts as titles.
    return placed ? shape : shape.replace(/<p:ph type="title"[^>]*\/>/, "");
  });
  // If there are several placeholders for text, the number is in the last one.
  const added = lifted + (mark ? numberPlace(mark, scale) : "");
  return added ? placedXml.replace("</p:spTree>", (end) => added + end) : placedXml;
}

function withoutRuns(shape: string): string {
  return shape.replace(/<a:r>.*?<\/a:r>/gs, "");
}

/** A placeholder without position and looks, which it inherits from the layout. */
function inheritedPlace({ type, idx }: LayoutPlaceholder): string {
  return [
    ["p:nvPr", xmlTag("p:nvPr", {}, xmlTag("p:ph", { type, idx }))],
    ["p:spPr", "<p:spPr/>"],
    ["a:bodyPr", "<a:bodyPr/>"],
  ].reduce((shape, [name = "", element = ""]) => rewriteElement(shape, name, () => element), EMPTY_TEXT);
}

function numberPlace(mark: NodeInfo, scale: number): string {
  const words = xmlTag("a:p", {}, xmlTag("a:r", {}, xmlTag("a:t", {}, escapeXmlText(mark.text))));
  const frame = { ...mark, h: Math.max(mark.h, LINE * (mark.fontSizePx ?? 0)) };
  return asPlace(EMPTY_TEXT, '<p:ph type="body" idx="2"/>', frame, scale, mark)
    .replace(`id="${REMARKS.id}"`, `id="${REMARKS.id + 1}"`)
    .replace("<a:p/>", () => words);
}

/** Finds the number of a chapter, which is at least as large as the chapter's name. */
export function chapterMark(slide: RenderSlide): NodeInfo | undefined {
  const texts = collectNodeInfos(slide).filter((info) => !info.locked && hasText(info));
  const largest = bestBy(texts, ({ fontSizePx = 0 }) => fontSizePx);
  const isBare =
    texts.length <= MAX_TEXTS_ON_DIVIDER && !slide.nodes.some(({ type }) => type === "chart" || type === "table");
  return isBare && largest && !largest.inGroup && CHAPTER.test(largest.text.trim()) ? largest : undefined;
}

function plainTexts(slide: RenderSlide): NodeInfo[] {
  return ownTexts(slide).filter(({ fill, inGroup }) => !fill && !inGroup);
}

function ownTexts(slide: RenderSlide): NodeInfo[] {
  return collectNodeInfos(slide).filter(
    (info) => !info.locked && info.rotation === 0 && hasText(info) && !CHAPTER.test(info.text.trim()),
  );
}

/** The area for text below a cover's title: below a line, and above the next element. */
function roomForRemarks(slide: RenderSlide, { x, y, w }: PxRect): PxRect {
  const { heightPx } = slide;
  const line = { x, y, w, h: REMARKS.minHeight * heightPx };
  const area = { ...line, h: REMARKS.height * heightPx };
  const drawings = collectNodeInfos(slide).filter(
    (info) => !info.inGroup && !hasText(info) && !isBackdrop(info, slide) && intersectionArea(info, area) > 0,
  );
  const grounds = drawings.filter((info) => info.fill && liesWithin(line, info, 1));
  const others = drawings.filter((info) => !grounds.includes(info));
  const top = Math.max(y, ...others.flatMap((info) => (info.y <= y ? bottomOf(info) + REMARKS.gap * heightPx : [])));
  const ends = [...grounds.map(bottomOf), ...others.flatMap((info) => (info.y > y ? info.y : []))];
  const end = Math.min((1 - MARGIN) * heightPx, top + area.h, ...ends);
  return { x, y: top, w, h: end - top };
}

function longestBelow(slide: RenderSlide, title: NodeInfo): NodeInfo | undefined {
  const below = plainTexts(slide).filter(({ y, h }) => y + h / 2 > bottomOf(title));
  return bestBy(below, ({ text }) => text.length);
}

/** Finds the title among a page's text boxes. It has the largest font size, and on content pages it is at the top. */
function drawnTitle(slide: RenderSlide, isOpening: boolean): NodeInfo | undefined {
  const { widthPx, heightPx } = slide;
  const isLow = ({ h }: NodeInfo) => !isOpening && h <= BAND.maxHeight * heightPx;
  const groups = collectNodeInfos(slide).filter((info) => info.type === "group" && isLow(info));
  const texts = ownTexts(slide).filter((info) => {
    if (info.inGroup) return !info.fill && groups.some(({ id }) => id === info.groupId);
    return !info.fill || (isLow(info) && info.w >= BAND.minWidth * widthPx);
  });
  const atTop = texts.filter(({ y, h }) => isOpening || y + h / 2 <= TITLE_ZONE * heightPx);
  const title = likeliestTitle(atTop, slide);
  return (title?.fontSizePx ?? 0) >= MIN_TITLE_SIZE * heightPx ? title : undefined;
}

/** Widens a title's frame, since new titles may be longer. */
function widened({ x, y, w, h, align }: NodeInfo, least: number, pageWidth: number): PxRect {
  const missing = Math.max(0, least - w);
  const share = align === "center" ? 0.5 : align === "right" ? 1 : 0;
  const from = Math.max(Math.min(x, MARGIN * pageWidth), x - share * missing);
  const to = Math.min(Math.max(x + w, (1 - MARGIN) * pageWidth), x + w + (1 - share) * missing);
  return { x: from, y, w: to - from, h };
}

/**
 * Turns a text box into a placeholder. Looks that the text itself doesn't name are written into it, since placeholders
 * have other defaults than text boxes.
 */
function asPlace(shape: string, ph: string, { x, y, w, h }: PxRect, scale: number, looks: NodeInfo): string {
  const emu = (px: number) => Math.round(px * scale);
  const place = `<a:off x="${emu(x)}" y="${emu(y)}"/><a:ext cx="${emu(w)}" cy="${emu(h)}"/>`;
  const placed = rewriteElement(shape, "a:xfrm", () => `<a:xfrm>${place}</a:xfrm>`);
  const named = rewriteElement(placed, "p:nvPr", () => `<p:nvPr>${ph}</p:nvPr>`);
  return rewriteElement(named, "a:bodyPr", (body) => (getAttr(body, "anchor") ? body : setAttr(body, "anchor", "t")))
    .replace(' txBox="1"', "")
    .replace(' wrap="none"', ' wrap="square"')
    .replace(/<a:lstStyle\/>|<a:lstStyle>.*?<\/a:lstStyle>/s, "")
    .replace(/<a:p[ >/]/, (start) => listStyleXml(looks) + start);
}

function listStyleXml({ align = "left", fontSizePt, textColor = "" }: NodeInfo): string {
  const color = /^#[0-9a-f]{6}$/i.test(textColor) && xmlTag("a:srgbClr", { val: textColor.slice(1) });
  const fonts = '<a:latin typeface="+mn-lt"/><a:ea typeface="+mn-ea"/>';
  const font = xmlTag(
    "a:defRPr",
    { sz: fontSizePt && 100 * fontSizePt, b: 0 },
    `${color ? xmlTag("a:solidFill", {}, color) : ""}${fonts}`,
  );
  const spacing = '<a:lnSpc><a:spcPct val="100000"/></a:lnSpc><a:spcBef><a:spcPts val="0"/></a:spcBef>';
  const level = { marL: 0, indent: 0, algn: ALIGNMENTS[align] ?? "l" };
  return xmlTag("a:lstStyle", {}, xmlTag("a:lvl1pPr", level, `${spacing}<a:buNone/>${font}`));
}
