/** Prepares formulas for the view. Shared formulas are converted for each cell, or combined to groups. */
import { getOrCreate } from "../../../../shared/index.ts";
import {
  areaContains,
  COMPACT_FORMULA_BYTES,
  encodedFormulaBytes,
  FORMULA_MAX_COLUMN,
  LEGACY_FORMULA_CELL_LIMIT,
  type SharedFormulaGroup,
  type SharedFormulaRun,
  type SheetTable,
  type WorkbookCellRecord,
  type WorkbookFile,
  type WorkbookFormulaCellsResult,
} from "../../../../shared/workbook/index.ts";
import {
  type FormulaScope,
  nameOwnTable,
  offsetFormula,
  shownFormula,
  withSingleSigns,
} from "../../../formulas/index.ts";
import type { SheetXml } from "../../package/index.ts";
import { type CellContext, cellsOfRow, type StoredCell } from "./cells.ts";

type Master = Omit<SharedFormulaGroup, "runs">;
export type MasterFinder = (si: number) => Master | undefined;

export function* formulaCells(xml: SheetXml, context: CellContext): Generator<StoredCell, undefined> {
  for (const span of xml.rows) {
    if (!span.hasFormula) continue;
    for (const cell of cellsOfRow(xml.bytes, span, 0, FORMULA_MAX_COLUMN, context))
      if (cell.formula !== undefined) yield cell;
  }
}

/** Whether a result is missing. Some programs write formulas without results, or with a zero for each. */
export function isResultMissing(
  { formula, value }: Pick<WorkbookCellRecord, "formula" | "value">,
  { calculateOnLoad }: Pick<WorkbookFile, "calculateOnLoad">,
): boolean {
  return formula !== undefined && (value === null || (value === 0 && calculateOnLoad === true));
}

/** Whether none of the formulas has a result. In most files, reading the first formula is enough. */
export function areAllResultsMissing(sheets: Iterable<{ readonly xml: SheetXml }>, context: CellContext): boolean {
  let hasFormula = false;
  for (const { xml } of sheets) {
    for (const cell of formulaCells(xml, context)) {
      if (!isResultMissing(cell, { calculateOnLoad: true })) return false;
      hasFormula = true;
    }
  }
  return hasFormula;
}

/** The names that a sheet's formulas use. */
export interface FormulaSheet {
  readonly tables: readonly SheetTable[];
  readonly scope: FormulaScope;
}

function formulaIn(sheet: FormulaSheet | undefined, stored: string, cell: WorkbookCellRecord): string {
  const { row, column, arrayRef } = cell;
  const table = stored.includes("[") ? sheet?.tables.find(({ range }) => areaContains(range, row, column)) : undefined;
  const formula = shownFormula(table?.name ? nameOwnTable(stored, table.name, table.columns ?? []) : stored);
  return `=${sheet && !arrayRef ? withSingleSigns(formula, sheet.scope, { row, column }).formula : formula}`;
}

/** Finds the first cell of each shared formula. The sheet is only read as far as necessary. */
export function masterFinder(xml: SheetXml, context: CellContext, sheet?: FormulaSheet): MasterFinder {
  const masters = new Map<number, Master>();
  const unread = formulaCells(xml, context);
  return (wanted) => {
    while (!masters.has(wanted)) {
      const cell = unread.next().value;
      if (!cell) break;
      const { si, row, column, formula } = cell;
      if (si !== undefined && formula && !masters.has(si))
        masters.set(si, { si, row, column, formula: formulaIn(sheet, formula, cell) });
    }
    return masters.get(wanted);
  };
}

/** Converts stored cells to records. The cells must be in the order of the rows. */
export class FormulaResolver {
  /** The ranges of each column, by the master cell of their formula. */
  readonly #runs = new Map<Master, Map<number, SharedFormulaRun[]>>();

  constructor(
    private readonly masterOf: MasterFinder,
    private readonly compact: boolean,
    private readonly sheet?: FormulaSheet,
  ) {}

  resolve(stored: StoredCell): WorkbookCellRecord {
    if (stored.formula === undefined) return stored;
    // Nearly all formulas come here. Copying their cells would take longer than reading them.
    if (stored.si === undefined) {
      stored.formula = formulaIn(this.sheet, stored.formula, stored);
      return stored;
    }
    const { si, formula, ...cell } = stored;
    const master = this.masterOf(si);
    const isMaster = master?.row === cell.row && master.column === cell.column;
    if (master && this.compact && (isMaster || !formula)) this.#join(master, cell);
    if (formula) return { ...cell, formula: formulaIn(this.sheet, formula, stored) };
    if (!master || this.compact) return cell;
    return { ...cell, formula: offsetFormula(master.formula, cell.row - master.row, cell.column - master.column) };
  }

  groups(): SharedFormulaGroup[] {
    return [...this.#runs].map(([master, columns]) => ({
      ...master,
      runs: [...columns].sort(([a], [b]) => a - b).flatMap(([, runs]) => runs),
    }));
  }

  #join(master: Master, { row, column }: WorkbookCellRecord): void {
    const runs = getOrCreate(
      getOrCreate(this.#runs, master, () => new Map()),
      column,
      () => [],
    );
    const last = runs.at(-1);
    if (last && row <= last.endRow + 1) last.endRow = row;
    else runs.push({ column, startRow: row, endRow: row });
  }
}

export function readFormulas(
  xml: SheetXml,
  context: CellContext,
  masterOf: MasterFinder,
  compact: boolean,
  sheet?: FormulaSheet,
): WorkbookFormulaCellsResult {
  const resolver = new FormulaResolver(masterOf, compact, sheet);
  const cells: WorkbookCellRecord[] = [];
  // Groups can't be returned partially, so an incomplete answer has none.
  const cut = () => ({ cells, ...(compact && { sharedGroups: [] }), indexingComplete: true, truncated: true });
  let bytes = encodedFormulaBytes({ cells, sharedGroups: [] });
  const fits = (record: object) => {
    bytes += encodedFormulaBytes(record, Number.POSITIVE_INFINITY) + 1;
    return bytes <= COMPACT_FORMULA_BYTES;
  };
  for (const stored of formulaCells(xml, context)) {
    const cell = resolver.resolve(stored);
    if (cell.formula === undefined) continue;
    if (!fits(cell) || (!compact && cells.length === LEGACY_FORMULA_CELL_LIMIT)) return cut();
    cells.push(cell);
  }
  const sharedGroups = resolver.groups();
  return sharedGroups.every(fits)
    ? { cells, ...(compact && { sharedGroups }), indexingComplete: true, truncated: false }
    : cut();
}
