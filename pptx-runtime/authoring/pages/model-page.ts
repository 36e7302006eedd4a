/** The page after whose likeness a new one is made, taken apart into what the new one has too and what is its own. */
import {
  areaOf,
  bottomOf,
  collectNodeInfos,
  hasText,
  likeliestTitle,
  median,
  type NodeInfo,
  nodeIndex,
  tally,
} from "../../analysis/index.ts";
import type { RenderNode, RenderSlide } from "../../render/index.ts";

const COVER_TYPES = ["ctrTitle", "subTitle"];
const FOOTER_TYPES = ["ftr", "sldNum", "dt"];
/** In shares of the page. */
const TITLE_ZONE = { bottom: 0.3, minW: 0.25 };
const BODY = { minW: 0.55, minH: 0.15 };
/** How many pages must show an element in one place for it to belong to the deck rather than to a page. */
const FIXTURE_PAGES = { least: 3, share: 0.3 };
const PLACE_BUCKET_PX = 8;
/** Smaller text, against the deck's running text, is a note. */
const LEAST_BODY_SHARE = 0.75;

export interface ModelPage {
  readonly slideIndex: number;
  readonly title: NodeInfo;
  /** Its running text. */
  readonly body?: NodeInfo;
  /** The running text stands in a place that the template has for it. */
  readonly hasTextPlace: boolean;
  /** What only this page says or shows. The footer, the number, logos and menus are not among it. */
  readonly content: readonly NodeInfo[];
}

interface Wanted {
  readonly needsBody: boolean;
  /** The new page's words run from the right. */
  readonly isRightToLeft: boolean;
  /** Also a page that doesn't stand on the anchor's template. After a cover, any will do. */
  readonly onAnyTemplate: boolean;
}

/**
 * The nearest of the pages whose title looks as titles mostly do in this deck, and whose running text does, if there is
 * to be some. A cover is no model, nor is a page whose elements can't be told apart.
 */
export function modelPage(
  slides: readonly RenderSlide[],
  anchor: number,
  { needsBody, isRightToLeft, onAnyTemplate }: Wanted,
): ModelPage | undefined {
  const counts = placeCounts(slides);
  const models = [...slides.keys()]
    .sort((a, b) => Math.abs(a - anchor) - Math.abs(b - anchor) || a - b)
    .flatMap((slideIndex) => {
      const slide = slides[slideIndex];
      return (slide && takenApart(slide, slideIndex, counts, slides.length)) ?? [];
    });
  const usual = (candidates: readonly ModelPage[], part: (model: ModelPage) => NodeInfo | undefined) => {
    const [look] = tally(candidates.map((model) => [lookOf(part(model)), 1]))[0] ?? [];
    return candidates.filter((model) => lookOf(part(model)) === look);
  };
  const template = templateOf(slides[anchor]);
  // Some decks head their charts with a line of small print.
  const bodyPt = median(models.flatMap(({ body }) => body?.fontSizePt ?? [])) ?? 0;
  const takesAny = onAnyTemplate || isCover(slides[anchor]);
  const titled = usual(
    models
      .filter(({ title: { fontSizePt = bodyPt } }) => fontSizePt >= bodyPt)
      .filter(({ slideIndex }) => takesAny || templateOf(slides[slideIndex]) === template),
    ({ title }) => title,
  );
  const hasRunningText = ({ body }: ModelPage) =>
    body !== undefined &&
    body.align !== (isRightToLeft ? "left" : "right") &&
    body.align !== "center" &&
    (body.fontSizePt ?? 0) >= LEAST_BODY_SHARE * bodyPt;
  const [withBody] = needsBody ? usual(titled.filter(hasRunningText), ({ body }) => body) : [];
  return withBody ?? titled[0];
}

function isCover(slide: RenderSlide | undefined): boolean {
  return slide?.nodes.some((node) => COVER_TYPES.includes(placeholderOf(node) ?? "")) ?? false;
}

/** Pages that show the same shapes of layout and master stand on one template. */
function templateOf(slide: RenderSlide | undefined): string {
  const shown = slide?.nodes.filter(({ decoration }) => decoration) ?? [];
  return JSON.stringify(shown.map(({ box: { x, y, w, h } }) => [x, y, w, h].map(Math.round)));
}

function lookOf(text: NodeInfo | undefined): string | undefined {
  return text && [text.fontSizePt, text.textColor, text.align].join(" ");
}

/** The page's footer and number, and what it shows just as others do, such as a logo that the template lacks. */
export function sharedElements(slides: readonly RenderSlide[], slideIndex: number): NodeInfo[] {
  const slide = slides[slideIndex];
  if (!slide) return [];
  const [counts, nodes] = [placeCounts(slides), nodeIndex(slide)];
  return collectNodeInfos(slide).filter(
    (info) => !info.locked && !info.inGroup && isFixture(info, nodes.get(info.id), counts, slides.length),
  );
}

function isFixture(
  info: NodeInfo,
  node: RenderNode | undefined,
  counts: ReadonlyMap<string, number>,
  pageCount: number,
) {
  if (FOOTER_TYPES.includes(placeholderOf(node) ?? "")) return true;
  const shownOn = counts.get(placeKey(info, node)) ?? 0;
  return shownOn >= FIXTURE_PAGES.least && shownOn >= FIXTURE_PAGES.share * pageCount;
}

function takenApart(
  slide: RenderSlide,
  slideIndex: number,
  counts: ReadonlyMap<string, number>,
  pageCount: number,
): ModelPage | undefined {
  const nodes = nodeIndex(slide);
  const own = collectNodeInfos(slide).filter(({ locked, inGroup }) => !locked && !inGroup);
  const typeOf = ({ id }: NodeInfo) => placeholderOf(nodes.get(id));
  if (slide.hidden || isCover(slide) || own.some(({ id }) => !id.startsWith("e_"))) return undefined;

  const texts = own.filter((info) => hasText(info) && info.type !== "table");
  const titled = texts.find((info) => typeOf(info) === "title");
  // The first page of a deck that is drawn without placeholders is its cover.
  const title = titled ?? (slideIndex > 0 ? drawnTitle(slide, texts) : undefined);
  if (!title) return undefined;
  const others = own.filter((info) => info !== title && !isFixture(info, nodes.get(info.id), counts, pageCount));
  const running = others
    .filter((info) => texts.includes(info) && isPlain(nodes.get(info.id)) && info.y >= title.y)
    .filter(({ w, h }) => w >= BODY.minW * slide.widthPx && h >= BODY.minH * slide.heightPx)
    .sort((a, b) => Number(Boolean(typeOf(b))) - Number(Boolean(typeOf(a))) || areaOf(b) - areaOf(a));
  const [body] = running;
  const hasTextPlace = body !== undefined && typeOf(body) !== undefined;
  return { slideIndex, title, ...(body && { body }), hasTextPlace, content: others.filter((info) => info !== body) };
}

/** On a deck without placeholders: the largest type at the top, if it is larger than all below it. */
function drawnTitle(slide: RenderSlide, texts: readonly NodeInfo[]): NodeInfo | undefined {
  const { bottom, minW } = TITLE_ZONE;
  const atTop = texts.filter((info) => bottomOf(info) <= bottom * slide.heightPx && info.w >= minW * slide.widthPx);
  const title = likeliestTitle(atTop, slide);
  const isLargest = texts.every(({ fontSizePt = 0 }) => fontSizePt <= (title?.fontSizePt ?? 0));
  return isLargest ? title : undefined;
}

/** Text on no ground of its own, whose paragraphs are all points or all none. */
function isPlain(node: RenderNode | undefined): boolean {
  if (node?.type !== "text" && node?.type !== "shape") return false;
  const openings = (node.text?.lines ?? []).filter(
    ({ paraStart, runs }) => paraStart && runs.some(({ text }) => text.trim()),
  );
  const hasBullet = openings.map(({ runs }) => runs.some(({ isBullet }) => isBullet));
  return node.fill.kind === "none" && new Set(hasBullet).size === 1;
}

/** Its pages have their looks from whoever drew them, and none from the template. */
export function isDrawnFreely(slides: readonly RenderSlide[]): boolean {
  return !slides.some(({ nodes }) => nodes.some(placeholderOf));
}

function placeholderOf(node: RenderNode | undefined): string | undefined {
  return node && "placeholder" in node ? node.placeholder : undefined;
}

/** On how many pages each element is shown in the same place. Numbers in its text may differ. */
function placeCounts(slides: readonly RenderSlide[]): Map<string, number> {
  const counts = new Map<string, number>();
  for (const slide of slides) {
    const nodes = nodeIndex(slide);
    const keys = collectNodeInfos(slide).map((info) => placeKey(info, nodes.get(info.id)));
    for (const key of new Set(keys)) counts.set(key, (counts.get(key) ?? 0) + 1);
  }
  return counts;
}

function placeKey({ type, x, y, w, h, text, fill }: NodeInfo, node: RenderNode | undefined): string {
  const place = [x, y, w, h].map((side) => Math.round(side / PLACE_BUCKET_PX));
  const image = node?.type === "picture" ? node.dataUrl : undefined;
  return JSON.stringify([type, ...place, text.replace(/\d+/g, "#"), fill, image]);
}
