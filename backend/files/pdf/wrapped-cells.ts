/** Tables without rules, as those of signatures: what goes on in the next line of its cell isn't cut by the cell beside it. */
import { columnsOf, isCellGap, isWide, LETTER_WIDTH, type Line, textOf } from "./lines.ts";
import type { Run } from "./runs.ts";

/** All in heights of a letter. */
const ALIGNED = 0.3;
const MAX_LEADING = 2.2;
/** The margins between two cells, and what letters are narrower than usual. */
const MARGINS = 1.3;
const CUT = 0.6;
/** Numbers and headings aren't broken. */
const MIN_WIDTH = 6;

const SENTENCE_END = /[。；：！？.;:!?]$|\.{4}\s*\d+$/;
/** Of the next clause. */
const LABEL = /^(?:[\d(（①-⑳]|第.{1,4}[条章款]|Article|Clause|Section)/;

/** One of the row that is being read. */
interface Cell {
  readonly runs: readonly Run[];
  /** Of its last line so far. */
  readonly last: Line;
  /** Where the next cell begins. */
  readonly end: number;
}

/** A line of which each piece goes on with a full cell above it becomes part of those. */
export function withWholeCells(lines: readonly Line[]): Line[] {
  const rows: Line[] = [];
  const edge = Math.max(...lines.map(({ right }) => right));
  const columns = columnsOf(lines);
  let cells: Cell[] = [];
  for (const line of lines) {
    const pieces = piecesOf(line);
    // Latin words below each other in all cells are another row.
    const mayGoOn = pieces.length < cells.length || pieces.some(({ runs }) => isWide(runs[0]?.text ?? ""));
    const above = pieces.map((piece) => (mayGoOn ? cells.find((cell) => goesOn(cell, piece)) : undefined));
    const row = rows.at(-1);
    if (row && cells.length > 1 && above.every((cell) => cell !== undefined)) {
      cells = cells.map((cell) => {
        const piece = pieces[above.indexOf(cell)];
        return piece ? { ...cell, runs: joined(cell.runs, textOf([piece]).trim()), last: piece } : cell;
      });
      rows[rows.length - 1] = { ...row, runs: cells.flatMap(({ runs }) => runs) };
    } else {
      rows.push(line);
      // A paragraph may have gaps too, as between things to tick, but nothing begins below them.
      const areCells = pieces.every(({ left }, at) => at === 0 || columns.has(Math.round(left)));
      cells = (areCells ? pieces : []).map((piece, at) => ({
        runs: piece.runs,
        last: piece,
        end: pieces[at + 1]?.left ?? edge + piece.size,
      }));
    }
  }
  return rows;
}

/** What is cut off for want of room reaches its neighbour, and doesn't go on. */
function isFull({ last, end }: Cell, needed: number): boolean {
  const room = (end - last.right) / last.size;
  return room > CUT && room < needed + MARGINS;
}

function piecesOf(line: Line): Line[] {
  const starts = line.runs.flatMap((run, at) => (at === 0 || isCellGap(line.runs[at - 1], run) ? [at] : []));
  return starts.map((start, at) => {
    const runs = line.runs.slice(start, starts[at + 1]);
    return { ...line, runs, left: runs[0]?.left ?? 0, right: Math.max(...runs.map(({ right }) => right)) };
  });
}

function goesOn(cell: Cell, next: Line): boolean {
  const { runs, last, end } = cell;
  const [first] = next.runs;
  if (!first || [...runs, ...next.runs].some(({ isBlock, isRightToLeft }) => isBlock || isRightToLeft)) return false;
  const leading = (next.baseline - last.baseline) / last.size;
  const isBelow = Math.abs(next.left - last.left) < ALIGNED * last.size && leading > 0 && leading < MAX_LEADING;
  const [word = ""] = first.text.trim().split(/\s/);
  // Names of files and years below each other are a list.
  if (!isWide(word) && !textOf([last]).trim().includes(" ")) return false;
  const needed = isWide(word) ? 1 : (word.length + 1) * LETTER_WIDTH;
  const isWhole = last.right - last.left < MIN_WIDTH * last.size || !isFull(cell, needed) || next.right > end;
  return isBelow && !isWhole && !(SENTENCE_END.test(runs.at(-1)?.text.trim() ?? "") && LABEL.test(first.text));
}

/** Chinese goes on without a space. */
function joined(runs: readonly Run[], next: string): Run[] {
  return runs.map((run, at) => {
    if (at < runs.length - 1) return run;
    const text = run.text.trimEnd();
    return { ...run, text: text + (isWide(text.at(-1) ?? "") && isWide(next) ? "" : " ") + next };
  });
}
