/** Writes another choice of fields into an existing pivot table, and keeps all its other settings. */
import { parseXml, xmlTag } from "../../../../ooxml/index.ts";
import { isSameJson } from "../../../../shared/index.ts";
import type { PivotShown } from "../../../../shared/workbook/index.ts";
import { filterOf } from "../../reading/pivots/definition.ts";
import type { Draft } from "../draft/draft.ts";
import { listTag, on, storedText } from "../draft/markup.ts";
import type { XmlNode } from "../draft/node.ts";
import { FIELD_ORDER, PIVOT_ORDER } from "./shown.ts";
import { filterXml } from "./table.ts";

type Layout = NonNullable<PivotShown["layout"]>;

/** The number by which formats refer to the values instead of a field. */
const VALUES_REFERENCE = 4294967294;

const itemsOf = (pivot: XmlNode, list: string) => pivot.child(list)?.children ?? [];

function hasFilters(pivot: XmlNode, filters: Layout["filters"]): boolean {
  const known = itemsOf(pivot, "filters").map((filter) => filterOf(parseXml(`${filter}`).children[0]));
  return isSameJson(known, filters);
}

/** The id of a number format. Null for General. */
const formatIdOf = ({ styles }: Draft, numFmt = "General") =>
  numFmt === "General" ? null : styles.numberFormat(numFmt);

export function isLaidOutAs(draft: Draft, pivot: XmlNode, layout: Layout): boolean {
  const fieldsOn = (axis: string) => itemsOf(pivot, axis).map((field) => field.int("x") ?? 0);
  const values = itemsOf(pivot, "dataFields").map((value) => [
    ...[value.attr("name"), value.int("fld") ?? 0, value.attr("subtotal") ?? "sum"],
    ...[value.attr("showDataAs") ?? "normal", value.int("numFmtId") || null],
  ]);
  return (
    isSameJson([fieldsOn("rowFields"), fieldsOn("colFields")], [layout.rowFields, layout.colFields]) &&
    isSameJson(
      itemsOf(pivot, "pageFields").map((page) => ({ field: page.int("fld") ?? 0, item: page.int("item") ?? null })),
      layout.pageFields.map(({ field, item }) => ({ field, item })),
    ) &&
    isSameJson(
      values,
      layout.dataFields.map((one) => [
        ...[storedText(one.name), one.field, one.subtotal],
        ...[one.showDataAs ?? "normal", formatIdOf(draft, one.numFmt)],
      ]),
    ) &&
    hasFilters(pivot, layout.filters)
  );
}

function dataFieldXml(draft: Draft, pivot: XmlNode, value: Layout["dataFields"][number]): string {
  const name = storedText(value.name);
  const known = itemsOf(pivot, "dataFields").find((one) => one.attr("name") === name && one.int("fld") === value.field);
  const { subtotal, showDataAs = null, numFmt } = value;
  const numFmtId = formatIdOf(draft, numFmt);
  const own = { subtotal: subtotal === "sum" ? null : subtotal, showDataAs, numFmtId };
  if (known) return `${known.set(own)}`;
  const given = Object.fromEntries(Object.entries(own).flatMap(([key, one]) => (one === null ? [] : [[key, one]])));
  return xmlTag("dataField", { name, fld: value.field, baseField: 0, baseItem: 0, ...given });
}

/** Removes formats of fields that are no longer used. Other programs would call the file damaged. */
function dropStaleFormats(pivot: XmlNode, placed: ReadonlySet<number>, values: number): void {
  for (const format of [...itemsOf(pivot, "formats"), ...itemsOf(pivot, "chartFormats")]) {
    const isStale = format.find("reference").some((reference) => {
      const field = reference.int("field") ?? VALUES_REFERENCE;
      return field === VALUES_REFERENCE
        ? reference.all("x").some((item) => (item.int("v") ?? 0) >= values)
        : !placed.has(field);
    });
    if (isStale) format.prune();
  }
}

/** Adds fields for columns that the source has gained since the file's cache was made. */
function addFields(pivot: XmlNode, cache: XmlNode, names: readonly string[]): void {
  const [own, cached] = [pivot.child("pivotFields"), cache.child("cacheFields")];
  for (const name of names.slice(own?.children.length ?? 0)) {
    own?.add('<pivotField showAll="0"/>');
    cached?.add(xmlTag("cacheField", { name: storedText(name), numFmtId: 0 }, "<sharedItems/>"));
  }
  own?.recount();
  cached?.recount();
}

/** Writes the arrangement of fields. Members and lines are written afterwards. */
export function writeLayout(draft: Draft, pivot: XmlNode, cache: XmlNode, layout: Layout): void {
  addFields(pivot, cache, layout.fieldNames);
  const { rowFields, colFields, pageFields, dataFields, filters, forms = [] } = layout;
  const pages = pageFields.map(({ field }) => field);
  const axisOf = (field: number) =>
    rowFields.includes(field)
      ? "axisRow"
      : colFields.includes(field)
        ? "axisCol"
        : pages.includes(field)
          ? "axisPage"
          : null;
  for (const [at, field] of itemsOf(pivot, "pivotFields").entries()) {
    const [axis, form] = [axisOf(at), forms[at]];
    if (axis === "axisRow" && field.attr("axis") !== axis && form)
      field.set({ compact: form.compact ? null : 0, outline: form.outline ? null : 0 });
    field.set({ axis, dataField: on(dataFields.some((value) => value.field === at)) ?? null });
    const leavesOut = itemsOf(field, "items").some((item) => ["1", "true"].includes(item.attr("h") ?? ""));
    field.set({ multipleItemSelectionAllowed: on(axis === "axisPage" && leavesOut) ?? null });
    if (axis === null) field.drop("items", "autoSortScope");
    else if (!field.child("items"))
      field.add(`<items>${form?.subtotals === "none" ? "" : '<item t="default"/>'}</items>`, FIELD_ORDER);
  }
  const put = (list: string, items: string[]) => {
    if (items.length > 0) pivot.put(listTag(list, items), PIVOT_ORDER);
    else pivot.drop(list);
  };
  const onAxis = (fields: readonly number[]) => fields.map((x) => xmlTag("field", { x }));
  put("rowFields", onAxis(rowFields));
  put("colFields", onAxis(colFields));
  const formerPages = itemsOf(pivot, "pageFields");
  put(
    "pageFields",
    pageFields.map(({ field: fld, item }) => {
      const former = formerPages.find((page) => page.int("fld") === fld);
      return former
        ? `${former.set({ item })}`
        : xmlTag("pageField", { fld, ...(item !== null && { item }), hier: -1 });
    }),
  );
  put(
    "dataFields",
    dataFields.map((value) => dataFieldXml(draft, pivot, value)),
  );
  if (!hasFilters(pivot, filters)) put("filters", filters.map(filterXml));
  pivot.drop("rowItems", "colItems");
  dropStaleFormats(pivot, new Set([...rowFields, ...colFields, ...pages]), dataFields.length);
  pivot.ensure("location", PIVOT_ORDER).set({
    rowPageCount: pages.length || null,
    colPageCount: on(pages.length) ?? null,
  });
}
