/**
 * Makes a template pack from a presentation of the person's own: one page for each role in its looks, without its
 * texts.
 */
import { resolveSchemeColor } from "../../../ooxml/drawing/portable.ts";
import {
  findElements,
  findStartTag,
  getAttr,
  replaceElements,
  resolveTarget,
  sliceSpan,
  xmlTag,
} from "../../../ooxml/index.ts";
import {
  areaOf,
  bestBy,
  collectNodeInfos,
  hasText,
  hex6,
  isReadableIn,
  nodeIndex,
  tally,
} from "../../../pptx-runtime/analysis/index.ts";
import { sharedElements } from "../../../pptx-runtime/authoring/index.ts";
import {
  addElement,
  appendRawElements,
  BLANK_SLIDE_XML,
  deleteElement,
  deleteSlide,
  duplicateSlide,
  hasVisibleText,
  insertSlideWithLayout,
  isShapeElement,
  type LayoutInfo,
  listSlideLayouts,
  nextSlidePath,
  type OpenedPptx,
  openPptx,
  parseSlideFromArchive,
  patchSlideXml,
  readLayoutPlaceholders,
  registerSlidePart,
  relate,
  removePartWithOwnedResources,
  removeRelationshipsAndCollectOwnedTargets,
  reparseDeck,
  type SlideElement,
  type SlideModel,
  type SlideSize,
  savePptx,
  setSections,
  slideInheritanceCtx,
  TITLE_TYPES,
} from "../../../pptx-runtime/file/index.ts";
import { NodeSlidesRenderResources } from "../../../pptx-runtime/host-services/index.ts";
import { buildRenderSlide, type PxRect, type RenderSlide } from "../../../pptx-runtime/render/index.ts";
import { chapterMark, withTextPlaces } from "./drawn-texts.ts";
import { CANVAS, type StylePack } from "./style-pack.ts";
import {
  contentRegion,
  crossedFooters,
  FOOTERS,
  lookOf,
  roomBelowTitle,
  rulesBesideTitle,
  titleOf,
} from "./template-look.ts";

export interface OwnTemplate extends StylePack {
  /** The presentation's first page, for a thumbnail. */
  readonly cover: RenderSlide;
}

const COVER_WIDTH_PX = 480;
const CONTENT_TYPES = "[Content_Types].xml";
const [TEMPLATE_TYPE, DECK_TYPE] = ["presentationml.template.main+xml", "presentationml.presentation.main+xml"];

/** The names of layouts for sections and for closing pages. Their files may name no type. */
const SECTION_NAME = /章节|过渡|分节|节标题|section|divider/i;
const CLOSING_NAME = /封底|结束|致谢|谢谢|closing|thank/i;
/**
 * The types of layouts for content pages, with the best one last. A layout that the presentation itself uses more is
 * preferred.
 */
const CONTENT_LAYOUTS = ["titleOnly", "obj"];
/** Placeholders that get text on composed pages. Any other would stay empty and show its prompt. */
const TEXT_PLACEHOLDERS: ReadonlySet<string | undefined> = new Set([...TITLE_TYPES, "subTitle", "body"]);
const OPENING_TEXTS = ["subTitle", "body"];

/**
 * Relative to the page: the minimum size of a picture that counts as a background, and the distance from the top or
 * bottom within which elements belong to the header or footer.
 */
const GROUND = 0.2;
const MARGIN = 0.15;
/** Relative to the page: the area of lists, and the maximum size of the symbol before a line. */
const LIST = { side: 0.04, top: 0.2, bottom: 0.85, mark: 0.05 };
const SIDE_BAR = 0.25;
/**
 * In pixels of the canvas: the padding of a panel for content, and the difference in area up to which two free areas
 * count as equal.
 */
const PANEL_PADDING = 16;
const SAME_ROOM = 50_000;
/** Only the first pages of a long presentation are rendered. */
const MAX_RENDERED_PAGES = 40;

const SAMPLE = "<a:p><a:r><a:t>标题</a:t></a:r></a:p>";

const resources = new NodeSlidesRenderResources();

/** Throws if the file is no presentation, or has no layout with a title. */
export async function ownTemplate(bytes: Uint8Array): Promise<OwnTemplate> {
  await resources.ready();
  const original = withFirstSlide(await openPptx(bytes));
  const cover = shownSlide(original, 0, COVER_WIDTH_PX);
  const { opened, shown } = withDrawnTexts(original);
  const { archive, deck } = opened;
  const pages = addRolePages(opened, shown);
  const page = shownSlide(opened, indexOf(opened, pages.content), CANVAS.width);
  const template = slideInheritanceCtx(archive, pages.content);
  const room = contentRegion(page, readLayoutPlaceholders(archive, template.layoutPath ?? ""), deck.size);
  const { look, panel } = lookOf(page, shown, template);
  if (panel) addPanel(opened, pages.content, room, panel);
  const inset = panel ? PANEL_PADDING : 0;
  const region = { x: room.x + inset, y: room.y + inset, cx: room.w - 2 * inset, cy: room.h - 2 * inset };
  const kept = new Set(Object.values(pages));
  for (const path of deck.slides.map((slide) => slide.path))
    if (!kept.has(path)) deleteSlide(opened, indexOf(opened, path));
  setSections(opened, []);
  removeProperties(opened);
  // A template file (.potx) always opens as a new presentation and can't be saved to, so its content type becomes a
  // presentation's.
  archive.writeText(CONTENT_TYPES, (archive.readText(CONTENT_TYPES) ?? "").replace(TEMPLATE_TYPE, DECK_TYPE));
  return {
    template: await savePptx(opened),
    composition: {
      canvas: CANVAS,
      contentRegion: region,
      rolePages: Object.fromEntries(Object.entries(pages).map(([role, path]) => [role, indexOf(opened, path)])),
      templatePageCount: deck.slides.length,
      look,
    },
    cover,
  };
}

/**
 * Removes the document properties and the thumbnail. They name the author and the pages, and every new presentation
 * would inherit them.
 */
function removeProperties({ archive }: OpenedPptx): void {
  const properties = [...archive.readRels("").values()].filter(({ type }) => !type.endsWith("/officeDocument"));
  const ids = properties.map(({ id }) => id);
  removeRelationshipsAndCollectOwnedTargets(archive, "", ids);
  for (const { target } of properties) removePartWithOwnedResources(archive, resolveTarget("", target));
}

function indexOf({ deck }: OpenedPptx, path: string): number {
  return deck.slides.findIndex((slide) => slide.path === path);
}

/** Adds a first slide to a template that has only layouts. New pages are inserted after it. */
function withFirstSlide(opened: OpenedPptx): OpenedPptx {
  const { archive, deck } = opened;
  if (deck.slides.length > 0) return opened;
  const layouts = listSlideLayouts(archive);
  const layout = layouts.find(isOpening) ?? layouts[0];
  const path = nextSlidePath(archive);
  if (!layout || !registerSlidePart(archive, path)) throw new Error("The presentation has no layouts");
  archive.writeText(path, BLANK_SLIDE_XML);
  relate(archive, path, "slideLayout", layout.path);
  return reparseDeck(opened);
}

function shownSlide(opened: OpenedPptx, index: number, fitWidthPx: number): RenderSlide {
  const { slides, size } = opened.deck;
  const slide = slides[index];
  if (!slide) throw new Error("The presentation has no slides");
  return buildRenderSlide(slide, size, { ...drawing(opened, slide.path), fitWidthPx, slideNo: index + 1 });
}

function drawing(opened: OpenedPptx, path: string) {
  return { metrics: resources.metrics(opened), media: resources.media(opened, path) };
}

function shownSlides(opened: OpenedPptx): RenderSlide[] {
  return opened.deck.slides.slice(0, MAX_RENDERED_PAGES).map((_, index) => shownSlide(opened, index, CANVAS.width));
}

/**
 * Turns text boxes that serve as titles into placeholders, and returns the rendered pages with the changed
 * presentation.
 */
function withDrawnTexts(opened: OpenedPptx): { opened: OpenedPptx; shown: RenderSlide[] } {
  const { archive, deck } = opened;
  const shown = shownSlides(opened);
  const changed = new Set<number>();
  for (const [index, slide] of shown.entries()) {
    const { path = "", layoutPath = "" } = deck.slides[index] ?? {};
    const xml = archive.readText(path) ?? "";
    const isOpening = index === 0 ? isCover(slide) : chapterMark(slide) !== undefined;
    const [remarks] = readLayoutPlaceholders(archive, layoutPath).filter(({ type }) => type === "subTitle");
    const placed = withTextPlaces(xml, slide, deck.size, { isOpening, remarks });
    if (placed === xml) continue;
    archive.writeText(path, placed);
    changed.add(index);
  }
  if (changed.size === 0) return { opened, shown };
  const placed = reparseDeck(opened);
  const lookAgain = (slide: RenderSlide, index: number) =>
    changed.has(index) ? shownSlide(placed, index, CANVAS.width) : slide;
  return { opened: placed, shown: shown.map(lookAgain) };
}

/** Adds a page for each role, and returns their paths. */
function addRolePages(opened: OpenedPptx, shown: readonly RenderSlide[]) {
  const { deck, archive } = opened;
  const usual = usualPage(shown);
  const masters = [usual, 0].map((index) => deck.slides[index ?? 0]?.masterPath);
  const titled = listSlideLayouts(archive).filter(({ placeholders }) =>
    placeholders.some(({ type }) => TITLE_TYPES.has(type)),
  );
  // Some programs write a master of its own for each page.
  const layouts = masters.flatMap((master) =>
    titled.filter(({ path }) => archive.relatedPath(path, "/slideMaster") === master),
  );
  const sections = layouts.filter(({ layoutType, name }) => layoutType === "secHead" || SECTION_NAME.test(name));
  const closings = layouts.filter(({ name }) => CLOSING_NAME.test(name));
  const opening = layouts.find(isOpening);
  const uses = new Map(
    layouts.map(({ path }) => [path, deck.slides.filter((slide) => slide.layoutPath === path).length]),
  );
  const suits = ({ path, layoutType }: LayoutInfo) => (uses.get(path) ?? 0) + CONTENT_LAYOUTS.indexOf(layoutType) / 4;
  const [content = layouts[0]] = layouts
    .filter((layout) => !isOpening(layout) && ![...sections, ...closings].includes(layout) && !isVertical(layout))
    .sort((one, other) => suits(other) - suits(one));

  const divider = deck.slides[shown.findIndex((slide, index) => index > 0 && chapterMark(slide))]?.path;
  // Copies of slides are added first, since they refer to slides by index.
  const page = (usual !== undefined && addCopiedPage(opened, shown, usual)) || (content && addPage(opened, content));
  if (!page) throw new Error("The presentation has no place for a title");
  const ownCover = shown[0] && isCover(shown[0]) ? addCopiedOpening(opened, 0) : undefined;
  const cover = ownCover ?? (opening ? addReadablePage(opened, opening) : page);
  const ownDivider = divider && addCopiedOpening(opened, indexOf(opened, divider));
  const section = ownDivider || addSectionOrClosing(opened, sections);
  const closing = addSectionOrClosing(opened, closings);
  addFooters(opened, page);
  return { cover, content: page, toc: page, section: section ?? cover, closing: closing ?? cover };
}

/**
 * Adds a page on one of these layouts: a copy of the presentation's own, or else an empty page if the layout is
 * designed.
 */
function addSectionOrClosing(opened: OpenedPptx, layouts: readonly LayoutInfo[]): string | undefined {
  const isOn = ({ layoutPath }: SlideModel) => layouts.some(({ path }) => path === layoutPath);
  const index = opened.deck.slides.findIndex((slide, at) => at > 0 && isOn(slide));
  return (
    (index > 0 ? addCopiedOpening(opened, index) : undefined) ??
    layouts.flatMap((one) => addDesignedPage(opened, one))[0]
  );
}

/**
 * Adds an empty page, unless its layout has no design or its title can't be read. Every file has layouts that nobody
 * designed, on which a page would look bare.
 */
function addDesignedPage(opened: OpenedPptx, layout: LayoutInfo): string[] {
  const xml = opened.archive.readText(layout.path) ?? "";
  const isDrawn = ["p:bg", "p:pic", "p:grpSp", "p:cxnSp"].some((name) => findStartTag(xml, name) !== undefined);
  const hasShapes = findElements(xml, "p:sp").some((span) => !findStartTag(sliceSpan(xml, span), "p:ph"));
  if (!isDrawn && !hasShapes) return [];
  const path = addPage(opened, layout);
  return isLegible(opened, path) ? [path] : [];
}

/**
 * Adds an empty page, and gives its texts a readable colour if necessary. A template whose pages all have backgrounds
 * of their own may have titles as light as its bare background.
 */
function addReadablePage(opened: OpenedPptx, layout: LayoutInfo): string {
  const path = addPage(opened, layout);
  if (isLegible(opened, path)) return path;
  const { theme } = slideInheritanceCtx(opened.archive, path);
  const color = ["tx1", "bg1"].find((name) => isLegible(opened, path, hex6(resolveSchemeColor(name, theme))));
  const at = indexOf(opened, path);
  const slide = opened.deck.slides[at];
  if (!slide || !color) return path;
  const fill = xmlTag("a:solidFill", {}, xmlTag("a:schemeClr", { val: color }));
  const looks = xmlTag("a:lstStyle", {}, xmlTag("a:lvl1pPr", {}, xmlTag("a:defRPr", {}, fill)));
  const places = slide.elements.map(({ anchor }) => anchor.originalXml.replace("<a:lstStyle/>", looks));
  dropElements(opened, slide, () => true);
  appendRawElements(opened, at, places);
  return path;
}

/** Tells whether all texts of a page can be read, in this colour or else in their own. */
function isLegible(opened: OpenedPptx, path: string, color?: string): boolean {
  const { archive, deck } = opened;
  const slide = deck.slides[indexOf(opened, path)];
  if (!slide) return false;
  const xml = patchSlideXml(slide).replace(/<a:p\/>|<a:p>.*?<\/a:p>/gs, SAMPLE);
  const worded = buildRenderSlide(parseSlideFromArchive(archive, path, xml), deck.size, {
    ...drawing(opened, path),
    fitWidthPx: CANVAS.width,
  });
  return collectNodeInfos(worded).every(
    ({ id, locked, textColor }) => locked || !textColor || isReadableIn(worded, id, color ?? textColor),
  );
}

/** Finds the page with the largest free area below its title. Covers and pages with unusual titles are left out. */
function usualPage(shown: readonly RenderSlide[]): number | undefined {
  const titled = shown.flatMap((slide, index) => {
    const title = titleOf(slide);
    if (!title?.isAtTop || title.isOpening || index === 0 || slide.hidden) return [];
    return { index, look: `${title.sizePx} ${title.color}`, room: areaOf(roomBelowTitle(slide)) };
  });
  const [usual] = tally(titled.map(({ look }) => [look, 1]))[0] ?? [];
  const alike = titled.filter(({ look }) => look === usual);
  return bestBy(alike, ({ room }) => Math.round(room / SAME_ROOM))?.index;
}

/** Copies a page without its texts and without reviewers' comments, which would come back in every new presentation. */
function emptiedCopy(opened: OpenedPptx, index: number): SlideModel | null {
  const copy = duplicateSlide(opened, index, { clearText: true });
  if (!copy) return null;
  const comments = [...opened.archive.readRels(copy.path).values()].filter(({ type }) => /\/comments?$/.test(type));
  const ids = comments.map(({ id }) => id);
  removeRelationshipsAndCollectOwnedTargets(opened.archive, copy.path, ids);
  return copy;
}

/** Adds a copy of a page that keeps its title, and the bars and logos that many pages have. */
function addCopiedPage(opened: OpenedPptx, shown: readonly RenderSlide[], index: number): string | undefined {
  const source = opened.deck.slides[index];
  const page = shown[index];
  const copy = source && page && emptiedCopy(opened, index);
  if (!copy) return undefined;
  const nodes = nodeIndex(page);
  const shared = sharedElements(shown, index).map(({ id }) => nodes.get(id)?.sourceId);
  const { size } = opened.deck;
  const stays = source.elements.map((element) => {
    if (placeholderOf(element)) return TITLE_TYPES.has(placeholderOf(element) ?? "");
    if (isWorded(element) || isListMark(element, size)) return false;
    return shared.includes(element.id) || isSideBar(element, size);
  });
  const rules = new Map(
    rulesBesideTitle(page).map((rule) => [source.elements.findIndex(({ id }) => id === rule.sourceId), rule]),
  );
  const scale = size.cx / page.widthPx;
  for (const [at, { x, w }] of rules) {
    const element = copy.elements[at];
    if (!element) continue;
    const { transform } = element;
    const offset = { ...transform.offset, x: Math.round(x * scale), cx: Math.round(w * scale) };
    Object.assign(element, { transform: { ...transform, offset }, dirtyTransform: true });
  }
  dropElements(opened, copy, (_, at) => !stays[at] || rules.get(at)?.w === 0);
  return copy.path;
}

function isOpening({ layoutType, placeholders }: LayoutInfo): boolean {
  return layoutType === "title" || placeholders.some(({ type }) => type === "ctrTitle");
}

function isVertical({ layoutType }: LayoutInfo): boolean {
  return layoutType.startsWith("vert");
}

function addPage(opened: OpenedPptx, { path }: LayoutInfo): string {
  const slide = insertSlideWithLayout(opened, opened.deck.slides.length - 1, path);
  if (!slide) throw new Error(`No page can be made on ${path}`);
  const layoutXml = opened.archive.readText(path) ?? "";
  const masterXml = opened.archive.readText(opened.archive.relatedPath(path, "/slideMaster") ?? "") ?? "";
  const hasLooks = findElements(masterXml, "p:titleStyle").length > 0;
  dropElements(opened, slide, (element) => !hasLooks || !TEXT_PLACEHOLDERS.has(placeholderOf(element)));
  // Some programs write a text's looks only into the layout's placeholder, so that is copied as a whole.
  if (!hasLooks) appendRawElements(opened, indexOf(opened, slide.path), placesOf(layoutXml, [...TEXT_PLACEHOLDERS]));
  return slide.path;
}

/**
 * Tells whether the first page is a cover. Some presentations begin with content: data, or points and cards below a
 * title at the top.
 */
function isCover(slide: RenderSlide): boolean {
  const title = titleOf(slide);
  const types = slide.nodes.flatMap((node) => (!node.decoration && "placeholder" in node ? node.placeholder : []));
  if (slide.nodes.some(({ type }) => type === "chart" || type === "table")) return false;
  if (!title?.isAtTop || title.isOpening || types.includes("subTitle")) return true;
  const cards = collectNodeInfos(slide).filter((info) => !info.locked && info.fill && hasText(info));
  return !types.includes("body") && cards.length < 2;
}

/**
 * Adds a copy of a cover, section or closing page that keeps its placeholders and drawings. Many covers have their
 * looks on the slide itself, and not in a layout.
 */
function addCopiedOpening(opened: OpenedPptx, index: number): string | undefined {
  const { slides, size } = opened.deck;
  const elements = slides[index]?.elements ?? [];
  const places = elements.flatMap((element) => placeholderOf(element) ?? []);
  const isWritable =
    places.some((type) => TITLE_TYPES.has(type)) && places.some((type) => OPENING_TEXTS.includes(type));
  const drawn = elements.map((element) => placeholderOf(element) !== undefined || isDrawing(element, size));
  const copy = isWritable ? emptiedCopy(opened, index) : undefined;
  if (copy) dropElements(opened, copy, (_, at) => !drawn[at]);
  return copy?.path;
}

function shareOf({ transform: { offset } }: SlideElement, { cx, cy }: SlideSize): number {
  return (offset.cx * offset.cy) / (cx * cy);
}

/**
 * Tells whether an element belongs to a page's design. Texts, data and photographs belong to one presentation alone. A
 * small picture at the top or bottom is a logo.
 */
function isDrawing(element: SlideElement, size: SlideSize): boolean {
  if (element.type === "group") return element.children.every((child) => !isWorded(child));
  if (element.type !== "picture") return isShapeElement(element) && !isWorded(element);
  const { y, cy } = element.transform.offset;
  const middle = (y + cy / 2) / size.cy;
  return shareOf(element, size) >= GROUND || middle <= MARGIN || middle >= 1 - MARGIN;
}

/** Tells whether an element is a dot or an icon before a line of a list, whose text is removed. */
function isListMark({ transform }: SlideElement, size: SlideSize): boolean {
  const { x, y, cx, cy } = transform.offset;
  const isAmid = x >= LIST.side * size.cx && x + cx <= (1 - LIST.side) * size.cx;
  return (
    isAmid && y >= LIST.top * size.cy && y + cy <= LIST.bottom * size.cy && Math.max(cx, cy) <= LIST.mark * size.cx
  );
}

/** Tells whether an element is a bar along the side of the page, such as the background of a menu. */
function isSideBar(element: SlideElement, size: SlideSize): boolean {
  const { x, cx, cy } = element.transform.offset;
  const isAtSide = x <= 0 || x + cx >= size.cx;
  return isShapeElement(element) && isAtSide && cy >= size.cy && cx <= SIDE_BAR * size.cx;
}

function placeholderOf(element: SlideElement): string | undefined {
  return isShapeElement(element) ? element.placeholder : undefined;
}

function isWorded(element: SlideElement): boolean {
  if (element.type === "group") return element.children.some(isWorded);
  return isShapeElement(element) && hasVisibleText(element);
}

function dropElements(
  opened: OpenedPptx,
  slide: SlideModel,
  isUnwanted: (element: SlideElement, index: number) => boolean,
): void {
  for (const { id } of slide.elements.filter(isUnwanted)) deleteElement(opened, slide, id);
}

/** Adds the layout's footer and page number. Slides show these only if they have placeholders of their own for them. */
function addFooters(opened: OpenedPptx, slidePath: string): void {
  const { slides } = opened.deck;
  const at = indexOf(opened, slidePath);
  const layoutXml = opened.archive.readText(slides[at]?.layoutPath ?? "") ?? "";
  const used = slides.flatMap(({ elements }) => elements.map(placeholderOf));
  // Some layouts have several placeholders of the same type.
  const places = FOOTERS.flatMap((type) => emptyPlaces(layoutXml, [type]).slice(0, 1));
  const added = appendRawElements(opened, at, places);
  if (!added) return;
  const crossed = crossedFooters(shownSlide(opened, at, CANVAS.width));
  // A footer that the presentation itself uses is kept where its author has placed it.
  const isUnwanted = (element: SlideElement) => crossed.includes(element.id) && !used.includes(placeholderOf(element));
  dropElements(opened, added.slide, isUnwanted);
}

/** The layout's placeholders without position and looks, which a slide inherits. */
function emptyPlaces(layoutXml: string, types: readonly string[]): string[] {
  return placesOf(layoutXml, types).map((shape) => replaceElements(shape, "p:spPr", () => "<p:spPr/>"));
}

/** The layout's placeholders of these types, including their position and format. */
function placesOf(layoutXml: string, types: readonly (string | undefined)[]): string[] {
  const shapes = findElements(layoutXml, "p:sp").map((span) => sliceSpan(layoutXml, span));
  return shapes.filter((shape) => {
    const ph = findStartTag(shape, "p:ph");
    return ph && types.includes(getAttr(shape, "type", ph.start) ?? "body");
  });
}

/** Adds the panel behind the content. */
function addPanel(opened: OpenedPptx, slidePath: string, { x, y, w, h }: PxRect, fillColor: string): void {
  const { slides, size } = opened.deck;
  const emu = (px: number) => Math.round((px * size.cx) / CANVAS.width);
  const slide = slides[indexOf(opened, slidePath)];
  if (slide) addElement(slide, { kind: "rect", offset: { x: emu(x), y: emu(y), cx: emu(w), cy: emu(h) }, fillColor });
}
