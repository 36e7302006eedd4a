/**
 * Makes room for tables that have grown. First, they use the free space below them. Then the elements below move down
 * as far as possible. Only after that, the rows become lower.
 */
import { clamp, EMU_PER_PX, maxOf, minOf, sumOf } from "../../../../shared/index.ts";
import { bottomOf, rightOf } from "../../../analysis/index.ts";
import {
  isFooterType,
  isShapeElement,
  type SlideElement,
  type SlideModel,
  type TableElement,
} from "../../../file/index.ts";
import type { OpRecord } from "../../../ops/index.ts";
import type { PxRect, RenderNode } from "../../../render/index.ts";
import { isShapeNode, textFrameBounds } from "../../../text-fit/portable.ts";
import { isOnCell } from "./cell-marks.ts";
import { type ChangedTable, type TablePage, tableNode } from "./changed-tables.ts";
import { framingOp } from "./fitting-texts.ts";

/** The gap to what is below, in shares of the page's height: the smallest one, and the largest that is kept. */
const GAP = { least: 0.02, kept: 0.06 };
/** The margin at the foot of the page, as a share of its height. */
const MARGIN = 0.03;
/** An element belongs to the deck if it is in the same place on this many other pages. */
const FIXTURE_PAGES = 2;
const TOLERANCE_PX = 2;

/** Elements below a table that are beside each other. */
interface Band {
  readonly top: number;
  readonly bottom: number;
  readonly elements: readonly SlideElement[];
  readonly isFixed: boolean;
  /** Whether the edit has placed these elements. Their distance from the table is then intentional. */
  readonly isSent: boolean;
}

export function roomOps({ table, before }: ChangedTable, page: TablePage): OpRecord[] {
  const drawn = page.draw();
  const [now, earlier] = [tableNode(drawn, table), tableNode(page.drawBefore(), before)];
  // If the edit has set the heights, they are intentional.
  const isResized =
    table.rowHeights.length === before.rowHeights.length && sumOf(table.rowHeights) !== sumOf(before.rowHeights);
  if (!now || !earlier || isResized) return [];
  const [height, oldHeight] = [now.gridY.at(-1) ?? 0, earlier.gridY.at(-1) ?? 0];
  const growth = height - oldHeight;
  if (growth < TOLERANCE_PX) return [];

  const end = earlier.box.y + oldHeight;
  const bands = bandsBelow(table, { ...earlier.box, h: oldHeight }, page, (rect) => isOnCell(rect, now));
  const gaps = bands.map(({ top }, at) => Math.max(0, top - (bands[at - 1]?.bottom ?? end)));
  /** The part of the gap above a band that can be used. */
  const spare = (at: number, share: number) =>
    Math.max(0, (gaps[at] ?? 0) - (bands[at]?.isSent ? 0 : share * drawn.heightPx));
  /** The distance by which each band can move down. */
  const rooms = bands.map(() => 0);
  for (const at of [...bands.keys()].reverse())
    if (!bands[at]?.isFixed) rooms[at] = spare(at + 1, GAP.least) + (rooms[at + 1] ?? 0);
  let shift = growth;
  const moves = bands.flatMap(({ elements }, at) => {
    shift = clamp(shift - spare(at, GAP.kept), 0, rooms[at] ?? 0);
    const down = Math.round((shift * EMU_PER_PX) / drawn.scale);
    return elements.flatMap((element) => {
      const { offset } = element.transform;
      return down > 0 ? framingOp({ element }, page.index, { ...offset, y: offset.y + down }) : [];
    });
  });
  const available = oldHeight + spare(0, GAP.least) + (rooms[0] ?? 0);
  return [...moves, ...(height > available ? lowerRowOps(table, now.gridY, available, page) : [])];
}

/**
 * The elements below a table, from top to bottom. The last band is the bottom margin of the page, or the end of the
 * panel that contains the table.
 */
function bandsBelow(table: TableElement, area: PxRect, page: TablePage, isMark: (rect: PxRect) => boolean): Band[] {
  const drawn = page.draw();
  const end = bottomOf(area);
  const things = drawn.nodes.flatMap((node) => {
    const seen = node.sourceId === table.id ? undefined : seenRect(node);
    const element = node.decoration ? undefined : page.slide.elements.find(({ id }) => id === node.sourceId);
    const isSent = element !== undefined && page.isSent(element);
    return seen ? [{ seen, element, isSent, isFixed: !element || isFixture(element, page.others) }] : [];
  });
  const holders = things.filter(
    ({ seen }) =>
      seen.y <= area.y && bottomOf(seen) > end + TOLERANCE_PX && seen.x <= area.x && rightOf(seen) >= rightOf(area),
  );
  const foot = minOf(
    holders.map(({ seen }) => bottomOf(seen)),
    (1 - MARGIN) * drawn.heightPx,
  );
  const isInTheWay = ({ x, w }: PxRect) => x < rightOf(area) && x + w > area.x;
  const below = things
    .filter(({ seen }) => seen.y >= end - TOLERANCE_PX && seen.y < foot)
    .filter(({ seen, isSent, isFixed }) => !(isSent && isMark(seen)) && !(isFixed && !isInTheWay(seen)))
    .sort((a, b) => a.seen.y - b.seen.y);
  const levels: (typeof below)[] = [];
  for (const thing of below) {
    const level = levels.at(-1);
    if (level?.some(({ seen }) => bottomOf(seen) > thing.seen.y)) level.push(thing);
    else levels.push([thing]);
  }
  const bands = levels
    .filter((level) => level.some(({ seen }) => isInTheWay(seen)))
    .map((level) => ({
      top: level[0]?.seen.y ?? end,
      bottom: maxOf(
        level.map(({ seen }) => bottomOf(seen)),
        end,
      ),
      elements: level.flatMap(({ element }) => element ?? []),
      isFixed: level.some(({ isFixed }) => isFixed),
      isSent: level.some(({ isSent }) => isSent),
    }));
  return [...bands, { top: foot, bottom: foot, elements: [], isFixed: true, isSent: false }];
}

/** The visible area of a node. For plain text, these are only its lines. */
function seenRect(node: RenderNode): PxRect | undefined {
  const isPlain = isShapeNode(node) && node.fill.kind === "none" && !node.stroke;
  return isPlain && node.text ? textFrameBounds(node) : node.box;
}

/** Tells whether an element belongs to the deck, such as a page number. It is in the same place on other pages. */
function isFixture(element: SlideElement, others: readonly SlideModel[]): boolean {
  if (isShapeElement(element) && isFooterType(element.placeholder)) return true;
  const { x, y, cx, cy } = element.transform.offset;
  const isThere = ({ transform: { offset } }: SlideElement) =>
    offset.x === x && offset.y === y && offset.cx === cx && offset.cy === cy;
  return others.filter(({ elements }) => elements.some(isThere)).length >= FIXTURE_PAGES;
}

/** Lowers rows by the space that their texts leave free, all by the same share of it. */
function lowerRowOps(table: TableElement, gridY: readonly number[], height: number, page: TablePage): OpRecord[] {
  const { slide, index, draw } = page;
  const flat = { ...table, rowHeights: table.rowHeights.map(() => 1) };
  const drawn = draw({ ...slide, elements: slide.elements.map((element) => (element === table ? flat : element)) });
  const heightsIn = (edges: readonly number[] = []) => edges.slice(1).map((edge, row) => edge - (edges[row] ?? 0));
  const [heights, needed] = [heightsIn(gridY), heightsIn(tableNode(drawn, table)?.gridY)];
  const [full, least] = [sumOf(heights), sumOf(needed)];
  const share = clamp((height - least) / Math.max(1, full - least), 0, 1);
  return heights.map((px, row) => {
    const low = needed[row] ?? px;
    const hEmu = Math.floor(((low + share * (px - low)) * EMU_PER_PX) / drawn.scale);
    return { op: "setTableRowHeight", target: { slide: index, el: table.id }, row, hEmu };
  });
}
