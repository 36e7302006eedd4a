/**
 * Finds sums that are wrong after a plan without showing an error: they count cells twice, since they also cover a
 * subtotal of these, or leave out digits that were written as texts. The agent is warned about both.
 */
import { CellValueType } from "@univerjs/core";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { getOrCreate } from "../../../../shared/index.ts";
import {
  areaAddress,
  areaAround,
  areaContains,
  areasTouch,
  type CellArea,
  cellArea,
  cellCountOf,
} from "../../../../shared/workbook/index.ts";
import { readFormulaReferences } from "../../../../xlsx-runtime/formulas/index.ts";
import { type FormulaCell, formulaCellsOf, formulaSpeller } from "../../formulas/index.ts";
import { formatAt } from "../../grid/index.ts";
import { currentArea } from "../../journal/index.ts";
import { isDigits, type PlanTarget } from "../../plans/index.ts";
import { formulaLabels, warningsOf } from "./warnings.ts";

interface SheetArea {
  /** The sheet's name in lower case, since formulas may write it in any. */
  readonly sheet: string;
  readonly area: CellArea;
}

interface Sum extends FormulaCell {
  readonly place: SheetArea;
  /** The ranges that it adds up. */
  readonly ranges: readonly SheetArea[];
  /** Its references to single cells, by which people subtract a subtotal again. */
  readonly cells: readonly SheetArea[];
}

const ADDS = /\b(?:SUM|SUBTOTAL|AGGREGATE|AVERAGE)\(/i;
/** Matches sums that leave out others of their kind. */
const IS_SUBTOTAL = /^=\s*(?:SUBTOTAL|AGGREGATE)\(/i;
/** Matches a sum alone. A share of a total, for example, is no subtotal. */
const IS_SUM = /^=\s*(?:SUM|SUBTOTAL)\([^()]*\)$/i;
/** Matches the half of a sum that counts everything twice on purpose. */
const IS_HALF = /\)\s*\/\s*2$/;

const overlap = (one: SheetArea, other: SheetArea) => one.sheet === other.sheet && areasTouch(one.area, other.area);
const haveCommon = (some: readonly SheetArea[], others: readonly SheetArea[]) =>
  some.some((one) => others.some((other) => overlap(one, other)));

function readSums({ workbook, state }: PlanTarget, formulas: readonly FormulaCell[]): Sum[] {
  const spellOut = formulaSpeller(workbook, state);
  return formulas.map((cell) => {
    const references = readFormulaReferences(spellOut(cell.formula, cell)).map(
      ({ qualifier = cell.sheetName, area }): SheetArea => ({ sheet: qualifier.toLowerCase(), area }),
    );
    const isRange = ({ area }: SheetArea) => cellCountOf(area) > 1;
    return {
      ...cell,
      place: { sheet: cell.sheetName.toLowerCase(), area: cellArea(cell.row, cell.column) },
      ranges: references.filter(isRange),
      cells: references.filter((reference) => !isRange(reference)),
    };
  });
}

/** The subtotals in one column, which all lie in `place` and all add up cells in `ranges`. */
interface Subtotals {
  readonly place: SheetArea;
  readonly ranges: readonly SheetArea[];
  readonly parts: readonly Sum[];
}

/** A list can have a sum in each row. Other sums are compared with all of these at once before they are with each. */
function subtotalsByColumn(sums: readonly Sum[]): Subtotals[] {
  const columns = new Map<string, Sum[]>();
  for (const sum of sums)
    if (IS_SUM.test(sum.formula)) getOrCreate(columns, `${sum.column} ${sum.place.sheet}`, () => []).push(sum);
  const around = (places: readonly SheetArea[]): SheetArea[] => {
    const bySheet = new Map<string, CellArea>();
    for (const { sheet, area } of places) bySheet.set(sheet, areaAround(bySheet.get(sheet) ?? area, area));
    return [...bySheet].map(([sheet, area]) => ({ sheet, area }));
  };
  return [...columns.values()].flatMap((parts) =>
    around(parts.map(({ place }) => place)).map((place) => ({
      place,
      ranges: around(parts.flatMap(({ ranges }) => ranges)),
      parts,
    })),
  );
}

/** Finds sums that cover both a subtotal and its cells, if the plan has written one of the two. */
function countedTwice(sums: readonly Sum[], isWritten: (cell: FormulaCell) => boolean): Sum[] {
  const written = new Set(sums.filter(isWritten));
  const coversBoth = ({ ranges }: Sum, part: Pick<Subtotals, "place" | "ranges">) =>
    haveCommon(ranges, [part.place]) && haveCommon(ranges, part.ranges);
  const countsTwice = (sum: Sum, part: Sum) =>
    sum !== part &&
    (written.has(sum) || written.has(part)) &&
    !(IS_SUBTOTAL.test(sum.formula) && IS_SUBTOTAL.test(part.formula)) &&
    coversBoth(sum, part) &&
    !haveCommon(sum.cells, [part.place]);
  const subtotals = subtotalsByColumn(sums);
  return sums.filter(
    (sum) =>
      !IS_HALF.test(sum.formula) &&
      subtotals.some((column) => coversBoth(sum, column) && column.parts.some((part) => countsTwice(sum, part))),
  );
}

/** A range that the plan has written. */
interface Written {
  readonly sheet: FWorksheet;
  readonly area: CellArea;
}

/** The digits that the plan has written as texts. A cell with the Text format is meant to hold one. */
function digitsIn({ sheet, area }: Written): Written[] {
  const grid = sheet.getSheet();
  const found: Written[] = [];
  for (let column = area.startColumn; column <= area.endColumn; column++)
    for (let row = area.startRow; row <= area.endRow; row++) {
      const cell = grid.getCellRaw(row, column);
      const isText = cell?.t !== CellValueType.NUMBER && !cell?.f && !cell?.si;
      if (!isText || !isDigits(cell?.v) || formatAt(grid, row, column) === "@") continue;
      const last = found.at(-1)?.area;
      if (last?.startColumn === column && last.endRow === row - 1) last.endRow = row;
      else found.push({ sheet, area: cellArea(row, column) });
    }
  return found;
}

/** Called after the plan has been carried out. */
export function wrongSumWarnings(target: PlanTarget): string[] {
  const { runtime, workbook, state } = target;
  const written = target.filled.flatMap((cells): Written[] => {
    const sheet = workbook.getSheetBySheetId(cells.sheetId);
    const area = currentArea(state.editJournal, cells);
    return sheet && area ? [{ sheet, area }] : [];
  });
  if (written.length === 0) return [];
  const isWritten = ({ sheetName, row, column }: FormulaCell) =>
    written.some(({ sheet, area }) => areaContains(area, row, column) && sheet.getSheetName() === sheetName);
  const formulas = formulaCellsOf(runtime, workbook, (formula) => ADDS.test(formula));
  const digits = written.flatMap(digitsIn);
  if (digits.length === 0 && !formulas.some(isWritten)) return [];
  const sums = readSums(target, formulas);
  const leftOut = digits.flatMap(({ sheet, area }) => {
    const place = { sheet: sheet.getSheetName().toLowerCase(), area };
    return sums.some(({ ranges }) => haveCommon(ranges, [place])) ? `${sheet.getSheetName()}!${areaAddress(area)}` : [];
  });
  return [
    ...warningsOf(
      formulaLabels(countedTwice(sums, isWritten)),
      "These count cells twice, since they cover both them and a sum of them. Leave the sum out, or make both SUBTOTAL(9,…), which skips other subtotals",
    ),
    ...warningsOf(
      [...new Set(leftOut)],
      "You wrote these digits as texts, which sums leave out. If they are amounts, write them as numbers",
    ),
  ];
}
