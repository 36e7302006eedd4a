/**
 * Recomputes the definition of a file's pivot table from the current contents of its source. The cached records aren't
 * used.
 */
import { isSameJson } from "../../../../shared/index.ts";
import type { CellScalar, WorkbookPivotDefinition } from "../../../../shared/workbook/index.ts";
import { lacksRowLines } from "../../view/index.ts";
import { compareMembers, type SourceCell } from "../compute.ts";
import { applyValueFilter, matchesLabel } from "../filters.ts";
import { fieldName } from "../plan-pivot.ts";
import { t } from "../texts.ts";
import { PivotRecomputeError } from "./errors.ts";
import { dimensionFields, type RowMembers, rebuildLines, shownRows } from "./lines.ts";
import { memberFinder, memberText } from "./members.ts";
import { headSize, withModelLines } from "./model-lines.ts";
import { dataFieldValue, sourceFields } from "./values.ts";

/** The source: the headers in the first row, and a column for each field that isn't calculated. */
export type SourceRows = readonly (readonly SourceCell[])[];

export function assertRecomputable(definition: WorkbookPivotDefinition, [headers]: SourceRows): void {
  const { unsupported } = definition;
  if (unsupported.length > 0)
    throw new PivotRecomputeError(`This pivot table does not support recompute: ${unsupported.join("; ")}`);
  const fields = sourceFields(definition);
  const known = new Set(headers?.map(({ text }) => fieldName(text).toLowerCase()));
  const shown = [...dimensionFields(definition), ...definition.dataFields.map(({ field }) => field)];
  const missing = fields.filter(({ name }) => !known.has(name.trim().toLowerCase()));
  const gone = missing.find(({ index }) => shown.includes(index)) ?? missing[0];
  const forPeople = () => (gone ? t.headingGone({ name: gone.name }) : t.sourceMoved());
  if (!headers || headers.length < fields.length)
    throw new PivotRecomputeError(
      "The source data region is narrower than the pivot cache field count — the data source may have moved.",
      forPeople,
    );
  for (const [at, { name }] of fields.entries()) {
    const header = headers[at]?.text ?? "";
    if (fieldName(header).toLowerCase() !== name.trim().toLowerCase())
      throw new PivotRecomputeError(
        `Source data column ${at + 1} header "${header}" does not match cache field "${name}" — the data source may have moved.`,
        forPeople,
      );
  }
}

/** The indexes of the members to which the source rows belong. */
export function membersOfRows(definition: WorkbookPivotDefinition, rows: SourceRows): RowMembers {
  const columns = new Map(sourceFields(definition).map(({ index }, column) => [index, column]));
  return new Map(
    dimensionFields(definition).flatMap((field) => {
      const [column, cached] = [columns.get(field), definition.fields[field]];
      if (column === undefined || !cached) return [];
      const find = memberFinder(cached);
      return [[field, rows.map((row) => find(row[column]).item ?? -1)] as const];
    }),
  );
}

function withNewMembers(definition: WorkbookPivotDefinition, rows: SourceRows): WorkbookPivotDefinition {
  const columns = new Map(sourceFields(definition).map(({ index }, column) => [index, column]));
  const fields = [...definition.fields];
  const fieldItems = [...definition.fieldItems];
  let grown = false;
  for (const field of dimensionFields(definition)) {
    const [column, cached] = [columns.get(field), fields[field]];
    if (column === undefined || !cached) continue;
    const find = memberFinder(cached);
    const found = new Map<CellScalar, { readonly value: CellScalar; readonly order: CellScalar }>();
    for (const row of rows) {
      const { item, value } = find(row[column]);
      const key = typeof value === "string" ? value.toLowerCase() : value;
      if (item === undefined && !found.has(key)) found.set(key, { value, order: row[column]?.value ?? null });
    }
    if (found.size === 0) continue;
    grown = true;
    const known = cached.sharedItems.length;
    // New members are added after existing ones. Only a new list is sorted.
    const added = known === 0 && !cached.grouping ? [...found.values()].sort(compareMembers) : [...found.values()];
    fields[field] = { ...cached, sharedItems: [...cached.sharedItems, ...added.map(({ value }) => value)] };
    const before = fieldItems[field] ?? [];
    // If people have chosen some members, new ones are hidden, unless the file says otherwise.
    const isTicked = before.some(({ hidden }) => hidden) && !definition.filters.some((one) => one.field === field);
    const hidden = isTicked && !definition.openFilters?.includes(field);
    const isFolded = before.some(({ x }) => x !== null) && before.every((item) => item.x === null || item.isFolded);
    const items = added.map((_, at) => ({ x: known + at, hidden, ...(isFolded && { isFolded }) }));
    // Items for subtotals have no member, and stay at the end of the list.
    const isMember = ({ x }: (typeof before)[number]) => x !== null;
    fieldItems[field] = [...before.filter(isMember), ...items, ...before.filter((item) => !isMember(item))];
  }
  return grown ? { ...definition, fields, fieldItems } : definition;
}

function withFilters(
  definition: WorkbookPivotDefinition,
  rows: SourceRows,
  members: RowMembers,
): WorkbookPivotDefinition {
  const fieldItems = [...definition.fieldItems];
  let changed = false;
  for (const filter of definition.filters) {
    const { field } = filter;
    const items = fieldItems[field] ?? [];
    const memberOf = members.get(field) ?? [];
    const kept = new Set<number | null>();
    if (filter.kind === "label") {
      for (const { x } of items)
        if (x !== null && matchesLabel(filter, memberText(definition.fields[field]?.sharedItems[x]))) kept.add(x);
    } else {
      const dataField = definition.dataFields[filter.dataField];
      const totalOf = dataField && dataFieldValue(definition, dataField);
      const totals = items.flatMap(({ x }) =>
        x === null ? [] : { key: x, total: totalOf?.(rows.filter((_, at) => memberOf[at] === x)) ?? null },
      );
      for (const x of applyValueFilter(filter, totals)) kept.add(x);
    }
    const next = items.map((item) => (item.x === null ? item : { ...item, hidden: !kept.has(item.x) }));
    if (next.every(({ hidden }, at) => hidden === items[at]?.hidden)) continue;
    changed = true;
    fieldItems[field] = next;
  }
  return changed ? { ...definition, fieldItems } : definition;
}

/**
 * The lines of an axis tell in which form it shows its groups. A pivot table that was empty has only totals left, so
 * its definition gets example lines from its fields.
 */
function withGroups(definition: WorkbookPivotDefinition, axis: "row" | "col"): WorkbookPivotDefinition {
  const lines = `${axis}Lines` as const;
  const totals = definition[lines];
  if (totals.some(({ t }) => t !== "grand")) return definition;
  return { ...definition, [lines]: [...withModelLines(definition)[lines].filter(({ t }) => t !== "grand"), ...totals] };
}

/** The definition with the lines that follow from the source. An axis whose lines are the same keeps its old list. */
function withLines(
  definition: WorkbookPivotDefinition,
  rows: SourceRows,
  members: RowMembers,
): WorkbookPivotDefinition {
  const shown = shownRows(definition, members, rows.length);
  const [rowLines, colLines] = (["row", "col"] as const).map((axis) => {
    const before = definition[`${axis}Lines`];
    const lines = rebuildLines(withGroups(definition, axis), axis, members, shown);
    return isSameJson(lines, before) ? before : lines;
  });
  if (!rowLines || !colLines || (rowLines === definition.rowLines && colLines === definition.colLines))
    return definition;
  return { ...definition, rowLines, colLines };
}

/** Adds the row and column lines if the file has none: some programs save pivot tables without them. */
function withLayout(definition: WorkbookPivotDefinition): WorkbookPivotDefinition {
  if (!lacksRowLines(definition)) return definition;
  return { ...withModelLines(definition), ...(definition.firstDataRow === 0 && headSize(definition)) };
}

/**
 * The definition as the source has it now, with new members and lines. It is the same object if only values have
 * changed.
 */
export function recomputePivot(
  definition: WorkbookPivotDefinition,
  source: SourceRows,
): { readonly definition: WorkbookPivotDefinition; readonly grown: boolean } {
  assertRecomputable(definition, source);
  const rows = source.slice(1);
  const grown = withNewMembers(withLayout(definition), rows);
  const members = membersOfRows(grown, rows);
  const next = withLines(withFilters(grown, rows, members), rows, members);
  return { definition: next, grown: next !== definition };
}

/** Shows only the given members of a field, or all of them. */
export function applySlicerSelection(
  definition: WorkbookPivotDefinition,
  source: SourceRows,
  field: number,
  selected: readonly number[] | null,
): WorkbookPivotDefinition {
  assertRecomputable(definition, source);
  if (!dimensionFields(definition).includes(field))
    throw new PivotRecomputeError("A slicer can only bind to a dimension field in rows/columns/report filters.");
  const items = definition.fieldItems[field] ?? [];
  const missing = selected?.find((member) => (items[member]?.x ?? null) === null);
  if (missing !== undefined) throw new PivotRecomputeError(`Slicer-selected member ${missing} does not exist.`);
  const next = items.map((item, at) =>
    item.x === null ? item : { ...item, hidden: selected !== null && !selected.includes(at) },
  );
  // A report filter with a single chosen member stores it separately from hidden ones.
  const isAlone = definition.pageFields.some((page) => page.field === field && page.item !== null);
  if (!isAlone && next.every(({ hidden }, at) => hidden === items[at]?.hidden)) return definition;
  const rows = source.slice(1);
  const sliced = {
    ...definition,
    fieldItems: definition.fieldItems.with(field, next),
    ...(isAlone && {
      pageFields: definition.pageFields.map((page) => (page.field === field ? { field, item: null } : page)),
    }),
  };
  return withLines(sliced, rows, membersOfRows(sliced, rows));
}
