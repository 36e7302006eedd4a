/** What a person chooses in the dialog, fields by their names. */
import type {
  WorkbookOperationOf,
  WorkbookPivotAdd,
  WorkbookPivotDefinition,
} from "../../../../shared/workbook/index.ts";
import { ToldError } from "../../../ui-kit/index.ts";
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

/** With a formula, a calculated field of that name. */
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
  /** Numbers stand below its header. */
  readonly isNumeric: boolean;
  /** Some of its members come more than once, unlike the numbers of orders. */
  readonly repeats?: boolean;
}

/** Something to begin with: the first column with groups in it, and the sum of the last numbers. Codes mostly stand before. */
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

/** Filters go on testing the value that they did, wherever it stands now, and end with it. */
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

/** Keeps the choices whose fields another source has too. */
export function carriedOver(layout: PivotLayout, columns: readonly SourceColumn[]): PivotLayout {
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

/** The operation's fields, or why there are none. */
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

/** Throws for what the dialog has no choice for, and would lose. */
export function layoutOfDefinition(definition: WorkbookPivotDefinition): PivotLayout {
  const { fields, filters, unsupported, dataFields } = definition;
  if (unsupported.length > 0 || dataFields.some(({ shareOf }) => shareOf)) throw new ToldError(t.cannotEdit());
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
      if (!agg) throw new ToldError(t.cannotEdit());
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
