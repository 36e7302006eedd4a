/** Sorts a filter's list of values by the values. The grid sorts displayed texts such as "¥340.80" alphabetically. */
import { CellValueType, extractPureTextFromCell } from "@univerjs/core";
import { FilterModel } from "@univerjs/sheets-filter";
import { isRecord } from "../../../../shared/index.ts";
import { type Disposer, type GridRuntime, wrapMethod } from "../../grid/index.ts";

interface Item {
  /** The displayed text of the cells. */
  readonly title: string;
  /** The items of a group. Dates are grouped by year and month. */
  readonly children?: readonly Item[];
}

interface Maker {
  createInstance(kind: never, ...given: readonly unknown[]): unknown;
}

const isItems = (value: unknown): value is readonly Item[] =>
  Array.isArray(value) && value.every((one) => isRecord(one) && typeof one.title === "string");

/** Sorts numbers by their values, and puts them before texts. */
export function orderFilterItemsByValue({ univer, api }: GridRuntime): Disposer {
  function valuesIn(filter: FilterModel, column: number): ReadonlyMap<string, number> {
    const values = new Map<string, number>();
    const sheet = api.getWorkbook(filter.unitId)?.getSheetBySheetId(filter.subUnitId)?.getSheet();
    const { startRow, endRow } = filter.getRange();
    for (let row = startRow + 1; sheet && row <= endRow; row++) {
      const cell = sheet.getCellRaw(row, column);
      if (typeof cell?.v !== "number" || cell.t === CellValueType.BOOLEAN) continue;
      const text = extractPureTextFromCell(sheet.getCell(row, column));
      if (!values.has(text)) values.set(text, cell.v);
    }
    return values;
  }

  function inOrder(items: readonly Item[], filter: FilterModel, column: number): readonly Item[] {
    const isUnread = ({ title, children }: Item) => !children && /\d/.test(title) && Number.isNaN(Number(title));
    if (!items.some(isUnread)) return items;
    const values = valuesIn(filter, column);
    const isNumber = ({ title, children }: Item) => !children && values.has(title);
    const numbers = items
      .filter(isNumber)
      .sort((one, other) => (values.get(one.title) ?? 0) - (values.get(other.title) ?? 0));
    return [
      ...items.filter(({ children }) => children),
      ...numbers,
      ...items.filter((item) => !item.children && !isNumber(item)),
    ];
  }

  // The model of the list is created with its items, and can be reached only at this moment.
  const injector: Maker = univer.__getInjector();
  return wrapMethod(injector, "createInstance", (create) => (kind, ...given) => {
    const [filter, column, items, ...others] = given;
    const isList = filter instanceof FilterModel && typeof column === "number" && isItems(items);
    return create(kind, ...(isList ? [filter, column, inOrder(items, filter, column), ...others] : given));
  });
}
