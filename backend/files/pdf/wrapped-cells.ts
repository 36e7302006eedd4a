/**
 * Joins the wrapped lines of each cell in tables without ruling lines, such as the parties that sign a contract. Read
 * line by line, the cells' texts would interrupt each other.
 */
import { isAmount } from "./figures.ts";
import { cellsOf, columnsOf, continuesAsWord, isGap, isWide, type Line, neededRoom, textOf } from "./lines.ts";
import type { Run } from "./runs.ts";

/** Lengths in this file are in em, that is, multiples of the font size. */
const ALIGNED = 0.3;
const MAX_LEADING = 2.2;
/**
 * The usual margins between two cells, including a tolerance for narrow letters, and the minimum gap after a text that
 * wasn't clipped.
 */
const MARGINS = 1.3;
const MIN_ROOM = 0.6;
/** The minimum width of a text that wraps. Narrower texts are numbers and headings. */
const MIN_WIDTH = 6;
/**
 * The minimum gaps between two cells, for positions where other lines have a cell as well, and for all others. Cells
 * with narrow margins are hardly further apart than words.
 */
const MIN_GAP = 0.2;
const MAX_SPACE = 0.5;
/** The minimum number of texts below each other that show how wide a column is. */
const MIN_COLUMN = 3;

const SENTENCE_END = /[。；：！？.;:!?]$|\.{4}\s*\d+$/;
/** Matches the beginning of a new clause. */
const LABEL = /^(?:[\d(（①-⑳]|第.{1,4}[条章款]|Article|Clause|Section)/;

const HAN = /\p{Script=Han}/u;

/** A cell of the row that is being read. */
interface Cell {
  readonly runs: readonly Run[];
  /** The line of the page that was added to the cell last. */
  readonly last: Line;
  /** The left edge of the next cell. */
  readonly end: number;
}

/** Adds a line to the row above if each of its texts continues a cell that had no room for the next word. */
export function withWholeCells(lines: readonly Line[]): Line[] {
  const rows: Line[] = [];
  const columns = columnsOf(lines, MIN_GAP);
  const all = lines.map((line) => piecesOf(line, columns));
  const placed = all.flatMap((line) => line.slice(1));
  const edge = Math.max(...lines.map(({ right }) => right));
  /**
   * The right edge of a cell in the last column. It is that of the column's longest text, since paragraphs above the
   * table may be wider.
   */
  const endOf = (piece: Line) => {
    const below = all.flat().filter(({ left }) => Math.abs(left - piece.left) < ALIGNED * piece.size);
    return below.length < MIN_COLUMN ? edge : Math.max(...below.map(({ right }) => right));
  };
  let cells: Cell[] = [];
  for (const [at, line] of lines.entries()) {
    const pieces = all[at] ?? [];
    // A line with amounts is a new row. If it was joined to a row with a longer name, the amounts could end up below
    // other headings.
    if (pieces.slice(1).some((piece) => isAmount(textOf([piece])))) {
      rows.push(line);
      cells = [];
      continue;
    }
    // If a line has a text in every cell, and all of them are Latin, it is taken for a new row.
    const mayGoOn = pieces.length < cells.length || pieces.some(({ runs }) => runs.some(({ text }) => HAN.test(text)));
    const above = pieces.map((piece) => (mayGoOn ? cells.find((cell) => goesOn(cell, piece)) : undefined));
    const row = rows.at(-1);
    const isWrapped = cells.length > 1 && above.every((cell) => cell !== undefined);
    if (row && isWrapped && !hasEmptyCell(row, above[0], placed)) {
      cells = cells.map((cell) => {
        const piece = pieces[above.indexOf(cell)];
        return piece ? { ...cell, runs: joined(cell.runs, textOf([piece]).trim()), last: piece } : cell;
      });
      rows[rows.length - 1] = { ...row, runs: cells.flatMap(({ runs }) => runs), isJoined: true };
    } else {
      rows.push(line);
      // Paragraphs can have gaps as well, for instance between options to tick, but no other text is aligned with them.
      const areCells = pieces.every(({ left }, place) => place === 0 || columns.has(Math.round(left)));
      cells = (areCells ? pieces : []).map((piece, place) => ({
        runs: piece.runs,
        last: piece,
        end: pieces[place + 1]?.left ?? endOf(piece) + piece.size,
      }));
    }
  }
  return rows;
}

/**
 * Whether a cell of the row is empty, to the right of the one that continues. The texts after it must then stay below
 * their headings, but a longer text would move them. Only their positions distinguish money paid out from money paid
 * in, for example.
 */
function hasEmptyCell(row: Line, wrapped: Cell | undefined, placed: readonly Line[]): boolean {
  const after = wrapped?.last.left ?? row.left;
  return placed.some(
    ({ left, right }) => left > after && row.runs.every((cell) => right < cell.left || cell.right < left),
  );
}

/**
 * Whether a cell had no room for the next word, which needs `needed`. If the text reaches the next cell, it was clipped
 * instead, and doesn't continue.
 */
function isFull({ last, end }: Cell, needed: number): boolean {
  const room = (end - last.right) / last.size;
  return room > MIN_ROOM && room < needed + MARGINS;
}

function piecesOf(line: Line, columns: ReadonlySet<number>): Line[] {
  // A blank that was filled in isn't a gap between cells.
  const isStart = (before: Run | undefined, run: Run) =>
    isGap(before, run, columns.has(Math.round(run.left)) ? MIN_GAP : MAX_SPACE) &&
    (before?.reach?.to ?? 0) < run.left - MIN_GAP * run.size;
  return cellsOf(line.runs, isStart).map((runs) => {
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
  // Single words below each other, such as file names or years, are a list.
  if (!isWide(word) && !textOf([last]).trim().includes(" ")) return false;
  const needed = neededRoom(first.text);
  const isWhole = last.right - last.left < MIN_WIDTH * last.size || !isFull(cell, needed) || next.right > end;
  return isBelow && !isWhole && !(SENTENCE_END.test(runs.at(-1)?.text.trim() ?? "") && LABEL.test(first.text));
}

/** Adds a text to the last run, with a space unless both are Chinese or a word continues. */
function joined(runs: readonly Run[], next: string): Run[] {
  return runs.map((run, at) => {
    if (at < runs.length - 1) return run;
    const text = run.text.trimEnd();
    const goesOn = continuesAsWord(text, next) || (isWide(text.at(-1) ?? "") && isWide(next));
    return { ...run, text: text + (goesOn ? "" : " ") + next };
  });
}
