import type { XmlElement } from "../../../../ooxml/index.ts";
import { compact, isOneOf } from "../../../../shared/index.ts";
import {
  type CellScalar,
  type WorkbookPivotDefinition as Definition,
  type PivotLayoutLine,
  showDataAsSchema,
  type WorkbookPivotDefinition,
} from "../../../../shared/workbook/index.ts";
import { WorkbookError } from "../../package/index.ts";
import { atLeast, finite, itemsOf, positive, textAttr } from "../attributes.ts";

const LABEL_OPS = new Map<unknown, "equal" | "contains" | "beginsWith">([
  ["captionEqual", "equal"],
  ["captionContains", "contains"],
  ["captionBeginsWith", "beginsWith"],
]);

const MAX_LEVELS = 64;

const SORTS = ["ascending", "descending"] as const;

/** Larger numbers stand for the previous and the next item. */
const FIRST_RELATIVE_ITEM = 1_048_828;

/** Finds the sheet and range that a table or a defined name stands for. */
export type SourceFinder = (name: string) => { sheet: string; ref: string } | undefined;

export function readPivotDefinition(
  pivot: XmlElement,
  cache: XmlElement,
  findSource: SourceFinder,
  numberFormatOf: (id: number) => string | undefined,
): Definition {
  const unsupported = new Set<string>();
  const location = pivot.child("location");
  const source = cache.at("cacheSource", "worksheetSource");
  const named = findSource(source?.attr("name") ?? "");
  const sourceRef = source?.attr("ref") ?? named?.ref ?? "";
  if (!sourceRef || source?.attrs().some(([name]) => name.endsWith(":id")))
    unsupported.add("source outside the workbook's cells");
  if (cache.child("calculatedItems")) unsupported.add("calculated items");
  const fields = itemsOf(cache, "cacheFields").map((field) => cacheField(field, unsupported));
  const fieldsOn = (axis: string) => itemsOf(pivot, axis).map((field) => field.int("x") ?? 0);
  const [rowFields, colFields] = [fieldsOn("rowFields"), fieldsOn("colFields")];
  return {
    outputRef: location?.attr("ref") ?? "",
    firstDataRow: location?.int("firstDataRow") ?? 0,
    firstDataCol: location?.int("firstDataCol") ?? 0,
    fields,
    fieldItems: itemsOf(pivot, "pivotFields").map((field) =>
      itemsOf(field, "items").map((item) =>
        compact({
          x: item.int("x") ?? null,
          hidden: item.flag("h") ?? false,
          isFolded: item.flag("sd") === false || undefined,
        }),
      ),
    ),
    rowFields,
    colFields,
    rowLines: layoutLines(itemsOf(pivot, "rowItems"), rowFields.length),
    colLines: layoutLines(itemsOf(pivot, "colItems"), colFields.length),
    dataFields: itemsOf(pivot, "dataFields").map((data) => {
      const field = data.int("fld") ?? 0;
      const shown = data.attr("showDataAs") ?? "normal";
      const showDataAs = showDataAsSchema.safeParse(shown).data;
      const item = data.int("baseItem") ?? 0;
      const shareOf =
        shown === "percent" && item < FIRST_RELATIVE_ITEM ? { field: data.int("baseField") ?? 0, item } : undefined;
      if (!showDataAs && !shareOf && shown !== "normal") unsupported.add(`values shown as ${shown}`);
      return compact({
        name: textAttr(data, "name") ?? "",
        field,
        subtotal: data.attr("subtotal") ?? "sum",
        showDataAs,
        shareOf,
        formula: fields[field]?.formula,
        numFmt: numberFormatOf(data.int("numFmtId") ?? 0) || undefined,
      });
    }),
    pageFields: itemsOf(pivot, "pageFields").map((page) => ({
      field: page.int("fld") ?? 0,
      item: page.int("item") ?? null,
    })),
    filters: readFilters(pivot, unsupported),
    openFilters: itemsOf(pivot, "pivotFields").flatMap((field, at) =>
      field.flag("includeNewItemsInFilter") ? at : [],
    ),
    forms: itemsOf(pivot, "pivotFields").map((field) =>
      compact({
        compact: field.flag("compact") ?? true,
        outline: field.flag("outline") ?? true,
        subtotals:
          field.flag("defaultSubtotal") === false ? "none" : field.flag("subtotalTop") === false ? "foot" : "head",
        sorted: field.child("autoSortScope") ? undefined : SORTS.find((sort) => sort === field.attr("sortType")),
        caption: textAttr(field, "name"),
      }),
    ),
    captions: compact({
      rows: textAttr(pivot, "rowHeaderCaption"),
      columns: textAttr(pivot, "colHeaderCaption"),
      grandTotal: textAttr(pivot, "grandTotalCaption"),
    }),
    // The names are swapped in the file: its totals for columns are in the last row, and the other way round.
    grandTotals: { row: pivot.flag("colGrandTotals") ?? true, col: pivot.flag("rowGrandTotals") ?? true },
    sourceSheet: source?.attr("sheet") ?? named?.sheet ?? "",
    sourceRef,
    unsupported: [...unsupported],
  };
}

function itemValue(item: XmlElement): CellScalar {
  if (item.name === "m") return null;
  if (item.name === "b") return item.flag("v") ?? false;
  return (item.name === "n" ? finite(item.attr("v")) : textAttr(item, "v")) ?? null;
}

function cacheField(field: XmlElement, unsupported: Set<string>): Definition["fields"][number] {
  const group = field.child("fieldGroup");
  const labels = itemsOf(group, "groupItems");
  const grouping = groupingOf(group?.child("rangePr"));
  if (labels.length > 0 && !grouping) unsupported.add("grouping by hand or by another unit");
  const sharedItems = (labels.length > 0 ? labels : itemsOf(field, "sharedItems")).map(itemValue);
  return compact({ name: textAttr(field, "name") ?? "", sharedItems, grouping, formula: field.attr("formula") });
}

function groupingOf(range: XmlElement | undefined): Definition["fields"][number]["grouping"] {
  if (!range) return undefined;
  const unit = (range.attr("groupBy") ?? "range").replace(/s$/, "");
  if (isOneOf(unit, ["year", "quarter", "month"] as const)) return { kind: "date", dateUnit: unit };
  if (unit !== "range") return undefined;
  return compact({
    kind: "range",
    rangeStep: positive(finite(range.attr("groupInterval"))) ?? 1,
    rangeStart: finite(range.attr("startNum")),
  });
}

/**
 * Reads the rows or columns of the layout. Each one repeats the first `r` members of the previous one. Its depth is the
 * number of levels with a member.
 */
function layoutLines(items: readonly XmlElement[], levels: number): PivotLayoutLine[] {
  if (levels > MAX_LEVELS) throw new WorkbookError("XLSX_UNSAFE", `A pivot table has ${levels} levels.`);
  let before: number[] = [];
  return items.map((item) => {
    const t = item.attr("t") ?? "data";
    const own = item.all("x").map((member) => member.int("v") ?? 0);
    const named = t === "grand" ? [] : [...before.slice(0, item.int("r") ?? 0), ...own].slice(0, levels);
    before = named;
    const members = Array.from({ length: levels }, (_, level) => named[level] ?? null);
    return { t, members, depth: named.length, dataField: item.int("i") ?? 0 };
  });
}

type Filter = WorkbookPivotDefinition["filters"][number];

function readFilters(pivot: XmlElement, unsupported: Set<string>): Filter[] {
  return itemsOf(pivot, "filters").flatMap((element) => {
    const filter = filterOf(element);
    if (!filter) unsupported.add(`filter ${element.attr("type")}`);
    return filter ?? [];
  });
}

export function filterOf(filter: XmlElement | undefined): Filter | undefined {
  if (!filter) return undefined;
  const type = filter.attr("type");
  const field = filter.int("fld") ?? 0;
  const op = LABEL_OPS.get(type);
  if (op) return { kind: "label", field, op, value: filter.attr("stringValue1") ?? "" };
  const column = filter.at("autoFilter", "filterColumn");
  const [from, to] = itemsOf(column, "customFilters").map((criterion) => finite(criterion.attr("val")));
  const measured = { kind: "value", field, dataField: filter.int("iMeasureFld") ?? 0 } as const;
  if (type === "valueGreaterThan") return compact({ ...measured, op: "greaterThan", from });
  if (type === "valueBetween") return compact({ ...measured, op: "between", from, to });
  const top = column?.child("top10");
  if (type !== "count" || top?.flag("top") === false) return undefined;
  return compact({ ...measured, op: "top", count: atLeast(1, top?.int("val")) });
}
