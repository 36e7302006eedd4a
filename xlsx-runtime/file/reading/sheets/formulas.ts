/** Formulas as the view wants them: followers of a shared formula spelled out, or gathered into groups. */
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
import { nameOwnTable, offsetFormula, shownFormula } from "../../../formulas/index.ts";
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

/** Whether the cell's result is still to be calculated: some programs write formulas alone, or with a zero for each. */
export function awaitsResult(
  { formula, value }: Pick<WorkbookCellRecord, "formula" | "value">,
  { calculateOnLoad }: Pick<WorkbookFile, "calculateOnLoad">,
): boolean {
  return formula !== undefined && (value === null || (value === 0 && calculateOnLoad === true));
}

/** Whether not one of the formulas has a result. Of most files, this reads the first one only. */
export function lackResults(sheets: Iterable<{ readonly xml: SheetXml }>, context: CellContext): boolean {
  let hasFormula = false;
  for (const { xml } of sheets) {
    for (const cell of formulaCells(xml, context)) {
      if (!awaitsResult(cell, { calculateOnLoad: true })) return false;
      hasFormula = true;
    }
  }
  return hasFormula;
}

function formulaIn(tables: readonly SheetTable[], stored: string, { row, column }: WorkbookCellRecord): string {
  const table = stored.includes("[") ? tables.find(({ range }) => areaContains(range, row, column)) : undefined;
  return `=${shownFormula(table?.name ? nameOwnTable(stored, table.name, table.columns ?? []) : stored)}`;
}

/** Reads the sheet only as far as the masters that are asked for. */
export function masterFinder(xml: SheetXml, context: CellContext, tables: readonly SheetTable[] = []): MasterFinder {
  const masters = new Map<number, Master>();
  const unread = formulaCells(xml, context);
  return (wanted) => {
    while (!masters.has(wanted)) {
      const cell = unread.next().value;
      if (!cell) break;
      const { si, row, column, formula } = cell;
      if (si !== undefined && formula && !masters.has(si))
        masters.set(si, { si, row, column, formula: formulaIn(tables, formula, cell) });
    }
    return masters.get(wanted);
  };
}

/** Turns stored cells, given from the top down, into records. */
export class FormulaResolver {
  /** For each master, the runs of each column. */
  readonly #runs = new Map<Master, Map<number, SharedFormulaRun[]>>();

  constructor(
    private readonly masterOf: MasterFinder,
    private readonly compact: boolean,
    private readonly tables: readonly SheetTable[] = [],
  ) {}

  resolve(stored: StoredCell): WorkbookCellRecord {
    if (stored.formula === undefined) return stored;
    const { si, formula, ...cell } = stored;
    const master = si === undefined ? undefined : this.masterOf(si);
    const isMaster = master?.row === cell.row && master.column === cell.column;
    if (master && this.compact && (isMaster || !formula)) this.#join(master, cell);
    if (formula) return { ...cell, formula: formulaIn(this.tables, formula, cell) };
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
  tables?: readonly SheetTable[],
): WorkbookFormulaCellsResult {
  const resolver = new FormulaResolver(masterOf, compact, tables);
  const cells: WorkbookCellRecord[] = [];
  // Groups can't be published in part, so a cut answer has none.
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
