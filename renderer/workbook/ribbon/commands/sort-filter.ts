import { CellValueType, type ICellData, type Nullable } from "@univerjs/core";
import { SheetsSortService, type SortType } from "@univerjs/sheets-sort";
import { type CellScalar, compareTextsInFormulas } from "../../../../shared/workbook/index.ts";
import { defineMessages, type RibbonGroup, type RibbonItem } from "../../../ui-kit/index.ts";
import { type GridRuntime, keepTyping, wrapMethod } from "../../grid/index.ts";
import { openSort } from "../../panels/index.ts";
import { compareSortKeys } from "../../plans/index.ts";
import { dataAreaOf, hasHeaderRow, movableAreaOf, rangeOf, wholeRecords } from "../../tables/index.ts";
import { activeCellOf, gridCommand, type LazyWorkbook, onSelection, type Ref } from "../../view/index.ts";
import { defineCommand } from "../command.ts";
import { hasSelection, type RibbonState } from "../state.ts";

const t = defineMessages({
  sortFilter: ["排序和筛选", "Sort & Filter"],
  sortAsc: ["升序", "Sort A to Z"],
  sortDesc: ["降序", "Sort Z to A"],
  sortCustom: ["自定义排序…", "Custom Sort…"],
  filter: ["筛选", "Filter"],
  filterClear: ["清除筛选", "Clear Filter"],
  filterReapply: ["重新应用", "Reapply"],
  selectRangeFirst: ["请先选择要处理的数据区域。", "Select the data first."],
});

function scalarOf(cell: Nullable<ICellData>): CellScalar {
  const value = cell?.p?.body?.dataStream.replace(/\r\n$/, "") ?? cell?.v;
  if (value === undefined || value === null || value === "") return null;
  return cell?.t === CellValueType.BOOLEAN ? Boolean(value) : value;
}

/**
 * Compares texts in the order that LOOKUP and MATCH expect, A10 before A2. Empty cells come last in both directions.
 */
function compareCells(direction: SortType, a: Nullable<ICellData>, b: Nullable<ICellData>): number {
  const [first, second] = [scalarOf(a), scalarOf(b)];
  const order = compareSortKeys(first, second, compareTextsInFormulas);
  return String(direction) === "asc" || first === null || second === null ? order : -order;
}

const patched = new WeakSet<GridRuntime>();

/**
 * Sorts by letters, and always whole records. The grid itself compares character codes and, from the arrow of a filter,
 * sorts only the columns with a filter. Its service for sorting doesn't exist before a workbook is open.
 */
export function sortAsPeopleDo(runtime: GridRuntime, state: Ref<LazyWorkbook>): void {
  if (patched.has(runtime) || !runtime.api.getActiveWorkbook()) return;
  patched.add(runtime);
  const sorting = runtime.univer.__getInjector().get(SheetsSortService);
  sorting.registerCompareFn(compareCells);
  wrapMethod(sorting, "applySort", (own) => (option, unitId, subUnitId) => {
    const sheet = runtime.api.getActiveWorkbook()?.getActiveSheet();
    const range = sheet ? wholeRecords(sheet, option.range, state.current) : option.range;
    return own({ ...option, range }, unitId, subUnitId);
  });
}

/** Sorts by the active cell's column. */
const sort = (direction: "asc" | "desc") =>
  onSelection(async (target, _, context) => {
    await keepTyping(target.workbook);
    const colIndex = activeCellOf(target).getColumn();
    const area = await movableAreaOf(target, context);
    if (!area) return;
    if (area.startRow === area.endRow) return context.setMessage(t.selectRangeFirst());
    const { api, workbook, sheet } = target;
    await api.executeCommand("sheet.command.sort-range", {
      unitId: workbook.getId(),
      subUnitId: sheet.getSheetId(),
      range: rangeOf(area),
      orderRules: [{ type: direction, colIndex }],
      hasTitle: hasHeaderRow(target, area, context),
    });
  });

export const sortAsc = defineCommand("sort-asc", { label: t.sortAsc, icon: "sortAscending", run: sort("asc") });
export const sortDesc = defineCommand("sort-desc", { label: t.sortDesc, icon: "sortDescending", run: sort("desc") });
export const sortCustom = defineCommand("sort-custom-open", {
  label: t.sortCustom,
  icon: "sort",
  run: onSelection(openSort),
});

/** Switches the filter. It begins with the headings of the list, even if there is other text directly above them. */
const toggleFilter = onSelection(async (target, _, context) => {
  const { api, workbook, sheet, range } = target;
  await keepTyping(workbook);
  // When only headings are selected, the filter covers the records below them.
  if (sheet.getFilter() || (range.getHeight() === 1 && range.getWidth() > 1))
    return api.executeCommand("sheet.command.smart-toggle-filter");
  return api.executeCommand("sheet.command.set-filter-range", {
    unitId: workbook.getId(),
    subUnitId: sheet.getSheetId(),
    range: rangeOf(await dataAreaOf(target, context)),
  });
});

const isFiltered = (state: RibbonState) => state.filtered;
export const filter = defineCommand("filter-toggle", {
  label: t.filter,
  icon: "filter",
  keys: ["Mod+Shift+L"],
  gridKeys: ["Mod+Shift+KeyL", "Cmd+Shift+KeyF"],
  checked: isFiltered,
  run: toggleFilter,
});
const filterClear = defineCommand("filter-clear", {
  label: t.filterClear,
  icon: "filterClear",
  enabled: isFiltered,
  run: gridCommand("sheet.command.clear-filter-criteria"),
});
const filterReapply = defineCommand("filter-reapply", {
  label: t.filterReapply,
  icon: "refresh",
  enabled: isFiltered,
  run: gridCommand("sheet.command.re-calc-filter"),
});

export const SORT_GROUP: RibbonGroup<RibbonState> = {
  id: "sort-filter",
  label: t.sortFilter,
  icon: "sort",
  items: [
    { kind: "stack", items: [sortAsc, sortDesc, sortCustom] },
    filter,
    { kind: "stack", items: [filterClear, filterReapply] },
  ],
};

/** The menu for sorting and filtering in the home tab. */
export const sortMenu: RibbonItem<RibbonState> = {
  kind: "menu",
  label: t.sortFilter,
  icon: "sort",
  enabled: hasSelection,
  items: [sortAsc, sortDesc, sortCustom, "separator", filter, filterClear, filterReapply],
};
