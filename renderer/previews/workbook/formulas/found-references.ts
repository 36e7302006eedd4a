/** Functions that return references. */
import FormulaParser, { type CellReference, type RangeReference, type Scalar } from "fast-formula-parser";
import { type CellArea, FORMULA_MAX_COLUMN, FORMULA_MAX_ROW } from "../../../../shared/workbook/index.ts";
import { isWholeReference, readFormulaReferences } from "../../../../xlsx-runtime/formulas/index.ts";

interface Found {
  readonly ref: CellReference | RangeReference;
}

const { FormulaError } = FormulaParser;
const NOT_THERE = new FormulaError("#REF!");

function found(sheet: string | undefined, { startRow, startColumn, endRow, endColumn }: CellArea): Found {
  if (startRow < 0 || startColumn < 0 || endRow > FORMULA_MAX_ROW || endColumn > FORMULA_MAX_COLUMN) throw NOT_THERE;
  const place = sheet === undefined ? {} : { sheet };
  const from = { ...place, row: startRow + 1, col: startColumn + 1 };
  if (startRow === endRow && startColumn === endColumn) return { ref: from };
  return { ref: { ...place, from, to: { ...place, row: endRow + 1, col: endColumn + 1 } } };
}

function scalarOf(parser: FormulaParser, operand: unknown): Scalar {
  if (operand === null || operand === undefined) return null;
  const { val } = parser.utils.extractRefValue(operand);
  const value = Array.isArray(val) ? (val[0]?.[0] ?? null) : val;
  if (value instanceof Error) throw value;
  return value;
}

function offset(parser: FormulaParser, start: unknown, ...moves: unknown[]): Found {
  const ref = (start as Partial<Found> | null)?.ref;
  if (!ref) throw FormulaError.VALUE;
  const [from, to] = "from" in ref ? [ref.from, ref.to] : [ref, ref];
  const numberAt = (at: number, fallback: number) => {
    const value = Number(scalarOf(parser, moves[at]) ?? fallback);
    if (Number.isNaN(value)) throw FormulaError.VALUE;
    return Math.trunc(value);
  };
  const [row, column] = [from.row - 1 + numberAt(0, 0), from.col - 1 + numberAt(1, 0)];
  const [height, width] = [numberAt(2, to.row - from.row + 1), numberAt(3, to.col - from.col + 1)];
  if (height === 0 || width === 0) throw NOT_THERE;
  // Negative sizes extend upwards and to the left.
  const [endRow, endColumn] = [row + height - Math.sign(height), column + width - Math.sign(width)];
  return found(ref.sheet, {
    startRow: Math.min(row, endRow),
    startColumn: Math.min(column, endColumn),
    endRow: Math.max(row, endRow),
    endColumn: Math.max(column, endColumn),
  });
}

/** Returns references as they are, as needed for SUM(CHOOSE(2,A1:A9,B1:B9)). */
function choose(parser: FormulaParser, place: unknown, ...values: unknown[]): unknown {
  const at = Math.trunc(Number(scalarOf(parser, place)));
  if (!(at >= 1 && at <= values.length)) throw FormulaError.VALUE;
  return values[at - 1] ?? 0;
}

/** `meaningOf` replaces a defined name by its reference, since the text may be one. */
const indirect = (meaningOf: (text: string) => string) => (parser: FormulaParser, text: unknown, isA1: unknown) => {
  if (scalarOf(parser, isA1) === false) throw new Error("Such references aren't read");
  const given = String(scalarOf(parser, text) ?? "");
  if (!isWholeReference(given, false)) throw NOT_THERE;
  const [reference, ...others] = readFormulaReferences(meaningOf(given));
  if (!reference || others.length > 0) throw NOT_THERE;
  return found(reference.qualifier, reference.area);
};

export const findingReferences = (meaningOf: (text: string) => string) => ({
  CHOOSE: choose,
  OFFSET: offset,
  INDIRECT: indirect(meaningOf),
});
