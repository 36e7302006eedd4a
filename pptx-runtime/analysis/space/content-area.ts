/** Where pages hold their content: beside title, footer, logo and bars, as the template or else the margins have it. */
import { maxOf } from "../../../shared/index.ts";
import type { EmuRect, SlideSize } from "../../file/index.ts";
import type { PxRect, RenderNode, RenderSlide, ShapeRenderNode } from "../../render/index.ts";
import { hexAlpha } from "../../render/portable.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { nodeIndex } from "../reading/node-ids.ts";
import { collectNodeInfos, type NodeInfo } from "../reading/node-infos.ts";
import { runsOf } from "../reading/node-text.ts";
import { areaOf, bottomOf, intersectionArea, pageRect, rightOf, unionRect } from "../rectangles.ts";
import { bestBy } from "../tally.ts";
import { type BlockRegion, largestFreeRegion, regionOf } from "./free-region.ts";
import { visibleRects } from "./visible-rects.ts";

export interface TemplateLayout {
  readonly path: string;
  readonly masterPath?: string;
  readonly layoutType?: string;
  readonly placeholders: readonly ({ readonly type: string } & EmuRect)[];
}

const HEADING_TYPES = ["title", "ctrTitle", "subTitle"];
/** In shares of the page. */
const MARGINS = { x: 0.06, top: 0.06, bottom: 0.08 };
/** Of the page. A smaller one is a caption's or a number's. */
const SMALLEST_AREA = 0.15;
/** Of a layout's largest slot. A smaller one is for a line above the title, a label or an icon. */
const SMALLEST_SLOT = 0.2;
/** In shares of the page. A narrower place has something beside it, or is not for all that a page says. */
const LEAST_WIDTH = 0.5;
/** In shares of the page. A frame that ends closer to the page's edge was never meant to be filled to its end. */
const LEAST_MARGIN = 0.02;
/** How far a page's title stands from its layout's place for it, in shares of the page's height. */
const ASTRAY = { page: 0.02, template: 0.2 };
/** What covers this much of the area is the ground on which content stands: the template's sooner than the page's. */
const GROUND_SHARE = { template: 0.4, page: 0.7 };
/** A template's plain panel of which the place for content covers this much was put there for content to stand on. */
const PANEL = { inside: 0.6, share: 0.08 };
/** Of a fill's opacity. */
const FAINT = 0.35;
/** The distance that a new element keeps from what is there. */
const GUTTER = 0.014;
/** Room that is worth more than what could be won from the empty ends of text boxes. */
const AMPLE = { w: 0.35, h: 0.35 };
/** Other programs set text a little wider; a box trimmed to the last pixel would wrap there. */
const WRAP_SLACK = 0.03;

/** Where pages of this layout hold their content, clear of the page's edges. */
export function templateArea(...deck: Parameters<typeof placeForContent>): BlockRegion | undefined {
  const place = placeForContent(...deck);
  return place && insideMargins(place);
}

/**
 * A layout without a place for content has that of a sibling, since all stand on one master. Some programs write layouts
 * that their own pages don't follow: there, content goes where the deck's pages have it.
 */
function placeForContent(
  layouts: readonly TemplateLayout[],
  layoutPath: string | undefined,
  { cx, cy }: SlideSize,
  page?: RenderSlide,
  slides: readonly RenderSlide[] = [],
): BlockRegion | undefined {
  const own = layouts.find(({ path }) => path === layoutPath);
  const place = own?.placeholders.find(({ type }) => type === "title");
  const top = page && titleTop(page);
  const astray = place && top !== undefined ? Math.abs(top - place.y / cy) : 0;
  const used = page && usedArea(page, slides);
  if (used && astray > ASTRAY.page) return used;
  if (astray > ASTRAY.template) return undefined;
  const siblings = layouts.filter((layout) => own && layout.masterPath === own.masterPath);
  for (const { placeholders } of own ? [own, ...siblings] : []) {
    if (placeholders.some(({ type }) => type === "ctrTitle")) continue;
    const slots = placeholders
      .filter(({ type }) => !HEADING_TYPES.includes(type))
      .map(({ x, y, cx: w, cy: h }) => ({ x: x / cx, y: y / cy, w: w / cx, h: h / cy }));
    const largest = maxOf(slots.map(areaOf), 0);
    const area = unionRect(slots.filter((slot) => areaOf(slot) >= SMALLEST_SLOT * largest));
    const isForContent = area && areaOf(area) >= SMALLEST_AREA && !isForOneThing(area, placeholders, { cx, cy }, page);
    if (isForContent) return used && areaOf(used) > areaOf(area) ? used : area;
  }
  return used;
}

/** Such as one picture or table, in the middle of a page that is free but for it. */
function isForOneThing(
  area: BlockRegion,
  placeholders: TemplateLayout["placeholders"],
  { cx, cy }: SlideSize,
  page: RenderSlide | undefined,
): boolean {
  if (area.w >= LEAST_WIDTH || !page) return false;
  const shapes = page.nodes.filter(({ decoration, background }) => decoration && !background);
  const headings = placeholders.filter(({ type }) => HEADING_TYPES.includes(type));
  const standing = [
    ...shapes.map(({ box }) => regionOf(box, page)),
    ...headings.map(({ x, y, cx: w, cy: h }) => ({ x: x / cx, y: y / cy, w: w / cx, h: h / cy })),
  ];
  const isBeside = (other: BlockRegion) =>
    Math.min(bottomOf(area), bottomOf(other)) > Math.max(area.y, other.y) &&
    (rightOf(other) <= area.x || other.x >= rightOf(area));
  return !standing.some(isBeside);
}

function insideMargins(place: BlockRegion): BlockRegion {
  const x = place.x < LEAST_MARGIN ? MARGINS.x : place.x;
  const y = place.y < LEAST_MARGIN ? MARGINS.top : place.y;
  const right = rightOf(place) > 1 - LEAST_MARGIN ? 1 - MARGINS.x : rightOf(place);
  const bottom = bottomOf(place) > 1 - LEAST_MARGIN ? 1 - MARGINS.bottom : bottomOf(place);
  return { x, y, w: right - x, h: bottom - y };
}

/** The largest place for text on the pages of the same layout that have their titles where this one has. */
function usedArea(page: RenderSlide, slides: readonly RenderSlide[]): BlockRegion | undefined {
  const top = titleTop(page) ?? 0;
  const alike = slides.filter(
    (slide) => slide.layoutPath === page.layoutPath && Math.abs((titleTop(slide) ?? 1) - top) <= ASTRAY.page,
  );
  const places = alike.flatMap((slide) => placeholdersOf(slide, "body").map(({ box }) => regionOf(box, slide)));
  const largest = bestBy(places, areaOf);
  return largest && areaOf(largest) >= SMALLEST_AREA ? largest : undefined;
}

function titleTop(slide: RenderSlide): number | undefined {
  const [title] = placeholdersOf(slide, "title");
  return title && title.box.y / slide.heightPx;
}

function placeholdersOf({ nodes }: RenderSlide, type: string): RenderNode[] {
  return nodes.filter((node) => "placeholder" in node && node.placeholder === type && !node.decoration);
}

export function contentArea(slide: RenderSlide, template?: BlockRegion): PxRect {
  const { widthPx, heightPx } = slide;
  const { x, top, bottom } = MARGINS;
  const { x: left, y, w, h } = template ?? { x, y: top, w: 1 - 2 * x, h: 1 - top - bottom };
  return { x: left * widthPx, y: y * heightPx, w: w * widthPx, h: h * heightPx };
}

/** Room for a new element, with what has to give way for it. */
export interface FreeRoom {
  readonly region: BlockRegion;
  /** Placeholders that hold nothing. */
  readonly vacant: NodeInfo[];
  /** Text boxes whose empty end it takes, each with the size that is left to it. */
  readonly trimmed: { readonly box: NodeInfo; readonly w: number; readonly h: number }[];
}

/** The page with what stands in the way of new content in the area: neither its ground nor an empty placeholder. */
export function withoutGround(slide: RenderSlide, area: PxRect): RenderSlide {
  return { ...slide, nodes: slide.nodes.filter((node) => !isGround(node, area) && !isVacant(node)) };
}

/** The largest empty part of the area; all zero when none reaches the minimum. */
export function freeRoom(slide: RenderSlide, area: PxRect, minimum: Pick<BlockRegion, "w" | "h">): FreeRoom {
  const standing = withoutGround(slide, area);
  const search = (rects: readonly PxRect[]) =>
    largestFreeRegion(slide, minimum, [...around(area, slide), ...rects.map((rect) => withGutter(rect, slide))]);
  const sizesWith = (furtherLines: number) =>
    new Map(standing.nodes.flatMap((node) => (isShapeNode(node) ? [[node.id, textSize(node, furtherLines)]] : [])));
  const besideTexts = (sizes: ReturnType<typeof sizesWith>) =>
    search(visibleRects(standing).map((rect) => ({ ...rect, ...sizes.get(rect.id) })));
  const textSizes = sizesWith(0);
  const beside = search(collectNodeInfos(standing));
  const isAmple = beside.w >= AMPLE.w && beside.h >= AMPLE.h;
  // Other words may take a line more.
  const easy = isAmple ? beside : besideTexts(sizesWith(1));
  const region = easy.w > 0 ? easy : besideTexts(textSizes);

  const taken = contentArea(slide, region);
  const infos = collectNodeInfos(slide);
  const inTheWay = [...nodeIndex(slide)].flatMap(([id, node]) => {
    const info = infos.find((each) => each.id === id);
    return info && !info.locked && !info.inGroup && intersectionArea(info, taken) > 0 ? { info, node } : [];
  });
  return {
    region,
    vacant: inTheWay.flatMap(({ info, node }) => (isVacant(node) ? info : [])),
    trimmed: inTheWay.flatMap(({ info, node }) => {
      const size = textSizes.get(node.id);
      return size ? { box: info, ...leftBeside(withGutter(taken, slide), info, size) } : [];
    }),
  };
}

/** Only the side that is in the way is cut, and only as far as it is: other words may need the rest, and peers stay alike. */
function leftBeside(taken: PxRect, { x, y, w, h }: PxRect, needed: Pick<PxRect, "w" | "h">): Pick<PxRect, "w" | "h"> {
  const above = Math.floor(Math.min(h, taken.y - y));
  if (above >= Math.floor(needed.h)) return { w, h: above };
  const beside = Math.floor(Math.min(w, taken.x - x));
  if (beside >= Math.floor(needed.w)) return { w: beside, h };
  return { w: Math.ceil(needed.w), h: Math.ceil(needed.h) };
}

/** The part of a plain text box that its text takes up, where cutting the rest off moves no word. */
function textSize(
  { box, text, fill, stroke, line }: ShapeRenderNode,
  furtherLines: number,
): Pick<PxRect, "w" | "h"> | undefined {
  const isPlain = fill.kind === "none" && !stroke && !line && box.rotationDeg === 0;
  if (!text || !isPlain || text.vert || text.turned || text.anchor !== "top" || runsOf(text).length === 0)
    return undefined;
  const { insets, lines, contentHeight } = text;
  const isLeft = lines.every(({ align = "left" }) => align === "left");
  const right = maxOf(
    runsOf(text).map(({ x, widthPx }) => x + widthPx),
    0,
  );
  const slack = WRAP_SLACK * box.w;
  return {
    w: isLeft ? Math.min(box.w, insets.l + right + insets.r + slack) : box.w,
    h: Math.min(box.h, insets.t + contentHeight * (1 + furtherLines / lines.length) + insets.b),
  };
}

/** A template's panels and waves lie behind its place for content, and so does a panel that nearly fills it. */
function isGround(node: RenderNode, area: PxRect): boolean {
  if (node.background || (node.decoration && isFaint(node))) return true;
  const share = intersectionArea(node.box, area) / areaOf(area);
  if (node.decoration) return share >= (isPanelUnder(node, area) ? PANEL.share : GROUND_SHARE.template);
  return isShapeNode(node) && runsOf(node.text).length === 0 && share >= GROUND_SHARE.page;
}

/** A hint of a shape, such as a spot of light, on which text can be read as well as beside it. */
function isFaint(node: RenderNode): boolean {
  if (!isShapeNode(node) || node.fill.kind !== "solid" || hasWords(node)) return false;
  return hexAlpha(node.fill.color) <= FAINT && !node.stroke && !node.line;
}

function hasWords({ text }: ShapeRenderNode): boolean {
  return runsOf(text).some((run) => run.text.trim());
}

/** Across its narrow side, for a bar may run on far beyond the area. */
function isPanelUnder(node: RenderNode, area: PxRect): boolean {
  if (!isShapeNode(node) || hasWords(node)) return false;
  const { x, y, w, h } = node.box;
  const inside =
    w < h
      ? (Math.min(x + w, rightOf(area)) - Math.max(x, area.x)) / w
      : (Math.min(y + h, bottomOf(area)) - Math.max(y, area.y)) / h;
  return inside >= PANEL.inside;
}

/** It only asks to be filled. */
export function isVacant(node: RenderNode): boolean {
  if (!isShapeNode(node) || !node.placeholder || node.decoration || node.fill.kind !== "none") return false;
  return runsOf(node.text).length === 0;
}

function around(area: PxRect, slide: RenderSlide): PxRect[] {
  const { w, h } = pageRect(slide);
  return [
    { x: 0, y: 0, w, h: area.y },
    { x: 0, y: bottomOf(area), w, h: h - bottomOf(area) },
    { x: 0, y: 0, w: area.x, h },
    { x: rightOf(area), y: 0, w: w - rightOf(area), h },
  ].filter((strip) => areaOf(strip) > 0);
}

function withGutter({ x, y, w, h }: PxRect, { widthPx }: RenderSlide): PxRect {
  const gutter = GUTTER * widthPx;
  return { x: x - gutter, y: y - gutter, w: w + 2 * gutter, h: h + 2 * gutter };
}
