/**
 * Extends the last range of SUMIF and AVERAGEIF, which always has the size of the first one: SUMIF(A1:A9,"x",B1) adds
 * up cells of B1:B9.
 */
import { parseArea } from "../../shared/workbook/index.ts";
import { cornersOf, cornersText } from "./tokens.ts";

const CALL = /(?<![\p{L}\p{N}_.])(?:SUM|AVERAGE)IF\(/giu;
const QUOTED = /'(?:[^']|'')*'|"(?:[^"]|"")*"/g;
const REFERENCE = /^\s*((?:'(?:[^']|'')*'|[^'!()]*)!)?(\$?[A-Z]*\$?\d*(?::\$?[A-Z]*\$?\d*)?)\s*$/i;

type Span = readonly [start: number, end: number];

/** The positions of a call's arguments. `start` is right after its opening bracket. */
function argumentsFrom(code: string, start: number): Span[] {
  const found: Span[] = [];
  let depth = 0;
  let from = start;
  for (let at = start; at < code.length; at++) {
    const sign = code[at];
    if (sign === "(" || sign === "{") depth++;
    else if (sign === ")" || sign === "}") depth--;
    if (depth > 0 || (depth === 0 && sign !== ",")) continue;
    found.push([from, at]);
    if (depth < 0) break;
    from = at + 1;
  }
  return found;
}

/** The last range with its full size. Undefined if it already has that, or if the size can't be determined. */
function sumRange(first: string, last: string): string | undefined {
  const [, , tested = ""] = REFERENCE.exec(first) ?? [];
  const [, sheet = "", summed = ""] = REFERENCE.exec(last) ?? [];
  const [area, own, [start]] = [parseArea(tested), parseArea(summed), cornersOf(summed)];
  const [from, to = from] = cornersOf(tested);
  if (!area || !own || !from || !to || start?.row === undefined || start.column === undefined) return undefined;
  // The size can depend on the row, as in SUMIF(A$1:A9,"x",B1).
  if (from.fixedRow !== to.fixedRow || from.fixedColumn !== to.fixedColumn) return undefined;
  const [rows, columns] = [area.endRow - area.startRow, area.endColumn - area.startColumn];
  const [isWholeColumn, isWholeRow] = [from.row === undefined, from.column === undefined];
  const isAlike = rows === own.endRow - own.startRow && columns === own.endColumn - own.startColumn;
  if (isAlike || isWholeRow || (isWholeColumn && start.row > 0)) return undefined;
  const corner = isWholeColumn ? { ...start, row: undefined } : start;
  const end = {
    ...corner,
    row: corner.row === undefined ? undefined : corner.row + rows,
    column: start.column + columns,
  };
  return sheet + cornersText([corner, end]);
}

export function spellOutSumRanges(formula: string): string {
  if (formula.search(CALL) < 0) return formula;
  const code = formula.replace(QUOTED, (text) => "_".repeat(text.length));
  let spelledOut = "";
  let from = 0;
  const spans = [...code.matchAll(CALL)].flatMap((call) => {
    const [first, , last] = argumentsFrom(code, call.index + call[0].length);
    const range = first && last && sumRange(formula.slice(...first), formula.slice(...last));
    return range ? [{ at: last, range }] : [];
  });
  for (const { at, range } of spans.sort((one, other) => one.at[0] - other.at[0])) {
    spelledOut += formula.slice(from, at[0]) + range;
    from = at[1];
  }
  return spelledOut + formula.slice(from);
}
