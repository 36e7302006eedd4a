/** Tracks the visible cells of the shown sheet, with a margin so that most scrolling changes nothing. */
import { areaHolds, type CellArea } from "../../../../shared/workbook/index.ts";
import { type Disposer, type GridRuntime, visibleRange } from "../../grid/index.ts";
import "@univerjs/sheets-ui/facade";

export interface Sight {
  readonly unitId: string;
  readonly sheetId: string;
  /** There are several areas if rows or columns are frozen. */
  readonly areas: readonly CellArea[];
}

export interface CellsInSight {
  /** The visible areas of a sheet. There are none if another sheet is shown. */
  areasOf(unitId: string, sheetId: string): readonly CellArea[];
  onMoved(listener: (sight: Sight) => void): void;
  readonly dispose: Disposer;
}

/** The area that counts as visible until the grid is drawn for the first time. */
const FIRST_SCREEN: CellArea = { startRow: 0, endRow: 59, startColumn: 0, endColumn: 29 };
const SETTLE_MS = 60;

export function followCellsInSight({ api }: GridRuntime): CellsInSight {
  const listeners: ((sight: Sight) => void)[] = [];
  let sight: Sight | undefined;
  let main: CellArea | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function look(): void {
    const workbook = api.getActiveWorkbook();
    const sheet = workbook?.getActiveSheet();
    if (!workbook || !sheet) return;
    const [unitId, sheetId] = [workbook.getId(), sheet.getSheetId()];
    const seen = visibleRange(sheet) ?? FIRST_SCREEN;
    if (sight?.unitId === unitId && sight.sheetId === sheetId && main && areaHolds(main, seen)) return;
    main = withRoom(seen);
    const { xSplit, ySplit } = sheet.getFreeze();
    const rows = spans(ySplit, [main.startRow, main.endRow]);
    const columns = spans(xSplit, [main.startColumn, main.endColumn]);
    const areas = rows.flatMap(([startRow, endRow]) =>
      columns.map(([startColumn, endColumn]) => ({ startRow, endRow, startColumn, endColumn })),
    );
    sight = { unitId, sheetId, areas };
    for (const listener of listeners) listener(sight);
  }

  const lookSoon = () => {
    timer ??= setTimeout(() => {
      timer = undefined;
      look();
    }, SETTLE_MS);
  };
  const { Scroll, ActiveSheetChanged, SheetZoomChanged } = api.Event;
  const subscriptions = [Scroll, ActiveSheetChanged, SheetZoomChanged].map((event) => api.addEvent(event, lookSoon));
  return {
    areasOf(unitId, sheetId) {
      look();
      return sight?.unitId === unitId && sight.sheetId === sheetId ? sight.areas : [];
    },
    onMoved: (listener) => void listeners.push(listener),
    dispose() {
      clearTimeout(timer);
      for (const subscription of subscriptions) subscription.dispose();
    },
  };
}

function withRoom({ startRow, endRow, startColumn, endColumn }: CellArea): CellArea {
  const [height, width] = [endRow - startRow + 1, endColumn - startColumn + 1];
  return {
    startRow: Math.max(0, startRow - height),
    endRow: endRow + height,
    startColumn: Math.max(0, startColumn - Math.ceil(width / 2)),
    endColumn: endColumn + Math.ceil(width / 2),
  };
}

function spans(frozen: number, [start, end]: readonly [number, number]): readonly (readonly [number, number])[] {
  if (frozen <= 0 || start <= frozen) return [[frozen > 0 ? 0 : start, end]];
  return [
    [0, frozen - 1],
    [start, end],
  ];
}
