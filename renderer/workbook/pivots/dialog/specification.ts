/** The choices in the dialog of a pivot table. Fields are given by their names. */
import type {
  WorkbookOperationOf,
  WorkbookPivotAdd,
  WorkbookPivotDefinition,
} from "../../../../shared/workbook/index.ts";
import { UserError } from "../../../ui-kit/index.ts";
import { isOwnFormat } from "../compute.ts";
import type { Grouping } from "../groupings.ts";
import { VALUES_FIELD } from "../recompute/members.ts";
import { t } from "./texts.ts";

type AddPivot = WorkbookOperationOf<"add_pivot">;
export type Aggregation = AddPivot["values"][number]["agg"];
export const AGGREGATIONS: readonly Aggregation[] = ["sum", "count", "average", "max", "min"];

type WithoutField<Filter> = Filter extends unknown ? Omit<Filter, "field"> : never;
export type FieldFilter = WithoutField<NonNullable<AddPivot["filters"]>[number]>;

export interface Dimension {
  readonly field: string;
  readonly grouping?: Grouping;
  readonly filter?: FieldFilter;
}

/** A chosen value. With a formula, it is a calculated field of that name. */
export type ValueChoice = AddPivot["values"][number];

export interface PivotLayout {
  readonly rows: readonly Dimension[];
  readonly columns: readonly Dimension[];
  readonly pages: readonly Dimension[];
  readonly values: readonly ValueChoice[];
}

export type Zone = keyof PivotLayout;

export interface SourceColumn {
  readonly label: string;
  readonly colIndex: number;
  /** Whether the column has numbers. */
  readonly isNumeric: boolean;
  /**
   * Whether some values occur more than once, so that grouping by the column makes sense. Order numbers, for example,
   * don't.
   */
  readonly repeats?: boolean;
}

/**
 * The initial layout: rows by the first column with repeated values, and the sum of the last numeric column. The first
 * may be codes.
 */
export function firstLayout(columns: readonly SourceColumn[]): PivotLayout {
  const numbers = columns.findLast(({ isNumeric }) => isNumeric);
  const names =
    columns.find(({ isNumeric, repeats }) => !isNumeric && repeats) ?? columns.find((column) => column !== numbers);
  const counted = numbers ?? columns[0];
  return {
    rows: names ? [{ field: names.label }] : [],
    columns: [],
    pages: [],
    values: counted ? [{ field: counted.label, agg: numbers ? "sum" : "count" }] : [],
  };
}

/** Changes the values of a layout. Filters still refer to the same value, or are removed with it. */
export function withValues(layout: PivotLayout, values: readonly ValueChoice[]): PivotLayout {
  const follow = (dimension: Dimension): Dimension => {
    const { filter, ...rest } = dimension;
    if (filter?.kind !== "value") return dimension;
    const tested = layout.values[filter.valueIndex];
    const valueIndex = tested ? values.indexOf(tested) : -1;
    return valueIndex < 0 ? rest : { ...rest, filter: { ...filter, valueIndex } };
  };
  return { ...layout, rows: layout.rows.map(follow), columns: layout.columns.map(follow), values };
}

/** Keeps the choices whose fields also exist in another source. */
export function layoutForSource(layout: PivotLayout, columns: readonly SourceColumn[]): PivotLayout {
  const labels = new Set(columns.map(({ label }) => label));
  const kept = (dimensions: readonly Dimension[]) => dimensions.filter(({ field }) => labels.has(field));
  const values = layout.values.filter(({ field, formula }) => formula !== undefined || labels.has(field));
  const first = firstLayout(columns);
  const next = withValues(layout, values.length > 0 ? values : first.values);
  const rows = kept(next.rows);
  return {
    ...next,
    rows: rows.length > 0 ? rows : first.rows,
    columns: kept(next.columns),
    pages: kept(next.pages),
  };
}

type LayoutFields = Pick<AddPivot, "rowFields" | "columnField" | "pageFields" | "values" | "groupings" | "filters">;

/** The fields for the operation, or a text that says what is missing. */
export function pivotSpecCheck(layout: PivotLayout, columns: readonly SourceColumn[]): string | LayoutFields {
  if (layout.rows.length === 0) return t.needsRow();
  if (layout.values.length === 0) return t.needsValue();
  if (layout.rows.length > 8 || layout.columns.length > 8 || layout.values.length > 8) return t.tooManyFields();
  if (layout.pages.length > 4) return t.tooManyPages();
  const labels = new Set(columns.map(({ label }) => label.toLowerCase()));
  const unnamed = layout.values.find(
    ({ formula, field }) => formula !== undefined && (!field.trim() || !formula.trim()),
  );
  if (unnamed) return t.needsFormula();
  const clash = layout.values.find(({ formula, field }) => formula !== undefined && labels.has(field.toLowerCase()));
  if (clash) return t.nameTaken({ name: clash.field });
  const names = (dimensions: readonly Dimension[]) => dimensions.map(({ field }) => field);
  const dimensions = [...layout.rows, ...layout.columns];
  const groupings = dimensions.flatMap(({ field, grouping }) => (grouping ? [{ ...grouping, field }] : []));
  const filters = dimensions.flatMap(({ field, filter }) => (filter ? [{ ...filter, field }] : []));
  return {
    rowFields: names(layout.rows),
    values: [...layout.values],
    ...(layout.columns.length > 0 && { columnField: names(layout.columns) }),
    ...(layout.pages.length > 0 && { pageFields: names(layout.pages) }),
    ...(groupings.length > 0 && { groupings }),
    ...(filters.length > 0 && { filters }),
  };
}

export function layoutOfRecord(record: WorkbookPivotAdd): PivotLayout {
  const nameOf = (field: number) => record.fieldNames[field] ?? "";
  const dimension = (field: number): Dimension => {
    const grouping = record.groupings?.find(({ fieldIndex }) => fieldIndex === field);
    const filter = record.filters?.find((one) => one.field === field);
    return {
      field: nameOf(field),
      ...(grouping && { grouping }),
      ...(filter && { filter: filterChoice(filter) }),
    };
  };
  return {
    rows: record.rowFieldIndices.map(dimension),
    columns: (record.columnFieldIndices ?? []).map(dimension),
    pages: (record.pageFieldIndices ?? []).map((field) => ({ field: nameOf(field) })),
    values: record.values.map(({ fieldIndex, calcName, ...value }) => ({
      ...value,
      field: calcName ?? nameOf(fieldIndex),
    })),
  };
}

function filterChoice(filter: WorkbookPivotDefinition["filters"][number]): FieldFilter {
  if (filter.kind === "label") return { kind: "label", op: filter.op, value: filter.value };
  const { field: _, dataField, ...own } = filter;
  return { ...own, valueIndex: dataField };
}

/** The layout of a file's definition. Throws if the dialog can't show one of its settings, which would be lost. */
export function layoutOfDefinition(definition: WorkbookPivotDefinition): PivotLayout {
  const { fields, filters, unsupported, dataFields } = definition;
  if (unsupported.length > 0 || dataFields.some(({ shareOf }) => shareOf)) throw new UserError(t.cannotEdit());
  const dimension = (field: number): Dimension => {
    const { name = "", grouping } = fields[field] ?? {};
    const filter = filters.find((one) => one.field === field);
    return { field: name, ...(grouping && { grouping }), ...(filter && { filter: filterChoice(filter) }) };
  };
  const dimensions = (axis: readonly number[]) => axis.filter((field) => field !== VALUES_FIELD).map(dimension);
  return {
    rows: dimensions(definition.rowFields),
    columns: dimensions(definition.colFields),
    pages: definition.pageFields.map(({ field }) => ({ field: fields[field]?.name ?? "" })),
    values: dataFields.map(({ field, subtotal, showDataAs, formula, numFmt }) => {
      const agg = AGGREGATIONS.find((name) => name === subtotal);
      if (!agg) throw new UserError(t.cannotEdit());
      return {
        field: fields[field]?.name ?? "",
        agg,
        ...(showDataAs && { showDataAs }),
        ...(formula !== undefined && { formula }),
        ...(isOwnFormat(numFmt, showDataAs) && { numFmt }),
      };
    }),
  };
}
