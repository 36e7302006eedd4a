/**
 * Divides the width of a table among its columns after some were added or removed. The table keeps its width, and text
 * on a single line stays there.
 */
import { clamp, groupBy, maxOf, minOf, sumOf } from "../../../../shared/index.ts";
import { unwrappedLines } from "../../../analysis/index.ts";
import type { SlideModel } from "../../../file/index.ts";
import type { OpRecord } from "../../../ops/index.ts";
import type { RenderSlide, RenderTableCell, TableRenderNode } from "../../../render/index.ts";
import { type ChangedTable, changedTables, columnSources, columnTexts, tableNode } from "./changed-tables.ts";

/** Other programs measure text slightly differently. */
const SLACK = 1.03;
/** If the program itself has narrowed columns, their factors differ by less than this. */
const TOLERANCE = 0.01;
const PRECISION_PX = 0.1;
/** Chinese and Japanese text can wrap anywhere. */
const WORD_END = /\s+|(?=[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}])/u;
/** The gap to what is beside the table, as a share of the page's width. */
const GAP = 0.02;

interface RegroupedTable extends ChangedTable {
  /** The index of the old column for each column. Undefined for new columns, and for those that were empty. */
  readonly sources: readonly (number | undefined)[];
}

/** The tables whose columns have changed, unless the edit has set their widths as well. */
export function regroupedTables(slide: SlideModel, previous: SlideModel): RegroupedTable[] {
  return changedTables(slide, previous).flatMap((changed) => {
    const { table, before } = changed;
    const [old, now] = [columnTexts(before), columnTexts(table)];
    const sources = columnSources(changed).map((source, col) =>
      source !== undefined && now[col] && !old[source] ? undefined : source,
    );
    const isSame = sources.length === before.colWidths.length && !sources.includes(undefined);
    const factors = sources.flatMap((source, col) =>
      source === undefined ? [] : (table.colWidths[col] ?? 0) / (before.colWidths[source] || 1),
    );
    const areOwn = maxOf(factors, 0) - minOf(factors, Number.POSITIVE_INFINITY) > TOLERANCE;
    return isSame || areOwn || factors.length === 0 ? [] : { table, before, sources };
  });
}

export function columnWidthOps(
  tables: readonly RegroupedTable[],
  slideIndex: number,
  drawn: RenderSlide,
  drawnBefore: RenderSlide,
): OpRecord[] {
  return tables.flatMap(({ table, before, sources }) => {
    const [now, earlier] = [tableNode(drawn, table), tableNode(drawnBefore, before)];
    const emuPerPx = sumOf(before.colWidths) / (earlier?.gridX.at(-1) || 1);
    if (!now || !earlier) return [];
    const needs = sources.map((source, col) => needOf(now, col, earlier, source));
    const oldWidth = earlier.gridX.at(-1) ?? 0;
    const width = clamp(
      sumOf(needs.map(({ least }) => least)),
      oldWidth,
      Math.max(oldWidth, roomFor(earlier, drawnBefore)),
    );
    const target = { slide: slideIndex, el: table.id };
    const old = sources.map((source) => (source === undefined ? undefined : widthOf(earlier, source)));
    const widths = inEqualParts(shared(needs, old, width), needs, old);
    const ops = widths.map((px, col) => ({ op: "setTableColWidth", target, col, wEmu: Math.round(px * emuPerPx) }));
    // A table that is written from the right is extended to the left, but a new column extends it to the right.
    const [{ offset }, cx] = [before.transform, sumOf(ops.map(({ wEmu }) => wEmu))];
    const right = { ...table.transform.offset, x: offset.x + offset.cx - cx, cx };
    return table.rtl ? [...ops, { op: "setTransform", target, box: right }] : ops;
  });
}

function widthOf({ gridX }: TableRenderNode, col: number): number {
  return (gridX[col + 1] ?? 0) - (gridX[col] ?? 0);
}

/** In pixels. */
interface Need {
  /** The minimum width at which the texts have no more lines than before, and new texts have one line. */
  readonly least: number;
  /** The width of the longest word. */
  readonly word: number;
}

function needOf(now: TableRenderNode, col: number, earlier: TableRenderNode, source: number | undefined): Need {
  const cellsIn = ({ cells }: TableRenderNode, at: number) => cells.filter((cell) => cell.col === at && !cell.gridSpan);
  const before = new Map(
    (source === undefined ? [] : cellsIn(earlier, source)).map((cell) => [wordsIn(cell), neededWidth(cell, true)]),
  );
  const cells = cellsIn(now, col);
  const widest = (measure: (cell: RenderTableCell) => number) => maxOf(cells.map(measure), 0);
  return { least: widest((cell) => before.get(wordsIn(cell)) ?? neededWidth(cell)), word: widest(longestWord) };
}

function longestWord({ text }: RenderTableCell): number {
  if (!text) return 0;
  const widths = unwrappedLines(text.lines)
    .flat()
    .map((run) => {
      const longest = maxOf(
        run.text.split(WORD_END).map(({ length }) => length),
        1,
      );
      return (run.widthPx * longest) / Math.max(1, run.text.length);
    });
  return SLACK * maxOf(widths, 0) + text.insets.l + text.insets.r;
}

function wordsIn({ text }: RenderTableCell): string {
  return unwrappedLines(text?.lines ?? [])
    .flat()
    .map((run) => run.text)
    .join("")
    .replace(/\s/g, "");
}

/** The width of a cell with each paragraph on one line, or in the lines that it has. */
function neededWidth({ text }: RenderTableCell, isWrapped = false): number {
  if (!text) return 0;
  const lines = isWrapped ? text.lines.map(({ runs }) => runs) : unwrappedLines(text.lines);
  const lengths = lines.map((words) => sumOf(words.map(({ widthPx }) => widthPx)));
  return SLACK * maxOf(lengths, 0) + text.insets.l + text.insets.r;
}

/**
 * The maximum width of a table. It leaves a gap to the elements on the right, and the same margin on the right of the
 * page as on the left.
 */
function roomFor({ box, sourceId }: TableRenderNode, { nodes, widthPx }: RenderSlide): number {
  const beside = nodes.filter(
    (node) =>
      node.sourceId !== sourceId &&
      !node.decoration &&
      node.box.x >= box.x + box.w &&
      node.box.y < box.y + box.h &&
      node.box.y + node.box.h > box.y,
  );
  const margin = minOf(
    nodes.flatMap((node) => (node.decoration ? [] : Math.max(0, node.box.x))),
    box.x,
  );
  const end = minOf(
    beside.map((node) => node.box.x - GAP * widthPx),
    widthPx - margin,
  );
  return end - box.x;
}

/** Keeps columns equally wide that were so, if their texts fit. New columns are as wide as most of the others. */
function inEqualParts(
  widths: readonly number[],
  needs: readonly Need[],
  old: readonly (number | undefined)[],
): readonly number[] {
  const byWidth = groupBy([...old.keys()], (col) => Math.round(old[col] ?? 0));
  const added = byWidth.get(0) ?? [];
  const [equal = []] = [...byWidth.values()].filter((cols) => cols !== added).sort((a, b) => b.length - a.length);
  const cols = [...equal, ...added];
  const part = sumOf(cols.map((col) => widths[col] ?? 0)) / cols.length;
  const fits = equal.length > 1 && cols.every((col) => (needs[col]?.least ?? 0) <= part);
  return fits ? widths.map((width, col) => (cols.includes(col) ? part : width)) : widths;
}

/**
 * Gives each column the width that it needs. The remaining width is divided in the same way as before. If there isn't
 * enough, the widest columns become narrower, since their texts can wrap best, but no word is broken.
 */
function shared(needs: readonly Need[], old: readonly (number | undefined)[], width: number): number[] {
  const spare = width - sumOf(needs.map(({ least }) => least));
  if (spare < 0) {
    const limitedTo = (most: number) => needs.map(({ least, word }) => Math.max(word, Math.min(least, most)));
    let [low, high] = [0, width];
    while (high - low > PRECISION_PX) {
      const middle = (low + high) / 2;
      if (sumOf(limitedTo(middle)) > width) high = middle;
      else low = middle;
    }
    return limitedTo(low);
  }
  const spares = needs.map(({ least }, col) => {
    const before = old[col];
    return before === undefined ? undefined : Math.max(0, before - least);
  });
  const usual = minOf(
    spares.flatMap((px) => px ?? []),
    width,
  );
  const weights = spares.map((px) => 1 + (px ?? usual));
  return needs.map(({ least }, col) => least + (spare * (weights[col] ?? 0)) / sumOf(weights));
}
