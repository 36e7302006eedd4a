/** The pivot tables of the opened file, with their present positions. */
import {
  areasTouch,
  type CellArea,
  grownArea,
  grownWithTable,
  isSameArea,
  parseArea,
  type SheetTable,
  type WorkbookPivotAdd,
  type WorkbookPivotDefinition,
} from "../../../shared/workbook/index.ts";
import { shiftSource, shiftTable } from "../../../xlsx-runtime/formulas/index.ts";
import {
  mapAreaToCurrent,
  type PivotRefreshUpdate,
  type StructuralOp,
  sheetInFile,
  shiftsOf,
  tableAfter,
} from "../journal/index.ts";
import type { LazyWorkbook } from "./lazy-workbook.ts";

/** The cells that a pivot table summarises. */
export interface PivotSource {
  readonly sheetId: string;
  readonly area: CellArea;
}

export interface FilePivot {
  readonly path: string;
  /** Null if the file doesn't name the pivot table's source. */
  readonly cachePath: string | null;
  readonly sheetId: string;
  readonly location: CellArea;
  /** The number of report filters that the file's own definition has. */
  readonly pageCount?: number;
  /** The layout that it was given since the file was opened. */
  readonly relayout?: WorkbookPivotAdd;
  /** The source that was chosen since, in place of the one that the file names. */
  readonly source?: PivotSource;
}

type StoredPivot = LazyWorkbook["file"]["sheets"][number]["pivotTables"][number];

/** A pivot table of the file with its present place, layout and source. Empty if it was removed. */
function placedPivot(
  { path, cachePath, outputRef, pageCount = 0 }: StoredPivot,
  sheetId: string,
  ops: readonly StructuralOp[] | undefined,
  update: PivotRefreshUpdate | undefined,
): FilePivot[] {
  if (update?.removePivotPath && !update.relayout && !update.asOpened) return [];
  const location = update ? parseArea(update.newOutputRef) : mapRef(outputRef, ops);
  if (!location) return [];
  const { relayout, source } = update ?? {};
  return [{ path, cachePath, sheetId, location, pageCount, ...(relayout && { relayout }), ...(source && { source }) }];
}

export function filePivots({ file, editJournal }: Pick<LazyWorkbook, "file" | "editJournal">): FilePivot[] {
  const { pivotRefreshUpdates, structuralOps, sheets } = editJournal;
  return file.sheets.flatMap(({ id, pivotTables }) =>
    pivotTables.flatMap((part) => {
      const update = pivotRefreshUpdates.get(part.path);
      const sheetId = update?.sheetId ?? id;
      return sheets.removed.has(sheetId) ? [] : placedPivot(part, sheetId, structuralOps.get(sheetId), update);
    }),
  );
}

/**
 * The pivot tables that a copied sheet will have in the file, with the paths of their originals. They can only be
 * changed after a save.
 */
function copiedPivots(state: Pick<LazyWorkbook, "file" | "editJournal">, sheetId: string): FilePivot[] {
  const { sheets, structuralOps, pivotRefreshUpdates } = state.editJournal;
  const copy = sheets.added.get(sheetId);
  if (copy?.sourceSheetId === undefined) return [];
  return (sheetInFile(state, sheetId)?.pivotTables ?? []).flatMap((part) => {
    const update = pivotRefreshUpdates.get(copy.partNames?.get(part.path) ?? "");
    return placedPivot(part, sheetId, structuralOps.get(sheetId), update);
  });
}

/** Whether a pivot table has no fields yet, and so shows nothing. */
export const hasNoFields = ({ rowFields, colFields, dataFields }: WorkbookPivotDefinition) =>
  rowFields.length + colFields.length + dataFields.length === 0;

/** Whether a definition has fields, but no row lines. Some programs save pivot tables so. */
export const lacksRowLines = (definition: WorkbookPivotDefinition) =>
  definition.rowLines.length === 0 && !hasNoFields(definition);

function mapRef(ref: string, ops: readonly StructuralOp[] = []): CellArea | undefined {
  const area = parseArea(ref);
  return area && mapAreaToCurrent(ops, area);
}

/** The cells of a pivot table, and those of its report filters. These stand above it, with a free row between. */
function areasOf(state: LazyWorkbook, pivot: FilePivot | WorkbookPivotAdd): CellArea[] {
  const { location } = pivot;
  const record = "path" in pivot ? pivot.relayout : pivot;
  const known = "path" in pivot ? (state.pivotDefinitions.get(pivot.path)?.pageFields.length ?? pivot.pageCount) : 0;
  const pages = record ? (record.pageFieldIndices?.length ?? 0) : (known ?? 0);
  const { startRow, startColumn } = location;
  if (pages === 0 || startRow < pages + 1) return [location];
  const filters = { startRow: startRow - 1 - pages, endRow: startRow - 2, startColumn, endColumn: startColumn + 1 };
  return [location, filters];
}

export function filePivotAt(state: LazyWorkbook, sheetId: string, area: CellArea): FilePivot | undefined {
  return filePivots(state).find(
    (pivot) => pivot.sheetId === sheetId && areasOf(state, pivot).some((part) => areasTouch(part, area)),
  );
}

export function sessionPivotAt(state: LazyWorkbook, sheetId: string, area: CellArea): WorkbookPivotAdd | undefined {
  return state.editJournal.pivotAdds.find(
    (pivot) => pivot.sheetId === sheetId && areasOf(state, pivot).some((part) => areasTouch(part, area)),
  );
}

/** The pivot tables of a sheet: the file's own, copies of them, and new ones. */
export const pivotsOn = (state: LazyWorkbook, sheetId: string): (FilePivot | WorkbookPivotAdd)[] =>
  [...filePivots(state), ...copiedPivots(state, sheetId), ...state.editJournal.pivotAdds].filter(
    (pivot) => pivot.sheetId === sheetId,
  );

export const pivotAreas = (state: LazyWorkbook, sheetId: string): CellArea[] =>
  pivotsOn(state, sheetId).map(({ location }) => location);

/** The areas of pivot tables, and those of their report filters. */
export const pivotCells = (state: LazyWorkbook, sheetId: string): CellArea[] =>
  pivotsOn(state, sheetId).flatMap((pivot) => areasOf(state, pivot));

export function touchesPivot(state: LazyWorkbook, sheetId: string, area: CellArea): boolean {
  return pivotCells(state, sheetId).some((pivot) => areasTouch(pivot, area));
}

const withoutTotals = ({ range, totalsRowCount = 0 }: SheetTable): CellArea => ({
  ...range,
  endRow: range.endRow - totalsRowCount,
});

/**
 * The source of a pivot table where it is now, with the rows that its source table has gained since the file was
 * opened.
 */
export function sourceOf(
  { file, editJournal }: LazyWorkbook,
  { source }: Pick<FilePivot, "source">,
  { sourceSheet, sourceRef }: WorkbookPivotDefinition,
): PivotSource | undefined {
  const unlessGone = (found: PivotSource) => (editJournal.sheets.removed.has(found.sheetId) ? undefined : found);
  if (source) return unlessGone(source);
  const sheet = file.sheets.find(({ name }) => name.toLowerCase() === sourceSheet.toLowerCase());
  let area = sheet && parseArea(sourceRef);
  if (!sheet || !area) return undefined;
  const moved = editJournal.tableAdds.filter(({ inFile }) => inFile?.sheetId === sheet.id);
  const tablesInFile = [...sheet.tables, ...moved.flatMap(({ inFile }) => inFile?.table ?? [])];
  for (const { sheetId, name, rows, columns, down = 0 } of editJournal.tableGrowths.values()) {
    const table = sheetId === sheet.id ? tablesInFile.find((one) => one.name === name) : undefined;
    if (!table) continue;
    const before = grownArea(table.range, {
      rows: -rows - (table.totalsRowCount ?? 0),
      columns: -columns,
      down: -down,
    });
    area = grownWithTable(area, before, { rows, columns, down });
  }
  const records = area;
  const table = moved.find(({ inFile }) => inFile && isSameArea(withoutTotals(inFile.table), records));
  if (table) {
    const { sheetId, area: all, hasTotals } = table;
    return unlessGone({ sheetId, area: { ...all, endRow: all.endRow - Number(hasTotals ?? false) } });
  }
  let tables = sheet.tables.flatMap((table) => tableAfter([], table) ?? []);
  for (const shift of shiftsOf(editJournal.structuralOps.get(sheet.id) ?? [])) {
    area = area && shiftSource(area, shift, tables);
    tables = tables.flatMap((table) => shiftTable(table, shift) ?? []);
  }
  return area && unlessGone({ sheetId: sheet.id, area });
}
