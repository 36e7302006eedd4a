/** Adjusts many formulas after rows and columns have moved. */
import { getOrCreate } from "../../shared/index.ts";
import { type ShiftsOf, shiftBody, shiftFormula } from "./rewrite.ts";
import { type Interval, LAST_INDEX, type Shift, shiftInterval } from "./shifts.ts";
import { cornersOf, qualifierOf, rewriteReferences } from "./tokens.ts";

/** The parts of a formula without the numbers of the rows that it refers to. */
interface Pattern {
  readonly references: readonly {
    /** The texts before the number of each row in the formula. */
    readonly texts: readonly string[];
    readonly shifts: readonly Shift[];
  }[];
  readonly end: string;
}

/** Matches the text before a row number, which ends with a column. */
const AFTER_COLUMN = /(?:^|[^\p{L}\p{N}_.])\$?[A-Z]{1,3}\$?$/u;
const ROW_NUMBER = /^[1-9]\d{0,5}$/;
/** Row numbers that serve as placeholders. No real formula uses them. */
const FIRST_MARK = 987_001;
const MARK = /987\d{3}/;
const HOLE = "\0";

/** Undefined if other digits look like row numbers, as in LOG10(A1). */
function patternOf(parts: readonly string[], rows: readonly number[], shiftsOf: ShiftsOf): Pattern | undefined {
  const marked = [...parts];
  for (const [at, part] of rows.entries()) marked[part] = String(FIRST_MARK + at);
  const found: { readonly rowCount: number; readonly shifts: readonly Shift[] }[] = [];
  const text = rewriteReferences(marked.join(""), {
    reference(prefix, body) {
      const shifts = shiftsOf(prefix ? qualifierOf(prefix) : undefined, body);
      const rowCount = cornersOf(body).filter(({ row }) => row !== undefined).length;
      const shifted =
        prefix +
        shiftBody(
          body,
          shifts.filter(({ axis }) => axis === "column"),
        );
      if (rowCount === 0) return shifted;
      found.push({ rowCount, shifts: shifts.filter(({ axis }) => axis === "row") });
      return shifted + HOLE;
    },
  });
  const pieces = text.split(HOLE).map((piece) => piece.split(MARK));
  const [end = "", ...others] = pieces.pop() ?? [];
  const isPlain =
    others.length === 0 && pieces.every((texts, at) => texts.length - 1 === found[at]?.rowCount && texts.at(-1) === "");
  return isPlain
    ? { references: pieces.map((texts, at) => ({ texts: texts.slice(0, -1), shifts: found[at]?.shifts ?? [] })), end }
    : undefined;
}

/** Like `shiftInterval`, but faster for thousands of shifts and formulas. */
function shiftRows(first: number, last: number, shifts: readonly Shift[]): Interval | undefined {
  const edge = LAST_INDEX.row;
  let [from, to] = [first, last];
  for (const shift of shifts) {
    if (from === 0 && to === edge) break;
    if ("before" in shift || shift.pieces) {
      const moved = shiftInterval([from, to], shift);
      if (!moved) return undefined;
      [from, to] = moved;
      continue;
    }
    const { start, delta } = shift;
    if (from >= start) from = Math.max(from + delta, start);
    if (to >= start) to = Math.max(to + delta, start - 1);
    if (to > edge) to = edge;
    if (from > to) return undefined;
  }
  return [from, to];
}

/**
 * Like `shiftFormula`, but faster for many formulas. Those of a long list are the same in each row, so only the first
 * one is parsed. The shifts can depend on the columns of a reference, but not on its rows.
 */
export function formulaShifter(shiftsOf: ShiftsOf): (formula: string) => string {
  const patterns = new Map<string, Pattern | "none">();
  const columns = new Map<string, boolean>();
  const endsInColumn = (text: string) => getOrCreate(columns, text, () => AFTER_COLUMN.test(text));
  return (formula) => {
    const parts = formula.split(/(\d+)/);
    const rows: number[] = [];
    let key = parts[0] ?? "";
    for (let at = 1; at < parts.length; at += 2) {
      const digits = parts[at] ?? "";
      const isRow = endsInColumn(parts[at - 1] ?? "") && ROW_NUMBER.test(digits);
      if (isRow) rows.push(at);
      key += (isRow ? HOLE : digits) + parts[at + 1];
    }
    const pattern = getOrCreate(patterns, key, () => patternOf(parts, rows, shiftsOf) ?? "none");
    if (pattern === "none") return shiftFormula(formula, shiftsOf);
    const { references, end } = pattern;
    let next = 0;
    let shifted = "";
    const rowAt = () => Number(parts[rows[next++] ?? 0]) - 1;
    for (const { texts, shifts } of references) {
      const one = rowAt();
      const other = texts.length > 1 ? rowAt() : one;
      const to = one <= other ? shiftRows(one, other, shifts) : shiftRows(other, one, shifts);
      if (!to) return shiftFormula(formula, shiftsOf);
      const [first, last] = one <= other ? to : [to[1], to[0]];
      shifted += `${texts[0]}${first + 1}`;
      if (texts.length > 1) shifted += `${texts[1]}${last + 1}`;
    }
    return shifted + end;
  };
}
