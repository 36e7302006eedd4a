/**
 * Moves headings above their figures if these are on the other side of a wide column. In the text, which has no ruling
 * lines, such a figure would seem to belong to the next heading, which is nearer.
 */
import { isAmount } from "./figures.ts";
import { cellsOf, hasCells, type Line } from "./lines.ts";
import type { Run } from "./runs.ts";

/** In em: the tolerance for texts that begin at the same position, and the minimum gap between two headings. */
const ALIGNED = 0.3;
const MIN_GAP = 1.1;
const MAX_HEADING_LINES = 3;

/** The figures between the left edge of a heading and that of the next heading. */
interface Column {
  readonly left: number;
  readonly figures: readonly Run[];
}

export function withNearHeadings(lines: readonly Line[]): readonly Line[] {
  const written = [...lines];
  for (const [at, line] of lines.entries()) {
    if (!hasCells(line) || hasFigures(line) || isRow(lines, at)) continue;
    const far = columnsBelow(line, lines.slice(at + 1)).filter(({ left, figures }) => {
      const heading = cellsOf(line.runs).find((cell) => cell[0]?.left === left) ?? [];
      return figures.some((figure) => endOf(heading) < figure.left);
    });
    // Headings may have several lines, and there may be other headings above them. All of these are moved.
    for (let top = at; far.length > 0 && top > at - MAX_HEADING_LINES; top--) {
      const heading = written[top];
      if (!heading || hasFigures(heading)) break;
      written[top] = moved(heading, far);
    }
  }
  return written;
}

/** Whether a line without figures is a row of the table above it, since the next line isn't any closer. */
function isRow(lines: readonly Line[], at: number): boolean {
  const [above, line, below] = [lines[at - 1], lines[at], lines[at + 1]];
  if (!above || !line || !hasCells(above) || !hasFigures(above)) return false;
  const distance = line.baseline - above.baseline;
  return !below || distance < below.baseline - line.baseline + ALIGNED * line.size;
}

/** The figures below each heading of a line. Empty if the figures could also belong to the next heading. */
function columnsBelow(heading: Line, below: readonly Line[]): readonly Column[] {
  const starts = cellsOf(heading.runs).map(([first]) => first?.left ?? 0);
  const inside: Run[][] = [[], ...starts.map(() => [])];
  let isBelowFigures = false;
  for (const line of below) {
    const isCrossing = ({ left, right, isBlock, isRightToLeft, size }: Run) =>
      isBlock || isRightToLeft || starts.some((x) => left + ALIGNED * size < x && x < right - ALIGNED * size);
    if (line.runs.some(isCrossing) || (isBelowFigures && hasCells(line) && !hasFigures(line))) break;
    isBelowFigures ||= hasFigures(line);
    for (const run of line.runs) inside[starts.findLastIndex((x) => x < run.left + ALIGNED * run.size) + 1]?.push(run);
  }
  const [before = [], ...columns] = inside;
  const areClear = columns.every((runs) => runs.every(isFigure) || !runs.some(isFigure));
  const isAlone = (runs: readonly Run[]) => new Set(runs.map(({ baseline }) => baseline)).size === runs.length;
  const figures = columns.filter((runs) => runs.some(isFigure));
  // Text to the left of the first heading may belong to it. Then the figures below a heading may belong to the next
  // one.
  const isShifted = before.some(isFigure) || (before.length > 0 && figures.length < columns.length);
  if (!areClear || isShifted || !figures.every(isAlone)) return [];
  return columns.flatMap((runs, at) => (figures.includes(runs) ? [{ left: starts[at] ?? 0, figures: runs }] : []));
}

function moved(line: Line, columns: readonly Column[]): Line {
  const cells = cellsOf(line.runs);
  const runs = cells.flatMap((cell, at) => {
    const [first] = cell;
    const column = first && columns.find(({ left }) => Math.abs(left - first.left) < ALIGNED * first.size);
    const next = (cells[at + 1]?.[0]?.left ?? Number.POSITIVE_INFINITY) - MIN_GAP * line.size;
    const offset = column ? Math.max(0, Math.min(endOf(column.figures), next) - endOf(cell)) : 0;
    return cell.map((run) => ({ ...run, left: run.left + offset, right: run.right + offset }));
  });
  return { ...line, runs, left: Math.min(...runs.map(({ left }) => left)), right: endOf(runs) };
}

function endOf(runs: readonly Run[]): number {
  return Math.max(...runs.map(({ right }) => right));
}

function hasFigures({ runs }: Line): boolean {
  return runs.some(isFigure);
}

/** Whether a text is a figure, or a dash in place of one. */
function isFigure({ text }: Run): boolean {
  return isAmount(text) || /^[-–—]+$/.test(text.trim());
}
