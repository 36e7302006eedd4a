/** Applies another choice of fields to a file's pivot table, and keeps all its other settings. */
import { isSameJson } from "../../../../shared/index.ts";
import type { CellScalar, WorkbookPivotDefinition } from "../../../../shared/workbook/index.ts";
import { claimName } from "../../../../xlsx-runtime/formulas/index.ts";
import { CAPTIONS, compareMembers, SHARE_FORMAT } from "../compute.ts";
import type { Dimension, PivotLayout, ValueChoice } from "../dialog/specification.ts";
import { VALUES_FIELD } from "./members.ts";
import { headSize, withModelLines } from "./model-lines.ts";
import { recomputePivot, type SourceRows } from "./recompute.ts";
import { sourceFields } from "./values.ts";

type DataField = WorkbookPivotDefinition["dataFields"][number];

const keyOf = (name: string) => name.trim().toLowerCase();
const isReal = (field: number) => field !== VALUES_FIELD;

const formatOf = ({ numFmt, showDataAs }: ValueChoice) => numFmt ?? (showDataAs ? SHARE_FORMAT : "General");

/**
 * The value fields for the chosen values. One with another aggregation gets a new caption, unless people have set their
 * own.
 */
function dataFieldsOf(
  { fields, dataFields }: WorkbookPivotDefinition,
  before: PivotLayout,
  after: PivotLayout,
): DataField[] | undefined {
  const rest = before.values.flatMap((value, at) => (after.values.includes(value) ? [] : at));
  const kept = before.values.flatMap((value, at) => (after.values.includes(value) ? (dataFields[at] ?? []) : []));
  const taken = new Set([...fields, ...kept].map(({ name }) => keyOf(name)));
  const next = after.values.map((value): DataField | undefined => {
    const known = dataFields[before.values.indexOf(value)];
    if (known) return known;
    const at = rest.findIndex((one) => before.values[one]?.field === value.field);
    const [from = -1] = at < 0 ? [] : rest.splice(at, 1);
    const [former, choice] = [dataFields[from], before.values[from]];
    const field = former?.field ?? fields.findIndex(({ name }) => keyOf(name) === keyOf(value.field));
    // Only formulas that the file already has can be kept.
    if (field < 0 || value.formula !== former?.formula) return undefined;
    const isOwnName = former && (former.subtotal === value.agg || !former.name.includes(value.field));
    const isFormatted = choice && formatOf(choice) === formatOf(value);
    const { numFmt: _, showDataAs: __, ...plain } = former ?? { name: "", field };
    return {
      ...plain,
      name: claimName(isOwnName ? former.name : `${CAPTIONS[value.agg]}:${value.field}`, taken),
      subtotal: value.agg,
      ...(value.showDataAs && { showDataAs: value.showDataAs }),
      ...((!isFormatted || formatOf(value) !== "General") && { numFmt: formatOf(value) }),
    };
  });
  return next.every((one) => one !== undefined) ? next : undefined;
}

/** Adds the members of a field that wasn't used before. */
function withMembers(definition: WorkbookPivotDefinition, source: SourceRows, field: number): WorkbookPivotDefinition {
  const [cached, items = []] = [definition.fields[field], definition.fieldItems[field]];
  if (!cached || items.some(({ x }) => x !== null)) return definition;
  let { sharedItems } = cached;
  if (sharedItems.length === 0) {
    const column = sourceFields(definition).findIndex(({ index }) => index === field);
    const found = new Map<CellScalar, CellScalar>();
    for (const row of source.slice(1)) {
      const { value = null, text = "" } = row[column] ?? {};
      // Dates and formatted numbers are members by their displayed texts.
      const member = value === "" ? null : typeof value === "number" && String(value) !== text ? text : value;
      if (!found.has(member)) found.set(member, value);
    }
    sharedItems = [...found]
      .map(([label, order]) => ({ label: String(label), order, member: label }))
      .sort(compareMembers)
      .map(({ member }) => member);
  }
  const sorted = sharedItems.map((value, x) => ({ label: "", order: value, x })).sort(compareMembers);
  const members = [...sorted.map(({ x }) => ({ x, hidden: false })), { x: null, hidden: false }];
  return {
    ...definition,
    fields: definition.fields.with(field, { ...cached, sharedItems }),
    fieldItems: definition.fieldItems.with(field, members),
  };
}

function filtersOf(dimensions: readonly Dimension[], indexOf: (name: string) => number) {
  return dimensions.flatMap(({ field: name, filter }): WorkbookPivotDefinition["filters"] => {
    const field = indexOf(name);
    if (!filter) return [];
    if (filter.kind === "label") return [{ ...filter, field }];
    const { valueIndex = 0, ...own } = filter;
    return [{ ...own, field, dataField: valueIndex }];
  });
}

/**
 * The changed definition. Undefined if the file's definition can't express the choice, as with new groupings and
 * formulas.
 */
export function editedPivot(
  definition: WorkbookPivotDefinition,
  source: SourceRows,
  before: PivotLayout,
  after: PivotLayout,
): WorkbookPivotDefinition | undefined {
  const { fields, rowFields, colFields, pageFields, forms = [] } = definition;
  const indexOf = (name: string) => fields.findIndex((field) => keyOf(field.name) === keyOf(name));
  const dimensions = [...after.rows, ...after.columns];
  const isKnown = ({ field, grouping }: Dimension) => isSameJson(fields[indexOf(field)]?.grouping, grouping);
  const dataFields = dataFieldsOf(definition, before, after);
  const placed = [...dimensions, ...after.pages].map(({ field }) => indexOf(field));
  if (!dataFields || placed.includes(-1) || !dimensions.every(isKnown)) return undefined;
  const [rows, columns] = [after.rows, after.columns].map((axis) => axis.map(({ field }) => indexOf(field)));
  const isSameAxis = (now: readonly number[] = [], then: readonly number[]) => isSameJson(now, then.filter(isReal));
  const areAxesSame = isSameAxis(rows, rowFields) && isSameAxis(columns, colFields);
  const isSameCount = dataFields.length === definition.dataFields.length;
  if (rowFields.includes(VALUES_FIELD) && !(areAxesSame && isSameCount)) return undefined;

  const filters = filtersOf(dimensions, indexOf);
  const pages = after.pages.map(({ field: name }) => {
    const field = indexOf(name);
    return pageFields.find((page) => page.field === field) ?? { field, item: null };
  });
  const fieldItems = definition.fieldItems.map((items, field) => {
    const only = pages.some((page) => page.field === field)
      ? null
      : (pageFields.find((page) => page.field === field)?.item ?? null);
    const isFreed =
      definition.filters.some((one) => one.field === field) && !filters.some((one) => one.field === field);
    if (only === null && !isFreed) return items;
    return items.map((item, at) => ({ ...item, hidden: item.x !== null && !isFreed && at !== only }));
  });
  const [first = 0] = rowFields;
  const { compact = true, outline = true } = forms[first] ?? {};
  let next: WorkbookPivotDefinition = {
    ...definition,
    dataFields,
    fieldItems,
    pageFields: isSameJson(pages, pageFields) ? pageFields : pages,
    filters: isSameJson(filters, definition.filters) ? definition.filters : filters,
    // All row fields get the same form.
    forms: fields.map((_, field) => {
      const form = forms[field] ?? { compact: true, outline: true, subtotals: "head" as const };
      return rows?.includes(field) && !rowFields.includes(field) ? { ...form, compact, outline } : form;
    }),
  };
  for (const field of placed) next = withMembers(next, source, field);
  if (!areAxesSame || !isSameCount) {
    const at = colFields.indexOf(VALUES_FIELD);
    const withValues = (columns ?? []).toSpliced(at < 0 ? (columns ?? []).length : at, 0, VALUES_FIELD);
    next = { ...next, rowFields: rows ?? [], colFields: dataFields.length > 1 ? withValues : (columns ?? []) };
    const wasAcross = colFields.some(isReal);
    const { firstDataRow, firstDataCol } = headSize(next);
    const isHeadKept = !wasAcross && firstDataRow === 1 && next.colFields.length === colFields.length;
    next = withModelLines(
      { ...next, firstDataCol, firstDataRow: (isHeadKept && definition.firstDataRow) || firstDataRow },
      definition,
    );
  }
  return recomputePivot(next, source).definition;
}
