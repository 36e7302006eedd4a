/**
 * Shows the colours of tables and pivot tables when a cell is drawn. The cells don't have them, so whatever is copied,
 * moved, inserted or saved only has its own format.
 */
import { CommandType, ICommandService, InterceptorEffectEnum, type IStyleData, type Worksheet } from "@univerjs/core";
import { INTERCEPTOR_POINT, InterceptCellContentPriority, SheetInterceptorService } from "@univerjs/sheets";
import { SheetsFilterService } from "@univerjs/sheets-filter";
import { getOrCreate } from "../../../../shared/index.ts";
import { areaContains, type CellArea, type SheetTable } from "../../../../shared/workbook/index.ts";
import { type Disposer, type GridRuntime, inReverse } from "../../grid/index.ts";
import type { LazyWorkbook, Ref } from "../../view/index.ts";
import { pivotLook, tableLook, withTableLook } from "./looks.ts";
import { pivotLooksOn, tablesOn } from "./tables-on.ts";

/** The area of a table or pivot table, with the format that it gives each cell. */
interface FormattedArea {
  readonly area: CellArea;
  formatAt(row: number, column: number): IStyleData;
}

const NONE: ReadonlySet<number> = new Set();
const PLAIN: IStyleData = {};
const MAX_COLUMNS = 16_384;

/**
 * Tells for each record whether it has the first stripe colour. Stripes alternate between the visible rows. Undefined if no
 * row is hidden.
 */
function visibleStripes(table: SheetTable, sheet: Worksheet, filtered: ReadonlySet<number>) {
  const { range, headerRowCount, totalsRowCount = 0, showRowStripes } = table;
  const rows = sheet.getRowManager().getRowData();
  const isFirst: boolean[] = [];
  let shown = 0;
  for (let row = range.startRow + headerRowCount; showRowStripes && row <= range.endRow - totalsRowCount; row++) {
    isFirst.push(shown % 2 === 0);
    if (!filtered.has(row) && rows[row]?.hd !== 1) shown++;
  }
  return shown === isFirst.length ? undefined : isFirst;
}

function formattedTable(table: SheetTable, sheet: Worksheet, filtered: ReadonlySet<number>): FormattedArea {
  const { range, headerRowCount, totalsRowCount = 0 } = table;
  const [first, last] = [range.startRow + headerRowCount, range.endRow - totalsRowCount];
  const isFirstStripe = visibleStripes(table, sheet, filtered);
  const looks = new Map<number, IStyleData>();
  return {
    area: range,
    formatAt(row, column) {
      const isOdd = isFirstStripe?.[row - first] ?? (row - first) % 2 === 0;
      // Apart from the edges, the cells of a column have only two formats.
      const alike = row > first && row < last ? first + 1 : row;
      return getOrCreate(looks, (alike * 2 + Number(isOdd)) * MAX_COLUMNS + column, () =>
        tableLook(table, row, column, isOdd),
      );
    },
  };
}

export function showTableLooks(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const injector = runtime.univer.__getInjector();
  const filters = injector.get(SheetsFilterService);
  let known = new Map<string, { readonly filtered: ReadonlySet<number>; readonly areas: readonly FormattedArea[] }>();
  /** The combined formats of tables and cells. In a long list, thousands of cells share one. */
  const combined = new WeakMap<IStyleData, WeakMap<IStyleData, IStyleData>>();

  function formattedAreas(state: LazyWorkbook, sheet: Worksheet): readonly FormattedArea[] {
    const sheetId = sheet.getSheetId();
    const filtered = filters.getFilterModel(sheet.getUnitId(), sheetId)?.filteredOutRows ?? NONE;
    const before = known.get(sheetId);
    if (before?.filtered === filtered) return before.areas;
    const areas = [
      ...tablesOn(state, sheetId).map((table) => formattedTable(table, sheet, filtered)),
      ...pivotLooksOn(state, sheetId).map((pivot): FormattedArea => {
        const looks = new Map<number, IStyleData>();
        return { area: pivot.range, formatAt: (row) => getOrCreate(looks, row, () => pivotLook(pivot, row)) };
      }),
    ];
    known.set(sheetId, { filtered, areas });
    return areas;
  }

  const forget = () => {
    known = new Map();
  };
  const changes = injector.get(ICommandService).onCommandExecuted(({ type }) => {
    if (type !== CommandType.MUTATION) return;
    forget();
    // The journal records a change after the grid, and cells may be read in between.
    queueMicrotask(forget);
  });
  const interceptor = injector.get(SheetInterceptorService).intercept(INTERCEPTOR_POINT.CELL_CONTENT, {
    id: "quorvel-table-looks",
    effect: InterceptorEffectEnum.Style,
    // This priority runs it before conditional formats, which override the table's.
    priority: InterceptCellContentPriority.CELL_IMAGE + 1,
    handler(cell, { row, col, worksheet, workbook }, next) {
      const state = lazyWorkbookRef.current;
      const found = state && formattedAreas(state, worksheet).find(({ area }) => areaContains(area, row, col));
      if (!found) return next(cell);
      const look = found.formatAt(row, col);
      const own = workbook.getStyles().get(cell?.s) ?? PLAIN;
      const s = getOrCreate(
        getOrCreate(combined, look, () => new WeakMap()),
        own,
        () => withTableLook(look, own, state?.file.styles[0]?.fontColor),
      );
      return next({ ...cell, s });
    },
  });
  return inReverse([() => changes.dispose(), () => interceptor.dispose()]);
}
