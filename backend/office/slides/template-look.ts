/** Finds the room for composed content on a presentation's pages, and the colours that can be read there. */
import { contrastRatio, isVivid, luminance, mixColors, resolveSchemeColor } from "../../../ooxml/drawing/portable.ts";
import {
  areaOf,
  bottomOf,
  collectNodeInfos,
  contentArea,
  freeRoom,
  hex6,
  houseStyle,
  intersectionArea,
  isBackdrop,
  liesWithin,
  nodeIndex,
  rightOf,
  tally,
  unionRect,
  wordRects,
} from "../../../pptx-runtime/analysis/index.ts";
import { chartMarkColors, type PackLook } from "../../../pptx-runtime/authoring/index.ts";
import {
  type LayoutPlaceholder,
  type SlideSize,
  type slideInheritanceCtx,
  TITLE_TYPES,
} from "../../../pptx-runtime/file/index.ts";
import type { PxRect, RenderNode, RenderSlide } from "../../../pptx-runtime/render/index.ts";
import { clamp } from "../../../shared/index.ts";
import { ACCENTS } from "../../../shared/slide-styles/index.ts";

/** Lengths relative to the page, like those below. A smaller placeholder is for a subtitle or a source. */
const MIN_PLACE = { w: 0.2, h: 0.25 };
const MIN_REGION = { w: 0.5, h: 0.4 };
const MAX_CONTENT_BOTTOM = 0.92;
/** The lowest middle of a title that counts as being at the top of its page. */
const MAX_TITLE_MIDDLE = 0.35;
/** The share of the page that a picture covers if it is the background. */
const MIN_BACKGROUND_SHARE = 0.92;
const TITLE_GAP = { min: 0.03, max: 0.06 };
const SIDE = { min: 0.05, usual: 0.08, max: 0.13 };
/** The maximum thickness of a line in pixels, its minimum length, and its distance from the title's placeholder. */
const RULE = { maxThickness: 6, minLength: 24, gap: 16 };
export const FOOTERS = ["ftr", "sldNum"];
const FOOTER_TOP = 0.8;
const FOOTER_GAP = 0.02;
const USUAL_END = 0.88;
/** The number of colours for charts, since these rarely have more series. */
const MARKS = 6;
const SOFT_SHARE = 0.06;

export function titleOf(slide: RenderSlide) {
  const node = [...nodeIndex(slide).values()].find(
    (each) => !each.decoration && "placeholder" in each && TITLE_TYPES.has(each.placeholder ?? ""),
  );
  if (!node || !("text" in node)) return undefined;
  const [line] = node.text?.lines ?? [];
  const [run] = line?.runs ?? [];
  const { x, y, w, h } = node.box;
  return {
    box: { x, y, w, h },
    sizePx: Math.round(line?.height ?? 0),
    color: run?.color ?? line?.emptyLook?.color,
    words: node.text ? wordRects(node.box, node.text) : [],
    align: line?.align ?? "left",
    isAtTop: y + h / 2 <= MAX_TITLE_MIDDLE * slide.heightPx,
    isOpening: "placeholder" in node && node.placeholder === "ctrTitle",
  };
}

/** The free area below a page's title. */
export function roomBelowTitle(slide: RenderSlide): PxRect {
  const { widthPx, heightPx } = slide;
  const title = titleOf(slide);
  // A narrow title is either centred or has something beside it.
  const edge = (distance: number) =>
    distance <= SIDE.max * widthPx ? Math.max(distance, SIDE.min * widthPx) : SIDE.usual * widthPx;
  const x = edge(title?.box.x ?? 0);
  const w = widthPx - x - edge(title ? widthPx - rightOf(title.box) : 0);
  const y = (title?.isAtTop ? bottomOf(title.box) : SIDE.usual * heightPx) + TITLE_GAP.min * heightPx;
  return besideDrawings(slide, { x, y, w, h: lowestContent(slide) - y });
}

/**
 * Finds the lines next to a short title. Returns their positions next to its whole placeholder, since longer titles
 * would overlap them. If there is no room for one, its width is 0.
 */
export function rulesBesideTitle(slide: RenderSlide) {
  const nodes = nodeIndex(slide);
  const title = titleOf(slide);
  const words = unionRect(title?.words ?? []);
  if (!title || !words) return [];
  const { align } = title;
  const margin = SIDE.min * slide.widthPx;
  const [start, end] = [title.box.x - RULE.gap, rightOf(title.box) + RULE.gap];
  return collectNodeInfos(slide).flatMap((info) => {
    const isLevel = info.y > words.y && bottomOf(info) < bottomOf(words) && info.h <= RULE.maxThickness;
    const isInPlace = info.x < end && rightOf(info) > start;
    const isBefore = rightOf(info) <= words.x && align !== "left";
    const isBehind = info.x >= rightOf(words) && align !== "right";
    const sourceId = nodes.get(info.id)?.sourceId;
    if (info.locked || info.inGroup || !isLevel || !isInPlace || !(isBefore || isBehind) || !sourceId) return [];
    const from = isBefore ? Math.min(info.x, Math.max(margin, start - info.w)) : end;
    const to = isBefore ? start : Math.max(rightOf(info), Math.min(slide.widthPx - margin, end + info.w));
    return { sourceId, x: from, w: to - from >= RULE.minLength ? to - from : 0 };
  });
}

/** The ids of footers and page numbers that are crossed by the edge of a bar or a rule. */
export function crossedFooters(page: RenderSlide): string[] {
  const isPlace = (node: RenderNode) => "placeholder" in node && node.placeholder !== undefined;
  const drawings = page.nodes.filter((node) => !isPlace(node) && !isBackdrop(node.box, page));
  const footers = page.nodes.filter((node) => "placeholder" in node && FOOTERS.includes(node.placeholder ?? ""));
  return footers.flatMap(({ box, sourceId }) => {
    const line = { ...box, y: box.y + box.h / 4, h: box.h / 2 };
    const isCrossed = drawings.some((one) => intersectionArea(one.box, line) > 0 && !liesWithin(line, one.box, 1));
    return isCrossed ? sourceId : [];
  });
}

/** The lower end of the room for content, above the footer. */
function lowestContent({ nodes, heightPx }: RenderSlide): number {
  const footers = nodes.filter((node) => "placeholder" in node && FOOTERS.includes(node.placeholder ?? ""));
  const tops = footers.map(({ box }) => box.y).filter((y) => y >= FOOTER_TOP * heightPx);
  return Math.min(MAX_CONTENT_BOTTOM * heightPx, ...tops.map((top) => top - FOOTER_GAP * heightPx));
}

function besideDrawings(slide: RenderSlide, area: PxRect): PxRect {
  const drawn = { ...slide, nodes: slide.nodes.filter((node) => node.decoration || !("placeholder" in node)) };
  const free = contentArea(slide, freeRoom(drawn, area, { w: 0, h: 0 }).region);
  return isRoomy(free, slide) ? free : area;
}

function isRoomy({ w, h }: PxRect, { widthPx, heightPx }: RenderSlide): boolean {
  return w >= MIN_REGION.w * widthPx && h >= MIN_REGION.h * heightPx;
}

/** The region for content in px of the page: the layout's text placeholder, or else the free room below the title. */
export function contentRegion(page: RenderSlide, slots: readonly LayoutPlaceholder[], size: SlideSize): PxRect {
  const scale = page.widthPx / size.cx;
  const places = slots
    .filter(({ type }) => !TITLE_TYPES.has(type) && type !== "subTitle")
    .map(({ x, y, cx, cy }) => ({ x: x * scale, y: y * scale, w: cx * scale, h: cy * scale }))
    .filter(({ w, h }) => w >= MIN_PLACE.w * page.widthPx && h >= MIN_PLACE.h * page.heightPx);
  const around = unionRect(places);
  return around && isRoomy(around, page) ? besideDrawings(page, belowTitle(around, page)) : roomBelowTitle(page);
}

/**
 * Extends an area up to the title and down to the footer. Composed pages have neither the subtitle above the text nor
 * the source below it.
 */
function belowTitle(area: PxRect, page: RenderSlide): PxRect {
  const { heightPx } = page;
  const title = titleOf(page);
  const isAbove = title?.isAtTop && title.box.x < rightOf(area) && rightOf(title.box) > area.x;
  const end = isAbove ? bottomOf(title.box) : area.y;
  const y = isAbove ? clamp(area.y, end + TITLE_GAP.min * heightPx, end + TITLE_GAP.max * heightPx) : area.y;
  const bottom = clamp(bottomOf(area), Math.min(lowestContent(page), USUAL_END * heightPx), lowestContent(page));
  return { ...area, y, h: bottom - y };
}

type TemplateLooks = Pick<ReturnType<typeof slideInheritanceCtx>, "theme">;

interface OwnLook {
  readonly look: PackLook;
  /** The colour of the panel that content needs because the page shows a picture. */
  readonly panel?: string;
}

/**
 * Derives the looks of composed content. `page` is one of the pages to compose on. The others show which colours the
 * presentation uses.
 */
export function lookOf(page: RenderSlide, shown: readonly RenderSlide[], template: TemplateLooks): OwnLook {
  const colorOf = (name: string) => hex6(resolveSchemeColor(name, template.theme));
  const colors = new Map(["bg1", "tx1", "accent1"].flatMap((name) => [[name, colorOf(name) ?? ""] as const]));
  const style = houseStyle([...shown, page], shown.length, { colors });
  const panel = isPicture(page) ? style.paper : undefined;
  const ground = panel ?? style.background;
  const stands = (color: string, least: number) => contrastRatio(color, luminance(ground) ?? 1) >= least;
  const readable = (candidates: readonly (string | undefined)[], otherwise: string) =>
    candidates.find((color) => color && stands(color, 4.5)) ?? otherwise;
  const written = style.detail.color;
  const text =
    written && !panel
      ? written
      : readable(
          [written, ...["tx1", "bg1", "tx2", "bg2"].map(colorOf)],
          stands("#000000", 4.5) ? "#000000" : "#FFFFFF",
        );
  // Most themes are an application's default, and many presentations don't use their colours.
  const accents = ACCENTS.flatMap((name) => colorOf(name) ?? []);
  const seen = colorsOn(shown);
  const own = accents.filter((accent) => seen.includes(accent));
  const isOfTheme = seen.length === 0 || own.length > 0;
  const leading = own.includes(accents[0] ?? "") ? accents[0] : own[0];
  const marks = chartMarkColors(
    {
      accent: leading ?? style.accent,
      palette: isOfTheme ? [...accents, ...seen] : seen,
      background: ground,
    },
    MARKS,
  );
  const look: PackLook = {
    ground,
    text,
    strong: readable([hex6(titleOf(page)?.color)], text),
    soft: mixColors(text, SOFT_SHARE, ground),
    marks,
    cards: "filled",
    steps: "arrows",
    callout: "tint",
    corners: "square",
  };
  return { look, ...(panel && { panel }) };
}

/** The colours of shapes and texts, the most frequent first. */
function colorsOn(shown: readonly RenderSlide[]): string[] {
  const infos = shown.flatMap((slide) => collectNodeInfos(slide));
  const uses = infos.flatMap(({ fill, strokeColor, textColor }) => [fill, strokeColor, textColor]);
  return tally(uses.map((color) => [hex6(color)?.toUpperCase(), 1] as const))
    .map(([color]) => color)
    .filter(isVivid);
}

/** Tells whether a page's background is a picture. A gradient can be treated like a colour. */
function isPicture(page: RenderSlide): boolean {
  const covers = page.nodes.some(
    (node) => node.type === "picture" && areaOf(node.box) >= MIN_BACKGROUND_SHARE * page.widthPx * page.heightPx,
  );
  return covers || page.background.kind === "image";
}
