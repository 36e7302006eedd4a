/** Describes a page as a table, with a row for each horizontal band and a cell for each column of blocks in it. */
import { groupBy, maxOf, roundTo, shortened } from "../../../shared/index.ts";
import type { RenderSlide } from "../../render/index.ts";
import type { NodeIndex } from "../reading/node-ids.ts";
import { hasText, type NodeInfo } from "../reading/node-infos.ts";
import { type ParagraphSummary, paragraphs } from "../reading/node-text.ts";
import { areaOf, bottomOf, liesWithin, pageRect, rightOf } from "../rectangles.ts";
import { colorName } from "../style/colors.ts";
import { bestBy } from "../tally.ts";
import { joinPresent } from "../wording.ts";
import { type Band, bands } from "./page-shape.ts";

/** The maximum gap within a band and within a column, relative to the page. */
const BAND_GAP_SHARE = 0.004;
const COLUMN_GAP_SHARE = 0.006;
const CELL_TEXTS = 3;
const CLIP = 22;
const MIN_BLOCK_PX = 6;
/** A panel covers more than `minShare` of the page, and holds something smaller than `maxHeldShare` of itself. */
const PANEL = { minShare: 0.01, maxHeldShare: 0.7, slackPx: 2 };
const NOTHING = "·";
const MEDIA_MARKS: Partial<Record<NodeInfo["type"], string>> = {
  table: "**▦ table**",
  chart: "**▩ chart**",
  picture: "**▣ picture**",
};

export interface GridRow extends Band {
  readonly cells: string[];
}

/** An element that isn't on a panel, with the elements on it. */
interface Block extends NodeInfo {
  readonly held: readonly NodeInfo[];
}

/** Bands that show nothing are left out. */
export function pageGrid(slide: RenderSlide, infos: readonly NodeInfo[], nodes: NodeIndex): GridRow[] {
  const blocks = blocksOf(slide, infos);
  const sizes = [
    ...[...nodes.values()].flatMap(paragraphs).map(({ px }) => px),
    ...infos.filter(hasText).map(({ fontSizePx = 0 }) => fontSizePx),
  ];
  const largestPx = maxOf(sizes, 1);
  const columnText = (stacked: Block[]) =>
    stacked
      .sort((a, b) => a.y - b.y)
      .map(
        (block) =>
          (stacked.length > 1 ? `y${Math.round((block.y / slide.heightPx) * 100)} ` : "") +
          cell(block, largestPx, nodes),
      )
      .join("<br>");

  return bands(
    blocks.map((block) => [block.y, bottomOf(block)]),
    BAND_GAP_SHARE * slide.heightPx,
  )
    .map((band) => {
      const row = blocks.filter(({ y }) => y >= band.low && y <= band.high).sort((a, b) => a.x - b.x);
      const columns = bands(
        row.map((block) => [block.x, rightOf(block)]),
        COLUMN_GAP_SHARE * slide.widthPx,
      );
      return {
        ...band,
        cells: columns.map(({ low, high }) => columnText(row.filter(({ x }) => x >= low && x <= high))),
      };
    })
    .filter(({ cells }) => cells.some((text) => text !== NOTHING));
}

function blocksOf(slide: RenderSlide, infos: readonly NodeInfo[]): Block[] {
  const holds = (panel: NodeInfo, info: NodeInfo) => panel !== info && liesWithin(info, panel, PANEL.slackPx);
  const large = infos.filter((info) => areaOf(info) > PANEL.minShare * areaOf(pageRect(slide)));
  const panels = large.filter((panel) =>
    infos.some((info) => holds(panel, info) && areaOf(info) < PANEL.maxHeldShare * areaOf(panel)),
  );
  // Of nested panels, such as a group and a card of the same size, only the first one with a fill is used.
  const ranked = panels.toSorted((a, b) => Number(!a.fill) - Number(!b.fill));
  const hosts: NodeInfo[] = [];
  for (const panel of ranked) {
    if (!hosts.some((host) => holds(host, panel) && holds(panel, host))) hosts.push(panel);
  }
  const byHost = groupBy(infos, (info) =>
    bestBy(
      hosts.filter((host) => holds(host, info)),
      (host) => -areaOf(host),
    ),
  );
  return (byHost.get(undefined) ?? [])
    .filter(({ w, h }) => w > MIN_BLOCK_PX && h > MIN_BLOCK_PX)
    .map((info) => ({ ...info, held: byHost.get(info) ?? [] }));
}

function cell(block: Block, largestPx: number, nodes: NodeIndex): string {
  const mark = MEDIA_MARKS[block.type];
  if (mark) return mark;
  const all = [block, ...block.held].flatMap((info) =>
    paragraphsOf(info, nodes).map((each) => ({ ...each, y: info.y })),
  );
  const lead = bestBy(all, ({ px }) => px);
  if (!lead) return block.fill ? `▒ ${colorName(block.fill) ?? block.fill}` : NOTHING;
  const others = all
    .filter((each) => each !== lead)
    .sort((a, b) => a.y - b.y)
    .slice(0, CELL_TEXTS - 1);
  const shown = [paragraphText(lead, emphasis(lead.px / largestPx)), ...others.map((each) => paragraphText(each, ""))];
  const hidden = all.length - shown.length;
  return joinPresent(" ", [block.fill && block.held.length > 0 && "▢", shown.join(" · "), hidden > 0 && `+${hidden}`]);
}

function paragraphsOf(info: NodeInfo, nodes: NodeIndex): ParagraphSummary[] {
  const node = nodes.get(info.id);
  const own = node ? paragraphs(node) : [];
  return own.length > 0 || !hasText(info)
    ? own
    : [{ text: info.text, px: info.fontSizePx ?? 0, color: info.textColor }];
}

function emphasis(shareOfLargest: number): string {
  if (shareOfLargest >= 0.9) return "**";
  return shareOfLargest >= 0.5 ? "*" : "";
}

function paragraphText({ text, px, color }: ParagraphSummary, stars: string): string {
  const name = colorName(color);
  const words = shortened(text.trim().replace(/\s*\n\s*/g, " "), CLIP);
  return `${stars}${words}${stars} \`${joinPresent(" ", [`${roundTo(px, 1)}px`, name !== "near-black" && name])}\``;
}
