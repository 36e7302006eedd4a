/** Writes the members and lines of a refreshed pivot table. */
import { xmlTag } from "../../../../ooxml/index.ts";
import { getOrCreate, maxOf, minOf } from "../../../../shared/index.ts";
import type { CellScalar, PivotLayoutLine, PivotShown } from "../../../../shared/workbook/index.ts";
import { unescaped } from "../../reading/attributes.ts";
import { listTag, on, storedText } from "../draft/markup.ts";
import type { XmlNode } from "../draft/node.ts";

export const PIVOT_ORDER = [
  "location",
  "pivotFields",
  "rowFields",
  "rowItems",
  "colFields",
  "colItems",
  "pageFields",
  "dataFields",
  "formats",
  "conditionalFormats",
  "chartFormats",
  "pivotHierarchies",
  "pivotTableStyleInfo",
  "filters",
  "rowHierarchiesUsage",
  "colHierarchiesUsage",
  "extLst",
];
export const FIELD_ORDER = ["items", "autoSortScope", "extLst"];
const STORED_DATE = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}$/;

const DAY_MS = 86_400_000;

const isDate = (value: CellScalar): value is string => typeof value === "string" && STORED_DATE.test(value);

function itemXml(value: CellScalar): string {
  if (value === null) return "<m/>";
  if (typeof value === "boolean") return xmlTag("b", { v: Number(value) });
  if (typeof value === "number") return xmlTag("n", { v: value });
  return isDate(value) ? xmlTag("d", { v: value }) : xmlTag("s", { v: storedText(value) });
}

function memberOf(item: XmlNode): CellScalar {
  const value = item.attr("v");
  if (value === undefined) return null;
  return item.name === "n" ? Number(value) : item.name === "b" ? ["1", "true"].includes(value) : unescaped(value);
}

/** The attributes by which a list of members states the types of its values. */
function kindsOf(values: readonly CellScalar[]) {
  const numbers = values.filter((value) => typeof value === "number");
  const dates = values.filter(isDate).sort();
  const hasBlank = values.includes(null);
  const hasTexts = numbers.length + dates.length + Number(hasBlank) < values.length;
  const kinds = [hasTexts, numbers.length > 0, dates.length > 0].filter(Boolean);
  const lastDate = dates.at(-1);
  const flag = (isSet: boolean) => on(isSet) ?? null;
  const off = (isSet: boolean) => (isSet ? null : 0);
  return {
    containsSemiMixedTypes: off(hasTexts || hasBlank),
    containsNonDate: off(dates.length < values.length),
    containsDate: flag(dates.length > 0),
    containsString: off(hasTexts),
    containsBlank: flag(hasBlank),
    containsMixedTypes: flag(kinds.length > 1),
    containsNumber: flag(numbers.length > 0),
    containsInteger: flag(numbers.length > 0 && numbers.every(Number.isInteger)),
    minValue: numbers.length > 0 ? minOf(numbers, Infinity) : null,
    maxValue: numbers.length > 0 ? maxOf(numbers, -Infinity) : null,
    minDate: dates[0] ?? null,
    // The maximum is the end of the last day.
    maxDate: lastDate ? new Date(Date.parse(`${lastDate}Z`) + DAY_MS).toISOString().slice(0, 19) : null,
  };
}

function lineXml({ t, members, depth, dataField }: PivotLayoutLine): string {
  const named = t === "grand" ? [0] : members.slice(0, depth);
  return xmlTag(
    "i",
    { t: t === "data" ? undefined : t, i: dataField || undefined },
    named.map((v) => xmlTag("x", { v: v || undefined })).join(""),
  );
}

const isMember = (item: XmlNode) => item.attr("x") !== undefined;

function addMembers(field: XmlNode | undefined, members: readonly number[]): void {
  if (!field || members.length === 0) return;
  const items = field.ensure("items", FIELD_ORDER);
  // The items for subtotals have to stay at the end.
  const totals = items.children.filter((item) => !isMember(item));
  for (const total of totals) total.remove();
  const areFolded = items.children.length > 0 && items.children.every((item) => item.attr("sd") === "0");
  for (const x of members) items.add(xmlTag("item", { ...(areFolded && { sd: 0 }), x }));
  for (const total of totals) items.add(total);
  items.recount();
}

/** The list of a field's members. For grouped values, this is the list of groups. */
function membersIn(cached: XmlNode): { readonly list: XmlNode; readonly areGroups: boolean } {
  const groups = cached.child("fieldGroup")?.child("groupItems");
  return groups ? { list: groups, areGroups: true } : { list: cached.ensure("sharedItems"), areGroups: false };
}

/** Writes what a pivot table shows, and returns the fields that have new members. */
export function writeShown(pivot: XmlNode, cache: XmlNode, shown: PivotShown): number[] {
  const { fields, rowLines, colLines, firstDataRow, firstDataCol } = shown;
  const grown = fields.flatMap(({ field, sharedItems, items }) => {
    const own = pivot.child("pivotFields")?.children[field];
    const cached = cache.child("cacheFields")?.children[field];
    const added = items.slice(own?.child("items")?.children.filter(isMember).length ?? 0);
    if (!cached || added.length === 0) return [];
    const { list, areGroups } = membersIn(cached);
    const places = new Map(list.children.map((item, at) => [memberOf(item), at]));
    const members = added.map((at) => {
      const member = sharedItems[at] ?? null;
      // Another table on the same cache may already have added the member.
      return getOrCreate(places, member, () => {
        list.add(itemXml(member));
        return list.children.length - 1;
      });
    });
    list.set({ ...(!areGroups && kindsOf(list.children.map(memberOf))), count: list.children.length });
    addMembers(own, members);
    return field;
  });
  for (const at of shown.tabular) {
    const field = pivot.child("pivotFields")?.children[at];
    if (!["0", "false"].includes(field?.attr("outline") ?? "")) field?.set({ outline: 0 });
  }
  const location = pivot.ensure("location", PIVOT_ORDER);
  if (location.int("firstDataRow") !== firstDataRow || location.int("firstDataCol") !== firstDataCol)
    location.set({ firstHeaderRow: Math.min(1, firstDataRow - 1), firstDataRow, firstDataCol });
  if (rowLines.length > 0) pivot.put(listTag("rowItems", rowLines.map(lineXml)), PIVOT_ORDER);
  if (colLines.length > 0) pivot.put(listTag("colItems", colLines.map(lineXml)), PIVOT_ORDER);
  return grown;
}

/** Adds members to a table that another one on the same cache has added, since each table must list all of them. */
export function completeMembers(pivot: XmlNode, cache: XmlNode, field: number): void {
  const own = pivot.child("pivotFields")?.children[field];
  const cached = cache.child("cacheFields")?.children[field];
  const known = new Set(own?.child("items")?.children.map((item) => item.int("x")));
  if (!cached || known.size === 0) return;
  const members = membersIn(cached).list.children.map((_, x) => x);
  addMembers(
    own,
    members.filter((x) => !known.has(x)),
  );
}
