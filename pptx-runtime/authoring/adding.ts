/** Adds pages and blocks in the deck's looks, for agents' tools and the editor's own panel alike. */
import { compact, escapeRegExp } from "../../shared/index.ts";
import {
  type BlockRegion,
  collectNodeInfos,
  drawnShare,
  freeRoom,
  houseStyle,
  nodeIndex,
  templateArea,
  templateOf,
} from "../analysis/index.ts";
import type { CopiedElement, SlideSize } from "../file/index.ts";
import { paintSmall, pictureColors } from "../host-services/index.ts";
import { type OpRecord, targetOf } from "../ops/index.ts";
import type { RenderSlide } from "../render/index.ts";
import { isShapeNode } from "../text-fit/portable.ts";
import type { NativeSlidesWorkspace } from "../workspace/index.ts";
import {
  buildChartBlockOps,
  buildTableBlockOps,
  CHART_ROOM,
  type ChartBlock,
  captionOf,
  easyTableShares,
  type TableBlock,
} from "./blocks/data-blocks.ts";
import { evenBackgroundRegion } from "./blocks/even-background.ts";
import { type PlacementRequest, resolveBlockRegion } from "./blocks/placement.ts";
import { paintedContentArea } from "./habits/painted-room.ts";
import type { planNewPage } from "./pages/new-page.ts";

/** The minimum size of a region that was reduced to avoid drawings, relative to the whole region. */
const MIN_REGION = 0.55;
/**
 * The minimum height of a block that avoids drawings, relative to its region. It is larger than the minimum width, so
 * that the block isn't moved down.
 */
const MIN_BLOCK_HEIGHT = 0.9;

type Reads = Pick<
  NativeSlidesWorkspace,
  "querySlideTemplate" | "queryTemplateStructure" | "queryLayoutPage" | "queryUniqueLinks"
>;

/**
 * Reads the layout, the content area and the looks that a page has from its template. `layoutPage` renders an empty
 * page on any layout.
 */
export function readPageTemplate(
  workspace: Reads,
  accessToken: string,
  slides: readonly RenderSlide[],
  slideIndex: number,
) {
  const template = workspace.querySlideTemplate(accessToken, slideIndex);
  const { layouts, sizeEmu } = workspace.queryTemplateStructure(accessToken);
  const area =
    paintedContentArea(slides, slideIndex, paintSmall) ??
    templateArea(layouts, template.layoutPath, sizeEmu, slides[slideIndex], slides);
  const drawn = new Map<string, RenderSlide | undefined>();
  const layoutPage = (path: string) => {
    if (!drawn.has(path)) drawn.set(path, workspace.queryLayoutPage(accessToken, path));
    return drawn.get(path);
  };
  const uniqueLinks = (index: number) => workspace.queryUniqueLinks(accessToken, index);
  return compact({ ...template, layouts, area, layoutPage, uniqueLinks, pictureColors, paint: paintSmall });
}

export type PageTemplate = ReturnType<typeof readPageTemplate>;

type NewPagePlan = ReturnType<typeof planNewPage>;

/**
 * Converts the plan to a single transaction. Its first `ownFrom` ops create the page, and those that the caller sent
 * follow. `place` is the final index of the page, if it isn't directly behind its anchor.
 */
export function newPageCommands(
  { making, shared, sharedFrom, ops, shaping, renumbering }: NewPagePlan,
  anchor: number,
  copyElements: (slideIndex: number, ids: readonly string[]) => readonly CopiedElement[],
  inDeckUnits: (ops: readonly OpRecord[]) => OpRecord[],
  place = anchor + 1,
): { readonly commands: OpRecord[]; readonly ownFrom: number } {
  const [create, ...arranging] = making;
  const items = shared.length > 0 ? copyElements(sharedFrom, shared) : [];
  const paste = { op: "pasteElements", target: { slide: anchor + 1 }, items, dx: 0, dy: 0 };
  const building = [...(create ? [create] : []), ...(items.length > 0 ? [paste] : []), ...arranging];
  // With `themed`, colours of the theme are written as references to it. They then change with the theme, like those on
  // other pages.
  const onNewPage = (op: OpRecord) => ({ ...op, themed: true, target: { ...targetOf(op), slide: anchor + 1 } });
  const filling = [...inDeckUnits(ops), ...shaping];
  const moving = place === anchor + 1 ? [] : [{ op: "moveSlide", target: { slide: anchor + 1 }, to: place }];
  return { commands: [...building, ...filling.map(onNewPage), ...moving, ...renumbering], ownFrom: building.length };
}

export type AddedBlock = { readonly chart: ChartBlock } | { readonly table: TableBlock };

interface BlockPage {
  readonly slides: readonly RenderSlide[];
  readonly sizeEmu: SlideSize;
  readonly template: PageTemplate;
}

/** Matches any place but one within a Latin word or a number. */
const BETWEEN_WORDS = String.raw`(?!(?<=[\p{Script=Latin}\d])[\p{Script=Latin}\d])`;

const containsWords = (text: string, words: string) =>
  new RegExp(BETWEEN_WORDS + escapeRegExp(words) + BETWEEN_WORDS, "iu").test(text);

/** Removes an automatic caption, which is the name of the only series, if the page already contains that text. */
function captioned(chart: ChartBlock, isSaid: (caption: string) => boolean): ChartBlock {
  return !chart.caption && isSaid(captionOf(chart) ?? "") ? { ...chart, caption: "" } : chart;
}

/** The region of the replaced words, without the template's drawings within their frame, which a table would cover. */
function besideDrawings(slide: RenderSlide, { region, replaced }: ReturnType<typeof resolveBlockRegion>): BlockRegion {
  const node = replaced && nodeIndex(slide).get(replaced.id);
  const isBare = node && isShapeNode(node) && node.fill.kind === "none" && !node.stroke;
  if (!isBare || drawnShare(slide, node.box) === 0) return region;
  const beside = freeRoom(templateOf(slide), node.box, { w: MIN_REGION * region.w, h: MIN_REGION * region.h }).region;
  return beside.w > 0 ? beside : region;
}

/** Plans a block's region, and the ops that make room for it and add it. */
export function planBlock(
  { slides, sizeEmu, template: { area: contentPlace, ...look } }: BlockPage,
  slide: RenderSlide,
  slideIndex: number,
  request: PlacementRequest,
  block: AddedBlock,
) {
  const style = houseStyle(slides, slideIndex, look);
  const least = "chart" in block ? CHART_ROOM : easyTableShares(sizeEmu, block.table, style);
  // Between a title and a photograph of a skyline, there is room for words, but not for a chart. A chart may cover the
  // skyline.
  const isRoomy = !("chart" in block) || !contentPlace || contentPlace.h >= CHART_ROOM.h;
  const isMeasured =
    isRoomy && look.paint !== undefined && paintedContentArea(slides, slideIndex, look.paint) !== undefined;
  const area = isRoomy ? contentPlace : templateArea(look.layouts, look.layoutPath, sizeEmu, slide, slides);
  const isFree = !request.region && !request.replaceElementId;
  // If the deck's pages have their content in this area, it counts as free, even if the template has drawings there.
  const open = isMeasured && isFree ? { ...slide, nodes: slide.nodes.filter(({ decoration }) => !decoration) } : slide;
  const placement = resolveBlockRegion(open, slideIndex, request, compact({ template: area, least }));
  const { commands } = placement;
  const { w, h } = placement.region;
  const nearlyAll = { ...least, w: Math.max(least.w, MIN_REGION * w), h: Math.max(least.h, MIN_BLOCK_HEIGHT * h) };
  // On a busy page, the block gets a card as its background. On other pages, it is placed in a part of the page with an
  // even background. If similar pages have content in the whole area, that part mustn't be much smaller.
  const region =
    isFree && !style.isBusy && look.paint
      ? evenBackgroundRegion(slide, placement.region, isMeasured ? nearlyAll : least, look.paint)
      : besideDrawings(slide, placement);
  const texts = collectNodeInfos(slide).map(({ text }) => text);
  const isSaid = (caption: string) => texts.some((text) => containsWords(text, caption));
  const adding =
    "chart" in block
      ? buildChartBlockOps(sizeEmu, slideIndex, region, captioned(block.chart, isSaid), style)
      : buildTableBlockOps(sizeEmu, slideIndex, region, block.table, style);
  return { ...placement, region, commands: [...commands, ...adding] };
}
