import type { XmlElement } from "../../../../ooxml/index.ts";
import { compact } from "../../../../shared/index.ts";
import type { WorkbookPivotDefinition } from "../../../../shared/workbook/index.ts";
import { atLeast, finite, itemsOf } from "../attributes.ts";

type Filter = WorkbookPivotDefinition["filters"][number];

const LABEL_OPS = new Map<unknown, "equal" | "contains" | "beginsWith">([
  ["captionEqual", "equal"],
  ["captionContains", "contains"],
  ["captionBeginsWith", "beginsWith"],
]);

export function readFilters(pivot: XmlElement, unsupported: Set<string>): Filter[] {
  return itemsOf(pivot, "filters").flatMap((element) => {
    const filter = filterOf(element);
    if (!filter) unsupported.add(`filter ${element.attr("type")}`);
    return filter ?? [];
  });
}

function filterOf(filter: XmlElement): Filter | undefined {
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
