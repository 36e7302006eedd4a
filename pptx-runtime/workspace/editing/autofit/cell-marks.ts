/** Keeps marks such as traffic lights on the cells of a table on which they were drawn. */
import { EMU_PER_PX, maxOf, minOf } from "../../../../shared/index.ts";
import type { OpRecord } from "../../../ops/index.ts";
import type { PxRect, TableRenderNode } from "../../../render/index.ts";
import {
  type ChangedTable,
  columnSources,
  ranksRows,
  rowSources,
  type TablePage,
  tableNode,
} from "./changed-tables.ts";
import { framingOp, targetOf } from "./fitting-texts.ts";

/** How far marks may reach over the edges of their cells. */
const SLACK_PX = 4;
/** A mark that fills this share of its cells is as large as these, like a frame around a row. */
const FILLS = 0.8;

/** The horizontal or vertical extent of an element or a cell. */
type Reach = readonly [from: number, to: number];

/** The columns or the rows of a table before and after a change. */
interface Axis {
  readonly old: readonly Reach[];
  readonly now: readonly Reach[];
  /** The index of the old column or row for each present one. Undefined for new ones. */
  readonly sources: readonly (number | undefined)[];
}

/** Tells whether an element is on a single cell of a table. */
export function isOnCell(rect: PxRect, table: TableRenderNode): boolean {
  const [across, down] = reachesOf(rect);
  return tracksBehind(columnsOf(table), across).length === 1 && tracksBehind(rowsOf(table), down).length === 1;
}

/**
 * The ops that move or remove the marks. Marks that the edit has placed are on the cells as they were after it, and all
 * others on the cells as they were before. If a row or column was removed, so are its marks.
 */
export function markOps(changed: ChangedTable, page: TablePage): OpRecord[] {
  const { slide, index, draw, drawBefore, drawSent, isSent } = page;
  const drawn = draw();
  const [now, sent] = [tableNode(drawn, changed.table), tableNode(drawSent(), changed.table)];
  const earlier = tableNode(drawBefore(), changed.before);
  if (!now || !sent || !earlier) return [];
  const kept = {
    columns: { old: columnsOf(earlier), now: columnsOf(now), sources: columnSources(changed) },
    rows: { old: rowsOf(earlier), now: rowsOf(now), sources: rowSources(changed) },
  };
  const placed = {
    columns: { old: columnsOf(sent), now: columnsOf(now), sources: [...columnsOf(now).keys()] },
    rows: { old: rowsOf(sent), now: rowsOf(now), sources: [...rowsOf(now).keys()] },
  };
  const emu = (px: number) => Math.round((px * EMU_PER_PX) / drawn.scale);
  return slide.elements.flatMap((element): OpRecord | OpRecord[] => {
    const box = drawn.nodes.find(({ sourceId, decoration }) => sourceId === element.id && !decoration)?.box;
    const isPlaced = isSent(element);
    if (!box || element === changed.table || (isPlaced && !isOnCell(box, sent))) return [];
    const [across, down] = reachesOf(box);
    const { columns } = isPlaced ? placed : kept;
    // Sorting the rows leaves marks on their ranks in place, such as medals.
    const isOnRank = !isPlaced && tracksBehind(columns.old, across).every((col) => ranksRows(changed, col));
    const rows = isOnRank ? { ...kept.rows, sources: [...kept.rows.now.keys()] } : (isPlaced ? placed : kept).rows;
    if (tracksBehind(columns.old, across).length === 0 || tracksBehind(rows.old, down).length === 0) return [];
    const [x, y] = [movedReach(across, columns), movedReach(down, rows)];
    if (!x || !y) return { op: "deleteElement", target: targetOf({ element }, index) };
    const [right, low] = [emu(x[0] - box.x), emu(y[0] - box.y)];
    const [wider, higher] = [emu(x[1] - x[0] - box.w), emu(y[1] - y[0] - box.h)];
    if (!right && !low && !wider && !higher) return [];
    const { offset } = element.transform;
    const place = { x: offset.x + right, y: offset.y + low, cx: offset.cx + wider, cy: offset.cy + higher };
    return framingOp({ element }, index, place);
  });
}

function reachesOf({ x, y, w, h }: PxRect): [across: Reach, down: Reach] {
  return [
    [x, x + w],
    [y, y + h],
  ];
}

function columnsOf({ box, gridX, rtl }: TableRenderNode): Reach[] {
  const width = gridX.at(-1) ?? 0;
  return gridX.slice(1).map((end, col) => {
    const start = gridX[col] ?? 0;
    return rtl ? [box.x + width - end, box.x + width - start] : [box.x + start, box.x + end];
  });
}

function rowsOf({ box, gridY }: TableRenderNode): Reach[] {
  return gridY.slice(1).map((end, row) => [box.y + (gridY[row] ?? 0), box.y + end]);
}

/** The indexes of the columns or rows on which an element is. Empty if it extends beyond the table. */
function tracksBehind(tracks: readonly Reach[], [from, to]: Reach): number[] {
  const [first, last] = union(tracks);
  if (from < first - SLACK_PX || to > last + SLACK_PX) return [];
  const slack = Math.min(SLACK_PX, (to - from) / 4);
  return [...tracks.keys()].filter((at) => {
    const [start, end] = tracks[at] ?? [0, 0];
    return start < to - slack && end > from + slack;
  });
}

/** The new extent of a mark. Undefined if its columns or rows were removed. */
function movedReach([from, to]: Reach, { old, now, sources }: Axis): Reach | undefined {
  const borne = tracksBehind(old, [from, to]);
  const successors = now.filter((_, at) => borne.includes(sources[at] ?? -1));
  if (successors.length === 0) return undefined;
  const [start, end] = union(old.filter((_, at) => borne.includes(at)));
  const [newStart, newEnd] = union(successors);
  const [before, after, size] = [from - start, end - to, to - from];
  if (borne.length > 1 || size > FILLS * (end - start)) return [newStart + before, newEnd - after];
  // The mark keeps its distance from the middle or from the nearer side, wherever it was drawn.
  const isCentred = Math.abs(before - after) / 2 < Math.min(before, after);
  const middle = (newStart + newEnd + before - after) / 2;
  const first = isCentred ? middle - size / 2 : before < after ? newStart + before : newEnd - after - size;
  return [first, first + size];
}

function union(tracks: readonly Reach[]): Reach {
  const [starts, ends] = [tracks.map(([start]) => start), tracks.map(([, end]) => end)];
  return [minOf(starts, Number.POSITIVE_INFINITY), maxOf(ends, Number.NEGATIVE_INFINITY)];
}
