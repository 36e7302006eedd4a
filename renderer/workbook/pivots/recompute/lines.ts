/** Computes the row and column lines of a file's pivot table, in the same form as the existing ones. */
import { getOrCreate } from "../../../../shared/index.ts";
import type { PivotLayoutLine, WorkbookPivotDefinition } from "../../../../shared/workbook/index.ts";
import { compareMembers } from "../compute.ts";
import { VALUES_FIELD } from "./members.ts";

/** For each field, the index of the member to which each source row belongs. */
export type RowMembers = ReadonlyMap<number, readonly number[]>;

export function dimensionFields({ rowFields, colFields, pageFields }: WorkbookPivotDefinition): number[] {
  const fields = [...rowFields, ...colFields, ...pageFields.map(({ field }) => field)];
  return [...new Set(fields)].filter((field) => field !== VALUES_FIELD);
}

/** The members of a field that are hidden, or excluded by its report filter. */
export function hiddenItems({ fieldItems, pageFields }: WorkbookPivotDefinition, field: number): Set<number> {
  const page = pageFields.find((one) => one.field === field)?.item ?? null;
  return new Set(
    fieldItems[field]?.flatMap(({ x, hidden }, at) =>
      x !== null && (hidden || (page !== null && at !== page)) ? x : [],
    ),
  );
}

export function shownRows(definition: WorkbookPivotDefinition, members: RowMembers, count: number): number[] {
  const filters = [...members].map(([field, memberOf]) => {
    const hidden = hiddenItems(definition, field);
    return (row: number) => hidden.has(memberOf[row] ?? -1);
  });
  return Array.from({ length: count }, (_, row) => row).filter((row) => !filters.some((isHidden) => isHidden(row)));
}

/** Whether a line is a collapsed group, which only shows its heading or its total. */
export function isFoldedLine(
  { fieldItems }: WorkbookPivotDefinition,
  axis: readonly number[],
  { members, depth }: PivotLayoutLine,
): boolean {
  const field = axis[depth - 1];
  return depth < axis.length && fieldItems[field ?? VALUES_FIELD]?.[members[depth - 1] ?? -1]?.isFolded === true;
}

/** How an axis shows groups, derived from its existing lines. */
function formOf(definition: WorkbookPivotDefinition, axis: "row" | "col") {
  const fields = definition[`${axis}Fields`];
  const opens = new Set<number>();
  const closings = new Map<number, Set<string>>();
  for (const line of definition[`${axis}Lines`]) {
    const { t, depth } = line;
    if (isFoldedLine(definition, fields, line)) continue;
    if (t === "data") {
      if (depth < fields.length) opens.add(depth);
    } else if (t !== "grand") getOrCreate(closings, depth, () => new Set<string>()).add(t);
  }
  return { opens, closings };
}

type Order = (a: number, b: number) => number;

/**
 * The order of a field's members. Groups such as months are sorted by their numbers, so that new ones get the right
 * place.
 */
function ownOrder({ fields, fieldItems }: WorkbookPivotDefinition, field: number): Order {
  const { grouping, sharedItems = [] } = fields[field] ?? {};
  if (!grouping) return (a, b) => a - b;
  const numbers = fieldItems[field]?.map(({ x }) => {
    const label = String(sharedItems[x ?? -1] ?? "").replace(/^Q/, "");
    const number = label.startsWith("<") ? -Infinity : Number.parseFloat(label);
    return Number.isNaN(number) ? Infinity : number;
  });
  // Month names have no numbers, but the list always has all of them in order.
  return (a, b) => (numbers?.[a] ?? 0) - (numbers?.[b] ?? 0) || a - b;
}

/** Whether the members of a level are sorted within each group. */
function areInOrder(lines: readonly PivotLayoutLine[], level: number, order: Order): boolean {
  return lines.every(({ members }, at) => {
    const before = lines[at - 1]?.members ?? [];
    const [previous, member] = [before[level] ?? null, members[level] ?? null];
    if (previous === null || member === null || previous === member) return true;
    return order(previous, member) < 0 || members.slice(0, level).some((outer, depth) => outer !== before[depth]);
  });
}

/**
 * The members of a field in their displayed order, if they were sorted by a value. Undefined if they have the field's
 * own order.
 */
export function sortedMembers(
  definition: WorkbookPivotDefinition,
  axis: "row" | "col",
  level: number,
): readonly number[] | undefined {
  const lines = definition[`${axis}Lines`];
  const order = ownOrder(definition, definition[`${axis}Fields`][level] ?? VALUES_FIELD);
  return areInOrder(lines, level, order)
    ? undefined
    : [...new Set(lines.flatMap(({ members }) => members[level] ?? []))];
}

/** The order by names, if the file asks for it. */
function nameOrder({ fields, fieldItems, forms }: WorkbookPivotDefinition, field: number): Order | undefined {
  const { grouping, sharedItems = [] } = fields[field] ?? {};
  const sorted = forms?.[field]?.sorted;
  if (!sorted || grouping) return undefined;
  const names = fieldItems[field]?.map(({ x }) => ({ order: sharedItems[x ?? -1] ?? null })) ?? [];
  const nameOf = (member: number) => names[member] ?? { order: null };
  return (a, b) =>
    (sorted === "ascending" ? compareMembers(nameOf(a), nameOf(b)) : compareMembers(nameOf(b), nameOf(a))) || a - b;
}

/** The order of a level. Members that were sorted by a value, or are months or days, keep their order. */
function orderOf(definition: WorkbookPivotDefinition, axis: "row" | "col", level: number): Order {
  const byName = nameOrder(definition, definition[`${axis}Fields`][level] ?? VALUES_FIELD);
  if (byName && areInOrder(definition[`${axis}Lines`], level, byName)) return byName;
  const sorted = sortedMembers(definition, axis, level);
  if (!sorted) return ownOrder(definition, definition[`${axis}Fields`][level] ?? VALUES_FIELD);
  const places = new Map(sorted.map((member, at) => [member, at]));
  const placeOf = (member: number) => places.get(member) ?? places.size + member;
  return (a, b) => placeOf(a) - placeOf(b);
}

export function rebuildLines(
  definition: WorkbookPivotDefinition,
  axis: "row" | "col",
  members: RowMembers,
  rows: readonly number[],
): PivotLayoutLine[] {
  const fields = definition[`${axis}Fields`];
  const before = definition[`${axis}Lines`];
  if (fields.length === 0) return before;
  const { opens, closings } = formOf(definition, axis);
  const orders = fields.map((_, level) => orderOf(definition, axis, level));
  const itemOf = new Map(
    fields.map((field) => [
      field,
      new Map(definition.fieldItems[field]?.flatMap(({ x }, at) => (x === null ? [] : [[x, at] as const]))),
    ]),
  );
  const valueFields = definition.dataFields.map((_, at) => at);
  const line = (t: string, path: readonly number[], dataField: number): PivotLayoutLine => ({
    t,
    members: fields.map((_, level) => path[level] ?? null),
    depth: path.length,
    dataField,
  });

  function groupsAt(level: number, group: readonly number[]): [number, readonly number[]][] {
    const field = fields[level] ?? VALUES_FIELD;
    if (field === VALUES_FIELD) return valueFields.map((at) => [at, group]);
    const groups = new Map<number, number[]>();
    for (const row of group) {
      const item = itemOf.get(field)?.get(members.get(field)?.[row] ?? -1);
      if (item !== undefined) getOrCreate(groups, item, () => []).push(row);
    }
    return [...groups].sort(([a], [b]) => orders[level]?.(a, b) ?? 0);
  }

  function linesOf(path: readonly number[], group: readonly number[]): PivotLayoutLine[] {
    return groupsAt(path.length, group).flatMap(([member, own]) => {
      const next = [...path, member];
      const valueLevel = fields.indexOf(VALUES_FIELD);
      const value = next[valueLevel] ?? 0;
      if (next.length === fields.length) return [line("data", next, value)];
      // A total above the level of the value fields has a line for each of them.
      const totals = valueLevel >= next.length ? valueFields : [value];
      const isFolded = definition.fieldItems[fields[path.length] ?? VALUES_FIELD]?.[member]?.isFolded;
      if (isFolded) return totals.map((at) => line("data", next, at));
      return [
        ...(opens.has(next.length) ? [line("data", next, value)] : []),
        ...linesOf(next, own),
        ...[...(closings.get(next.length) ?? [])].flatMap((t) =>
          (t === "blank" ? [value] : totals).map((at) => line(t, next, at)),
        ),
      ];
    });
  }

  return [...linesOf([], rows), ...before.filter(({ t }) => t === "grand")];
}
