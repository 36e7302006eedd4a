/** Finds the fields by which a pivot table is filtered, their hidden members, and the cells with the fields' names. */
import type { CellArea, WorkbookPivotAdd, WorkbookPivotDefinition } from "../../../shared/workbook/index.ts";
import { filePivots, type LazyWorkbook, lacksRowLines } from "../view/index.ts";
import { dimensionFields } from "./recompute/lines.ts";
import { VALUES_FIELD } from "./recompute/members.ts";
import { recordedMembers } from "./records.ts";
import { slicerMembers } from "./slicers/members.ts";
import { t } from "./texts.ts";

interface FieldMembers {
  readonly field: number;
  readonly shown: readonly string[];
  readonly hidden: readonly string[];
}

/** A field with hidden members, and the cell that shows its name. */
export interface FilteredField extends FieldMembers {
  /** The path of the pivot table's part. Undefined if it was never saved. */
  readonly pivotPath?: string;
  readonly name: string;
  readonly row: number;
  readonly column: number;
}

interface Headings {
  readonly rows: readonly number[];
  readonly columns: readonly number[];
  readonly pages: readonly number[];
  /** The distance of the values from the table's first cell. */
  readonly firstRow: number;
  readonly firstColumn: number;
  /** Whether the members of a field share a column with those of the next field. */
  readonly stacked?: (field: number) => boolean;
}

function placeOf(field: number, { startRow, startColumn }: CellArea, headings: Headings) {
  const { rows, columns, pages, firstRow, firstColumn, stacked = () => false } = headings;
  const stepsTo = (axis: readonly number[]) => axis.slice(0, axis.indexOf(field)).filter((one) => !stacked(one)).length;
  if (rows.includes(field)) return { row: startRow + firstRow - 1, column: startColumn + stepsTo(rows) };
  if (columns.includes(field)) return { row: startRow, column: startColumn + firstColumn + stepsTo(columns) };
  // The chosen members are shown in the cell beside the name, where the funnel belongs.
  return { row: startRow - 1 - pages.length + pages.indexOf(field), column: startColumn + 1 };
}

/** Caches the members, since the lists may be long and are needed each time the sheet is painted. */
const knownMembers = new WeakMap<WorkbookPivotDefinition | WorkbookPivotAdd, readonly FieldMembers[]>();

function membersOf<Table extends WorkbookPivotDefinition | WorkbookPivotAdd>(
  table: Table,
  read: (table: Table) => readonly FieldMembers[],
): readonly FieldMembers[] {
  const known = knownMembers.get(table) ?? read(table).filter(({ hidden }) => hidden.length > 0);
  knownMembers.set(table, known);
  return known;
}

const membersOfDefinition = (definition: WorkbookPivotDefinition) =>
  dimensionFields(definition).map((field): FieldMembers => {
    const { members, selected } = slicerMembers(definition, field);
    const chosen = new Set(selected);
    const labels = (isShown: boolean) =>
      members.flatMap(({ member, label }) => (chosen.has(member) === isShown ? label : []));
    return { field, shown: labels(true), hidden: labels(false) };
  });

const membersOfRecord = (record: WorkbookPivotAdd) =>
  recordedMembers(record).map(({ field, labels, hidden }): FieldMembers => {
    const left = new Set(hidden);
    const named = (isShown: boolean) =>
      labels.flatMap((label, at) => (left.has(at) === isShown ? [] : label || t.appBlank()));
    return { field, shown: named(true), hidden: named(false) };
  });

function filteredByDefinition(location: CellArea, definition: WorkbookPivotDefinition): FilteredField[] {
  const { fields, rowFields, colFields, pageFields, firstDataRow, firstDataCol, forms } = definition;
  const headings: Headings = {
    rows: rowFields,
    columns: colFields.filter((field) => field !== VALUES_FIELD),
    pages: pageFields.map(({ field }) => field),
    firstRow: firstDataRow,
    firstColumn: firstDataCol,
    stacked: (field) => forms?.[field]?.compact === true && forms[field].outline,
  };
  return membersOf(definition, membersOfDefinition).map(({ field, shown, hidden }) => ({
    name: fields[field]?.name ?? "",
    field,
    shown,
    hidden,
    ...placeOf(field, location, headings),
  }));
}

function filteredByRecord(record: WorkbookPivotAdd): FilteredField[] {
  const { location, fieldNames, rowFieldIndices, columnFieldIndices, pageFieldIndices, rowLines = [] } = record;
  const headings: Headings = {
    rows: rowFieldIndices,
    columns: columnFieldIndices ?? [],
    pages: pageFieldIndices ?? [],
    firstRow: location.endRow - location.startRow - rowLines.length,
    firstColumn: rowFieldIndices.length,
  };
  return membersOf(record, membersOfRecord).map(({ field, shown, hidden }) => ({
    name: fieldNames[field] ?? "",
    field,
    shown,
    hidden,
    ...placeOf(field, location, headings),
  }));
}

/**
 * The filtered fields of all pivot tables on a sheet. The file's own are included once their definitions have been
 * read.
 */
export function filteredFieldsOn(state: LazyWorkbook, sheetId: string): FilteredField[] {
  const added = state.editJournal.pivotAdds.filter((record) => record.sheetId === sheetId);
  return [
    ...added.flatMap(filteredByRecord),
    ...filePivots(state).flatMap((pivot) => {
      if (pivot.sheetId !== sheetId) return [];
      if (pivot.relayout) return filteredByRecord(pivot.relayout);
      const definition = state.pivotDefinitions.get(pivot.path);
      if (!definition || lacksRowLines(definition)) return [];
      return filteredByDefinition(pivot.location, definition).map((one) => ({ ...one, pivotPath: pivot.path }));
    }),
  ];
}
