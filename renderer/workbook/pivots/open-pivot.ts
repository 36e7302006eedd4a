/**
 * Reads a pivot table of the file: its definition, and its source as it is now. Some files lack parts of the definition,
 * which are then derived from the cells.
 */
import { areaOnSheet, type CellArea, type WorkbookPivotDefinition } from "../../../shared/workbook/index.ts";
import { type PlanTarget, sheetOf } from "../plans/index.ts";
import { type FilePivot, lacksRowLines, sourceOf } from "../view/index.ts";
import type { SourceCell } from "./compute.ts";
import { fieldName } from "./plan-pivot.ts";
import { readDefinition } from "./read-definition.ts";
import { PivotRecomputeError } from "./recompute/errors.ts";
import { dimensionFields } from "./recompute/lines.ts";
import { namesMembers, withFormOfCells } from "./recompute/model-lines.ts";
import { recomputePivot, type SourceRows } from "./recompute/recompute.ts";
import { sourceFields } from "./recompute/values.ts";
import { keyOf, readPivotSource } from "./source.ts";
import { t } from "./texts.ts";

export interface OpenedPivot {
  readonly pivot: FilePivot;
  readonly definition: WorkbookPivotDefinition;
  readonly source: SourceRows;
}

/** The names of the fields that a pivot table shows, and whether it has calculated fields, which may read any other. */
interface UsedFields {
  readonly names: readonly string[];
  readonly hasFormulas: boolean;
}

function usedBy(definition: WorkbookPivotDefinition): UsedFields {
  const { dataFields, fields } = definition;
  const used = [...dimensionFields(definition), ...dataFields.map(({ field }) => field)];
  return {
    names: used.map((field) => fields[field]?.name ?? ""),
    hasFormulas: dataFields.some(({ formula }) => formula !== undefined),
  };
}

/**
 * The source with its columns in the order of the definition's fields. Columns are found by their headings, since some
 * may have been inserted between them. A column that no field in use needs may be missing.
 */
export function columnsOfFields(definition: WorkbookPivotDefinition, source: SourceRows, used: UsedFields): SourceRows {
  const headers = (source[0] ?? []).map(({ text }) => keyOf(fieldName(text)));
  const needed = new Set(used.names.map(keyOf));
  const fields = sourceFields(definition).map(({ name }) => ({ name, column: headers.indexOf(keyOf(name)) }));
  const isNeeded = (name: string) => used.hasFormulas || needed.has(keyOf(name));
  if (fields.some(({ name, column }) => column < 0 && isNeeded(name))) return source;
  return source.map((row, at) =>
    fields.map(({ name, column }): SourceCell => row[column] ?? { value: null, text: at === 0 ? name : "" }),
  );
}

/** The definition with a field for each used column that its source has gained since. */
export function withNewFields(definition: WorkbookPivotDefinition, source: SourceRows, used: UsedFields) {
  const known = new Set(definition.fields.map(({ name }) => keyOf(name)));
  const wanted = new Set(used.names.map(keyOf).filter((name) => !known.has(name)));
  const added = (source[0] ?? []).map(({ text }) => fieldName(text)).filter((name) => wanted.delete(keyOf(name)));
  if (added.length === 0) return definition;
  return {
    ...definition,
    fields: [...definition.fields, ...added.map((name) => ({ name, sharedItems: [] }))],
    fieldItems: [...definition.fieldItems, ...added.map(() => [])],
  };
}

export async function readSource(target: PlanTarget, pivot: FilePivot, definition: WorkbookPivotDefinition) {
  const place = sourceOf(target.state, pivot, definition);
  if (!place)
    throw new PivotRecomputeError("The source data of this pivot table is not in the workbook any more.", t.sourceGone);
  const sheet = sheetOf(target, place.sheetId);
  // A source of whole columns reaches beyond the sheet's last row.
  const area = areaOnSheet(place.area, sheet.getMaxRows(), sheet.getMaxColumns());
  const names = definition.fields.map(({ name }) => name);
  return readPivotSource(target, place.sheetId, area, names);
}

export const sizeWithin = (
  { startRow, endRow, startColumn, endColumn }: CellArea,
  definition: WorkbookPivotDefinition,
) => ({
  rows: endRow - startRow + 1 - definition.firstDataRow,
  columns: endColumn - startColumn + 1 - definition.firstDataCol,
});

/**
 * The layout that follows from the source as it is now. The cells may show another one. Undefined if none can be
 * computed.
 */
function layoutFromSource(
  source: SourceRows,
  definition: WorkbookPivotDefinition,
): WorkbookPivotDefinition | undefined {
  try {
    return recomputePivot(definition, source).definition;
  } catch (error) {
    if (error instanceof PivotRecomputeError) return undefined;
    throw error;
  }
}

/**
 * Definitions whose row and column lines were derived from the cells. The file lacks these lines until the next save.
 */
export const linesFromCells = new WeakSet<WorkbookPivotDefinition>();

/**
 * Some files describe a pivot table's fields, but not its row and column lines. These lines are then derived from the
 * cells, which may also show groups in another form than the fields say.
 */
export async function withLinesOfCells(
  target: PlanTarget,
  { path, sheetId, location }: FilePivot,
  definition: WorkbookPivotDefinition,
  rows: SourceRows,
): Promise<WorkbookPivotDefinition> {
  if (!lacksRowLines(definition)) return definition;
  const cells = await target.readCells(sheetId, location);
  target.assertCurrent();
  if (cells.entries().length === 0) return { ...definition, firstDataRow: 0, firstDataCol: 0 };
  const readCell = (down: number, right: number) =>
    cells.at(location.startRow + down, location.startColumn + right).value;
  const formed = withFormOfCells(definition, readCell);
  const drawn = layoutFromSource(columnsOfFields(definition, rows, usedBy(definition)), formed);
  const size = sizeWithin(location, definition);
  const isAsShown =
    drawn?.fieldItems === definition.fieldItems &&
    drawn.rowLines.length === size.rows &&
    drawn.colLines.length === size.columns &&
    namesMembers(drawn, readCell);
  if (!isAsShown) return formed;
  target.state.pivotDefinitions.set(path, drawn);
  linesFromCells.add(drawn);
  return drawn;
}

/** Reads the definition and the current source of a file's pivot table. */
export async function openPivot(target: PlanTarget, pivot: FilePivot): Promise<OpenedPivot> {
  const definition = await readDefinition(target.state, pivot);
  target.assertCurrent();
  const rows = await readSource(target, pivot, definition);
  return {
    pivot,
    definition: await withLinesOfCells(target, pivot, definition, rows),
    source: columnsOfFields(definition, rows, usedBy(definition)),
  };
}
