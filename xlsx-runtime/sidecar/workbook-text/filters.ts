/** Describes the tables of a sheet, and which rows its filters show. */
import {
  areaAddress,
  type CellArea,
  columnLabel,
  type FilterColumn,
  type WorksheetMetadata,
} from "../../../shared/workbook/index.ts";

type Filters = Pick<WorksheetMetadata, "tables" | "filterColumns">;

const MAX_VALUES = 20;
const OPERATORS: Readonly<Record<string, string>> = {
  equal: "=",
  notEqual: "<>",
  greaterThan: ">",
  greaterThanOrEqual: ">=",
  lessThan: "<",
  lessThanOrEqual: "<=",
};

export function* filterLines({ tables, filterColumns }: Filters, autoFilter: CellArea | null): Generator<string> {
  for (const { name, range, filterColumns: columns } of tables)
    yield `(table${name ? ` ${name}` : ""}: ${areaAddress(range)}${criteriaOf(range, columns)})`;
  if (autoFilter && filterColumns) yield `(filter: ${areaAddress(autoFilter)}${criteriaOf(autoFilter, filterColumns)})`;
}

function criteriaOf({ startColumn }: CellArea, columns: readonly FilterColumn[] = []): string {
  return columns.map((column) => `; column ${columnLabel(startColumn + column.colId)} ${criterionOf(column)}`).join("");
}

function criterionOf({ values, blank, customs, color, rule }: FilterColumn): string {
  if (customs) {
    const parts = customs.filters.map(({ val, operator = "equal" }) => `${OPERATORS[operator]} ${val}`);
    return parts.join(customs.and ? " and " : " or ");
  }
  if (color) return `by ${color.of} colour`;
  if (rule?.kind === "dynamic") return `is ${rule.type}`;
  if (rule?.kind === "top")
    return `is among the ${rule.isBottom ? "bottom" : "top"} ${rule.val}${rule.isPercent ? "%" : ""}`;
  if (rule) return `is one of these dates: ${rule.dates.slice(0, MAX_VALUES).map(dateText).join(", ")}`;
  const shown = [...(values ?? []), ...(blank ? ["(blank)"] : [])];
  if (shown.length === 0) return "filtered";
  const more = shown.length - MAX_VALUES;
  return `is ${shown.slice(0, MAX_VALUES).join(", ")}${more > 0 ? ` or one of ${more} more` : ""}`;
}

/** The text for a date of a filter, which can also be a whole year or month. */
function dateText({ year, month, day }: { readonly year: number; readonly month?: number; readonly day?: number }) {
  return [year, month, day].filter((part) => part !== undefined).join("-");
}
