import {
  areaAddress,
  areaAround,
  type CellArea,
  cellArea,
  cellCountOf,
  FORMULA_MAX_COLUMN,
  FORMULA_MAX_ROW,
  type VisualObject,
} from "../../../../shared/workbook/index.ts";
import { offsetFormula } from "../../../../xlsx-runtime/formulas/index.ts";
import type { FormulaCell } from "../../formulas/index.ts";

const LISTED = 10;

interface Copies {
  /** The formula of the first cell. */
  readonly formula: string;
  readonly sheetName: string;
  area: CellArea;
  count: number;
}

/** Names formulas with their cells. A formula and its copies are a single entry, as in "Sales!C2:C9: =B2*2". */
export function formulaLabels(cells: readonly FormulaCell[]): string[] {
  const groups = new Map<string, Copies>();
  for (const { sheetName, row, column, formula } of cells) {
    // Formulas that are copies of each other have the same text after they are moved to the same cell. This one is in
    // the middle of the grid, so that no reference leaves the grid.
    const [rows, columns] = [(FORMULA_MAX_ROW >> 1) - row, (FORMULA_MAX_COLUMN >> 1) - column];
    const key = `${sheetName}!${offsetFormula(formula, rows, columns)}`;
    const area = cellArea(row, column);
    const group = groups.get(key);
    if (group) Object.assign(group, { area: areaAround(group.area, area), count: group.count + 1 });
    else groups.set(key, { formula, sheetName, area, count: 1 });
  }
  return [...groups.values()].map(({ formula, sheetName, area, count }) => {
    const some = count < cellCountOf(area) ? ` (${count} cells)` : "";
    return `${sheetName}!${areaAddress(area)}${some}: ${formula}`;
  });
}

/** Names a chart by its title or its own name, as in 'the chart "Sales" on Overview'. */
export const chartLabel = ({ id, name, chart }: VisualObject, sheetName: string) =>
  `the chart "${chart?.title || name || id}" on ${sheetName}`;

/** Combines all cases of a problem to a single warning, which names the first ones. */
export function warningsOf(found: readonly string[], problem: string): string[] {
  if (found.length === 0) return [];
  const more = found.length > LISTED ? [`…${found.length - LISTED} more`] : [];
  return [`${problem}: ${[...found.slice(0, LISTED), ...more].join("; ")}`];
}
