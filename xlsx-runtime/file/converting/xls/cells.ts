/**
 * Fills in the cells. Their formats, and texts with several fonts, come from the records, and their values and formulas
 * from a parser.
 */
import type { CellObject } from "@e965/xlsx";
import type { Cell, CellHyperlink, CellStyle, CellValue } from "../../../book/index.ts";
import { formulaFault, storedFormula } from "../../../formulas/index.ts";
import { ERRORS } from "./formulas.ts";
import { BIFF, type BiffRecord } from "./records.ts";

/** The records with a single cell. */
const SINGLE = new Set<number>([
  BIFF.formula,
  BIFF.richLabel,
  BIFF.sharedLabel,
  BIFF.blank,
  BIFF.number,
  BIFF.label,
  BIFF.booleanOrError,
  BIFF.smallNumber,
]);

type CellSink = (row: number, column: number, format: number, text?: number) => void;

/**
 * Whether a record has cells. For each of them, `found` is called. There may be millions, so no objects are created.
 */
export function readCells({ type, data }: BiffRecord, found: CellSink): boolean {
  const at = (place: number) => (data[place] ?? 0) | ((data[place + 1] ?? 0) << 8);
  if (SINGLE.has(type)) {
    found(at(0), at(2), at(4), type === BIFF.sharedLabel ? at(6) + at(8) * 0x10000 : undefined);
    return true;
  }
  if (type !== BIFF.numbers && type !== BIFF.blanks) return false;
  const size = type === BIFF.numbers ? 6 : 2;
  // The index of the last column is at the end of the record.
  for (let place = 4, column = at(2); place + size <= data.length - 2; place += size) found(at(0), column++, at(place));
  return true;
}

export function linkOf({ Target = "", Tooltip }: NonNullable<CellObject["l"]>): CellHyperlink | undefined {
  const [target = "", location] = Target.split(/#(.*)/s);
  if (!target && !location) return undefined;
  return { ...(target && { target }), ...(location && { location }), ...(Tooltip && { tooltip: Tooltip }) };
}

function valueOfCell({ t: type, v: value }: CellObject): CellValue {
  if (type === "e") return { error: ERRORS.get(Number(value)) ?? "#N/A" };
  return type === "z" || value === undefined ? null : value;
}

/** Adds a cell of the parser to the sheet, with its format in the file. */
export function modelCell(
  parsed: CellObject | undefined,
  address: string,
  style: CellStyle | undefined,
  richText: Cell["richText"],
  renamed: (formula: string) => string,
): Cell {
  const cell: Cell = style ? { style } : {};
  if (!parsed) return cell;
  const value = valueOfCell(parsed);
  if (value !== null) cell.value = value;
  if (richText && parsed.f === undefined) cell.richText = richText;
  if (parsed.f === undefined) return cell;
  const formula = storedFormula(renamed(parsed.f));
  // An incomplete formula would make the new file invalid, so the cell only keeps its result.
  if (formulaFault(formula)) return cell;
  // The parser also returns an array formula for its other cells, which only have results.
  if (parsed.F === undefined) cell.formula = formula;
  else if (parsed.F.split(":")[0] === address) Object.assign(cell, { arrayFormula: formula, arrayRef: parsed.F });
  return cell;
}
