/**
 * Finds the area for content on a page, without title, footer, logo and bars. It is defined by the template, or else by
 * the margins.
 */
import { maxOf, sumOf } from "../../../shared/index.ts";
import type { EmuRect, SlideSize } from "../../file/index.ts";
import { HEADING_TYPES, TITLE_TYPES } from "../../file/portable.ts";
import type { PxRect, RenderNode, RenderSlide, ShapeRenderNode } from "../../render/index.ts";
import { hexAlpha } from "../../render/portable.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { wordsOf } from "../reading/node-text.ts";
import {
  areaOf,
  bottomOf,
  intersectionArea,
  intersectionRect,
  liesWithin,
  rightOf,
  turnedBounds,
  unionRect,
} from "../rectangles.ts";
import { bestBy } from "../tally.ts";
import { type BlockRegion, hasPictureGround, isBackdrop, regionOf } from "./free-region.ts";
import { bands, visibleRects } from "./visible-rects.ts";

export interface TemplateLayout {
  readonly path: string;
  readonly masterPath?: string;
  readonly layoutType?: string;
  readonly name?: string;
  readonly placeholders: readonly ({ readonly type: string } & EmuRect)[];
}

/** The default margins, relative to the page. */
const MARGINS = { x: 0.06, top: 0.06, bottom: 0.08 };
/** The minimum size of a placeholder for content, relative to the page. Smaller ones are for captions and numbers. */
const MIN_AREA = 0.15;
/**
 * The minimum size of a placeholder for content, relative to the largest one of its layout. Smaller ones are for a line
 * above the title, a label or an icon.
 */
const MIN_SLOT = 0.2;
/**
 * The share of the area, or of its own box, that a picture or slanted shape of the template has to fill. If it fills
 * less, it is a decoration.
 */
const WHOLE = 0.9;
/** The minimum width of an area for all content, relative to the page. A narrower one has something beside it. */
const MIN_WIDTH = 0.5;
const USUAL_WIDTH = 0.7;
/** The share of a text that has to be within the layout's area for content, so that the text counts as content. */
const MOSTLY = 0.8;
/** The minimum height of an element beside the area, relative to the area. Lower ones are decorations. */
const MIN_BESIDE = 0.25;
/**
 * The minimum distance from the edge of the page, relative to the page. A frame that ends closer to it isn't meant to
 * be filled completely.
 */
const MIN_MARGIN = 0.02;
/** The lower end of areas that can be extended down to the margin, relative to the page. */
const EARLY_END = { from: 0.75, to: 0.83 };
/** The distance of a page's title from its layout's placeholder, relative to the height of the page. */
const ASTRAY = { page: 0.02, template: 0.2 };
/**
 * An element that covers at least this share of the area is the background of the content. The share is lower for the
 * template's elements than for those of the page.
 */
const GROUND_SHARE = { template: 0.4, page: 0.7 };
/** The share of a panel that the area has to cover, so that the panel is the background of the content. */
const PANEL = { inside: 0.6, share: 0.08 };
/** The minimum size of a panel for all content, relative to the page. */
const MIN_PANEL = 0.45;
const PANEL_INSET = 0.02;
/**
 * The minimum size of such a panel on the page itself, relative to the page. A smaller one is a card with space beside
 * it.
 */
const OWN_PANEL = { w: 0.8, h: 0.6 };
/** A fill with less opacity hardly shows. */
const FAINT = 0.35;
/** The place for content on pages of this layout, without the page's margins. */
export function templateArea(...deck: Parameters<typeof placeForContent>): BlockRegion | undefined {
  const [, , , page, slides] = deck;
  const onPanel = page && areaOnPanel(page, slides);
  if (onPanel) return onPanel;
  const place = placeForContent(...deck);
  return place && insideMargins(page ? downToMargin(place, page) : place);
}

/**
 * Extends a place for text down to the margin. Some programs end it far above the bottom, where nothing prevents a
 * chart.
 */
function downToMargin(place: BlockRegion, page: RenderSlide): BlockRegion {
  const bottom = bottomOf(place);
  const end = 1 - MARGINS.bottom;
  // The area isn't extended over a picture, whose content is unknown.
  if (hasPictureGround(page) || bottom < EARLY_END.from || bottom > EARLY_END.to) return place;
  const below = { ...place, y: bottom, h: end - bottom };
  const template = { ...page, nodes: page.nodes.filter((node) => node.decoration && !isFaint(node)) };
  const isTaken = visibleRects(template).some(
    (rect) => !isBackdrop(rect, page) && intersectionArea(regionOf(rect, page), below) > 0,
  );
  return isTaken ? place : { ...place, h: end - place.y };
}

/**
 * The area for content on pages with this layout. If the layout has none, it is the one of another layout with the same
 * master. Some programs write layouts that their own pages don't use. In this case, it is the area that the pages use.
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
      .filter(({ type }) => !HEADING_TYPES.has(type))
      .map(({ x, y, cx: w, cy: h }) => ({ x: x / cx, y: y / cy, w: w / cx, h: h / cy }));
    const largest = maxOf(slots.map(areaOf), 0);
    const area = unionRect(slots.filter((slot) => areaOf(slot) >= MIN_SLOT * largest));
    const isForContent = area && areaOf(area) >= MIN_AREA && !isForSingleObject(area, placeholders, { cx, cy }, page);
    if (isForContent && isFollowed(area, page, slides)) return used && areaOf(used) > areaOf(area) ? used : area;
  }
  return used;
}

/** Whether pages of this layout keep to its narrow place. Some programs give every layout that of the cover. */
function isFollowed(area: BlockRegion, page: RenderSlide | undefined, slides: readonly RenderSlide[]): boolean {
  const alike = area.w < USUAL_WIDTH ? slides.filter(({ layoutPath }) => layoutPath === page?.layoutPath) : [];
  const texts = alike.flatMap((slide) =>
    slide.nodes.filter((node) => !node.decoration && hasRunningText(node)).map(({ box }) => regionOf(box, slide)),
  );
  return sumOf(texts.map((text) => intersectionArea(text, area))) >= MOSTLY * sumOf(texts.map(areaOf));
}

function hasRunningText(node: RenderNode): boolean {
  return isShapeNode(node) && hasWords(node) && !TITLE_TYPES.has(node.placeholder ?? "");
}

/**
 * Tells whether a placeholder is for a single object, such as one picture or table in the middle of an otherwise free
 * page.
 */
function isForSingleObject(
  area: BlockRegion,
  placeholders: TemplateLayout["placeholders"],
  { cx, cy }: SlideSize,
  page: RenderSlide | undefined,
): boolean {
  if (area.w >= MIN_WIDTH || !page) return false;
  const shapes = page.nodes.filter(({ decoration, background }) => decoration && !background);
  const headings = placeholders.filter(({ type }) => HEADING_TYPES.has(type));
  const standing = [
    ...shapes.map(({ box }) => regionOf(box, page)),
    ...headings.map(({ x, y, cx: w, cy: h }) => ({ x: x / cx, y: y / cy, w: w / cx, h: h / cy })),
  ];
  const isBeside = (other: BlockRegion) =>
    Math.min(bottomOf(area), bottomOf(other)) - Math.max(area.y, other.y) > MIN_BESIDE * area.h &&
    (rightOf(other) <= area.x || other.x >= rightOf(area));
  return !standing.some(isBeside);
}

function insideMargins(place: BlockRegion): BlockRegion {
  const x = place.x < MIN_MARGIN ? MARGINS.x : place.x;
  const y = place.y < MIN_MARGIN ? MARGINS.top : place.y;
  const right = rightOf(place) > 1 - MIN_MARGIN ? 1 - MARGINS.x : rightOf(place);
  const bottom = bottomOf(place) > 1 - MIN_MARGIN ? 1 - MARGINS.bottom : bottomOf(place);
  return { x, y, w: right - x, h: bottom - y };
}

/** The largest place for text on the pages of the same layout that have their titles where this one has. */
function usedArea(page: RenderSlide, slides: readonly RenderSlide[]): BlockRegion | undefined {
  const top = titleTop(page) ?? 0;
  const alike = slides.filter(
    (slide) => slide.layoutPath === page.layoutPath && Math.abs((titleTop(slide) ?? 1) - top) <= ASTRAY.page,
  );
  const places = alike.flatMap((slide) => {
    const own = placeholdersOf(slide, "body").map(({ box }) => regionOf(box, slide));
    return unionRect(own.filter((place) => areaOf(place) >= MIN_SLOT * maxOf(own.map(areaOf), 0))) ?? [];
  });
  const largest = bestBy(places, areaOf);
  return largest && areaOf(largest) >= MIN_AREA ? largest : undefined;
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
  const area = { x: left * widthPx, y: y * heightPx, w: w * widthPx, h: h * heightPx };
  return template ? area : onPanel(area, slide);
}

/** The panel behind the content of a page. It may belong to the template or to the page itself. */
export function panelOf(slide: RenderSlide): ShapeRenderNode | undefined {
  const isLarge = ({ decoration, box }: RenderNode) => {
    const { w, h } = regionOf(box, slide);
    return decoration ? w * h >= MIN_PANEL : w >= OWN_PANEL.w && h >= OWN_PANEL.h;
  };
  const isPanel = (node: ShapeRenderNode) =>
    node.fill.kind === "solid" && !isFaint(node) && isLarge(node) && !isBackdrop(node.box, slide);
  return slide.nodes.filter(isShapeNode).findLast((node) => isPanel(node) && (node.decoration || !hasWords(node)));
}

/** The place for texts, charts and tables on other pages with the same panel as this page. */
function areaOnPanel(page: RenderSlide, slides: readonly RenderSlide[] = []): BlockRegion | undefined {
  const panel = panelOf(page);
  if (!panel || panel.decoration) return undefined;
  const contents = slides.flatMap((slide) => {
    const own = panelOf(slide);
    const isContent = ({ box, decoration }: RenderNode) =>
      !decoration && box !== own?.box && areaOf(regionOf(box, slide)) >= MIN_AREA && liesWithin(box, panel.box, 0);
    const isAlike = own && liesWithin(own.box, panel.box, 1) && liesWithin(panel.box, own.box, 1);
    return isAlike ? slide.nodes.filter(isContent).map(({ box }) => regionOf(box, slide)) : [];
  });
  return unionRect(contents);
}

/** Limits an area to the panel for all content, if the page has one. */
function onPanel(area: PxRect, slide: RenderSlide): PxRect {
  const panel = panelOf(slide);
  const inset = PANEL_INSET * slide.widthPx;
  const { x, y, w, h } = panel?.box ?? area;
  return (panel && intersectionRect(area, { x: x + inset, y: y + inset, w: w - 2 * inset, h: h - 2 * inset })) ?? area;
}

/**
 * The page without elements that new content can be placed on: the background and empty placeholders. If a panel
 * contains the text of the page, only the text remains.
 */
export function withoutGround(slide: RenderSlide, area: PxRect): RenderSlide {
  const nodes = slide.nodes.flatMap((node) => (node.decoration ? partsOf(node) : node));
  return {
    ...slide,
    nodes: nodes
      .filter((node) => isDrawing(node, area) || !(isGround(node, area) || isVacant(node)))
      .map((node) => (isWrittenPanel(node, area) ? withoutPaint(node) : node)),
  };
}

function isWrittenPanel(node: RenderNode, area: PxRect): node is ShapeRenderNode {
  const isPanel = isShapeNode(node) && !node.decoration && node.fill.kind !== "none" && hasWords(node);
  return isPanel && intersectionArea(node.box, area) >= GROUND_SHARE.page * areaOf(area);
}

function withoutPaint({
  stroke: _stroke,
  line: _line,
  fillOverlay: _overlay,
  ...node
}: ShapeRenderNode): ShapeRenderNode {
  return { ...node, fill: { kind: "none" } };
}

function isDrawing(node: RenderNode, area: PxRect): boolean {
  if (!node.decoration || intersectionArea(node.box, area) >= WHOLE * areaOf(area)) return false;
  return node.type === "picture" || (isShapeNode(node) && !isFaint(node) && isSlanted(node));
}

/** Tells whether a shape's outline leaves much of its box free. */
function isSlanted(node: ShapeRenderNode): boolean {
  if (!node.pathData || node.presetGeometry || node.fill.kind === "none") return false;
  const rects = bands(node);
  return sumOf(rects.map(areaOf)) < WHOLE * areaOf(node.box);
}

/** The members of a template's group, which can contain both a background and a drawing. */
function partsOf(node: RenderNode): RenderNode[] {
  if (node.type !== "group" || node.box.rotationDeg !== 0) return [node];
  return node.children.flatMap((child) => {
    const box = { ...child.box, x: node.box.x + child.box.x, y: node.box.y + child.box.y };
    return partsOf({ ...child, box, decoration: true });
  });
}

/**
 * Whether a shape is behind the area for content, and not in its way. This applies to panels and waves of a template,
 * and to a panel that nearly fills the area.
 */
function isGround(node: RenderNode, area: PxRect): boolean {
  if (node.background || (node.decoration && isFaint(node))) return true;
  const share = intersectionArea(turnedBounds(node.box, node.box.rotationDeg), area) / areaOf(area);
  if (node.decoration) return share >= (isPanelUnder(node, area) ? PANEL.share : GROUND_SHARE.template);
  return isShapeNode(node) && !hasWords(node) && share >= GROUND_SHARE.page;
}

/** Whether a shape is so faint that text on it and beside it can be read, such as a spot of light. */
export function isFaint(node: RenderNode): boolean {
  if (!isShapeNode(node) || node.fill.kind !== "solid" || hasWords(node)) return false;
  return hexAlpha(node.fill.color) <= FAINT && !node.stroke && !node.line;
}

/** An empty paragraph may be laid out as a run without characters. */
export function hasWords({ text }: ShapeRenderNode): boolean {
  return text !== undefined && wordsOf(text).length > 0;
}

/**
 * Whether a panel is under the area. This only depends on its narrower side, since a bar can extend far beyond the
 * area.
 */
function isPanelUnder(node: RenderNode, area: PxRect): boolean {
  if (!isShapeNode(node) || hasWords(node)) return false;
  const { x, y, w, h } = turnedBounds(node.box, node.box.rotationDeg);
  const inside =
    w < h
      ? (Math.min(x + w, rightOf(area)) - Math.max(x, area.x)) / w
      : (Math.min(y + h, bottomOf(area)) - Math.max(y, area.y)) / h;
  return inside >= PANEL.inside;
}

/** Tells whether a node is an empty placeholder. */
export function isVacant(node: RenderNode): boolean {
  if (!isShapeNode(node) || !node.placeholder || node.decoration || node.fill.kind !== "none") return false;
  return !hasWords(node);
}
