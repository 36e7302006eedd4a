import {
  type IBorderData,
  type ICellData,
  ICommandService,
  type IStyleData,
  IUniverInstanceService,
  type Nullable,
  type ObjectMatrix,
  type Styles,
  UniverInstanceType,
  type Workbook,
} from "@univerjs/core";
import {
  type IInsertRowMutationParams,
  type IMoveRangeMutationParams,
  InsertRowMutation,
  type IReorderRangeMutationParams,
  type ISetRangeValuesMutationParams,
  MoveRangeMutation,
  RemoveRowMutation,
  ReorderRangeMutation,
  SetRangeValuesMutation,
} from "@univerjs/sheets";
import { getOrCreate, wholeNumbers } from "../../../../shared/index.ts";
import {
  areaContains,
  areasTouch,
  type CellArea,
  grownArea,
  type SheetTable,
} from "../../../../shared/workbook/index.ts";
import {
  type Disposer,
  type GridRuntime,
  inReverse,
  isWritingFile,
  type RowsChange,
  reorderedRows,
  wrapMethod,
} from "../../grid/index.ts";
import { tableLook } from "../../loader/index.ts";
import { bringsLook, tablesOn, uncoversLook, withoutLook } from "../../recording/index.ts";
import { type LazyWorkbook, nextTask, type Ref } from "../../view/index.ts";

type Place = Pick<IInsertRowMutationParams, "unitId" | "subUnitId">;
type MovedRows = Place & RowsChange;

/** The cells of a sheet, and the formats to which they refer. */
interface FormattedCells {
  readonly cells: ObjectMatrix<Nullable<ICellData>>;
  readonly styles: Styles;
}

function cellsOn({ univer }: GridRuntime, { unitId, subUnitId }: Place): FormattedCells | undefined {
  const workbooks = univer.__getInjector().get(IUniverInstanceService);
  const workbook = workbooks.getUnit<Workbook>(unitId, UniverInstanceType.UNIVER_SHEET);
  const sheet = workbook?.getSheetBySheetId(subUnitId);
  return workbook && sheet ? { cells: sheet.getCellMatrix(), styles: workbook.getStyles() } : undefined;
}

/** Keeps the stripes and borders of a table with its rows. Cells that move would take the table's colours along. */
export function keepStripesInPlace(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  function restripe(params: IReorderRangeMutationParams): void {
    const { subUnitId, range, order } = params;
    const state = lazyWorkbookRef.current;
    const sheet = cellsOn(runtime, params);
    const tables = state ? tablesOn(state, subUnitId).filter((table) => areasTouch(table.range, range)) : [];
    if (!sheet || tables.length === 0) return;
    const { cells, styles } = sheet;
    for (const table of tables) {
      for (let column = range.startColumn; column <= range.endColumn; column++) {
        const lookAt = looksOfColumn(table, column);
        for (const row of reorderedRows(params)) {
          const before = order[row] ?? row;
          if (!areaContains(table.range, row, column) || !areaContains(table.range, before, column)) continue;
          const [from, to] = [lookAt(before), lookAt(row)];
          const cell = cells.getValue(row, column);
          if (from !== to && cell) cells.setValue(row, column, { ...cell, s: inLook(styles.get(cell.s), from, to) });
        }
      }
    }
  }

  /**
   * Gives inserted rows the table's formats, and swaps the stripes of all rows below. Long tables are changed in
   * slices.
   */
  async function formatRowsFrom({ unitId, subUnitId, range, ranges = [range] }: MovedRows): Promise<void> {
    const first = ranges[0]?.startRow ?? 0;
    for (let row = first - 1, end = row + 1; row < end; row += ROWS_AT_ONCE) {
      // The first slice waits for the other parts of the change, so that the tables have their final places.
      await (row < first ? undefined : nextTask());
      const state = lazyWorkbookRef.current;
      const sheet = cellsOn(runtime, { unitId, subUnitId });
      if (!state || !sheet) return;
      const tables = tablesOn(state, subUnitId).filter((table) => table.range.startRow < first);
      end = Math.max(...tables.map((table) => table.range.endRow + 1), 0);
      const slice = Array.from({ length: ROWS_AT_ONCE }, (_, at) => row + at);
      for (const table of tables) addTableFormats(table, slice, sheet);
    }
  }

  /**
   * Corrects pasted and filled cells, which have the stripes of the rows from which they were copied, and cleared ones.
   */
  function formatWritten({ unitId, subUnitId, cellValue }: ISetRangeValuesMutationParams): void {
    const state = lazyWorkbookRef.current;
    const rows = Object.entries(cellValue ?? {}).flatMap(([row, cells]) =>
      Object.values(cells ?? {}).some((given) => bringsLook(given) || uncoversLook(given)) ? Number(row) : [],
    );
    if (!state || rows.length === 0) return;
    const sheet = cellsOn(runtime, { unitId, subUnitId });
    if (sheet) for (const table of tablesOn(state, subUnitId)) addTableFormats(table, rows, sheet);
  }

  const moving = [InsertRowMutation, RemoveRowMutation].map(({ id }) => id);
  const listener = runtime.univer
    .__getInjector()
    .get(ICommandService)
    .onCommandExecuted(({ id, params }) => {
      if (moving.includes(id)) void formatRowsFrom(params as MovedRows);
      if (id === MoveRangeMutation.id) {
        const { unitId, to, fromRange, toRange } = params as IMoveRangeMutationParams;
        const startRow = Math.min(fromRange.startRow, toRange.startRow);
        void formatRowsFrom({ unitId, subUnitId: to.subUnitId, range: { ...toRange, startRow } });
      }
      if (id === SetRangeValuesMutation.id && !isWritingFile()) formatWritten(params as ISetRangeValuesMutationParams);
    });
  return inReverse([
    () => listener.dispose(),
    wrapMethod(ReorderRangeMutation, "handler", (own) => (accessor, params) => {
      const isDone = own(accessor, params);
      if (isDone) restripe(params);
      return isDone;
    }),
  ]);
}

/** Gives cells the formats of the tables to which they belong now, and removes those of a table that they have left. */
export function applyTableFormats(
  runtime: GridRuntime,
  state: LazyWorkbook,
  place: Place,
  area: CellArea,
  haveLeft: boolean,
): void {
  const sheet = cellsOn(runtime, place);
  if (!sheet) return;
  const rows = wholeNumbers(area.startRow, area.endRow);
  const tables = tablesOn(state, place.subUnitId);
  const isLeft = ({ range }: SheetTable) => haveLeft && areasTouch(grownArea(range, { rows: 1, columns: 1 }), area);
  for (const table of tables.filter(isLeft)) removeTableFormats(table, area, sheet);
  // Another table may have moved to this place.
  for (const table of tables) addTableFormats(table, rows, sheet, area);
}

function removeTableFormats(table: SheetTable, area: CellArea, { cells, styles }: FormattedCells): void {
  const ownOf = withoutLook(table);
  for (let row = area.startRow; row <= area.endRow; row++)
    for (let column = area.startColumn; column <= area.endColumn; column++) {
      const cell = cells.getValue(row, column);
      const style = styles.get(cell?.s);
      if (cell && style) cells.setValue(row, column, { ...cell, s: styles.setValue(ownOf(style)) });
    }
}

const ROWS_AT_ONCE = 2000;

function addTableFormats(
  table: SheetTable,
  rows: readonly number[],
  { cells, styles }: FormattedCells,
  columns: Pick<CellArea, "startColumn" | "endColumn"> = table.range,
): void {
  const { startRow, endRow } = table.range;
  const startColumn = Math.max(columns.startColumn, table.range.startColumn);
  const endColumn = Math.min(columns.endColumn, table.range.endColumn);
  const ownOf = withoutLook(table);
  for (let column = startColumn; column <= endColumn; column++) {
    const lookAt = looksOfColumn(table, column);
    // The new formats are remembered, since thousands of cells in a long list share one.
    const dressed = new Map<IStyleData, Map<ICellData["s"], ICellData["s"]>>();
    for (const row of rows) {
      if (row < startRow || row > endRow) continue;
      const [cell, look] = [cells.getValue(row, column), lookAt(row)];
      const s = getOrCreate(
        getOrCreate(dressed, look, () => new Map()),
        cell?.s,
        () => {
          const own = ownOf(styles.get(cell?.s) ?? {});
          const bd = { ...look.bd, ...own.bd };
          const bg = own.bg?.rgb ? own.bg : (look.bg ?? own.bg);
          return styles.setValue({ ...look, ...own, ...(bg && { bg }), ...(Object.keys(bd).length > 0 && { bd }) });
        },
      );
      cells.setValue(row, column, { ...cell, s });
    }
  }
}

/** The table's formats for the cells of a column. Apart from the edges, there are only two, which alternate. */
function looksOfColumn(table: SheetTable, column: number): (row: number) => IStyleData {
  const { range, headerRowCount, totalsRowCount = 0 } = table;
  const [first, last] = [range.startRow + headerRowCount, range.endRow - totalsRowCount];
  const looks = new Map<number, IStyleData>();
  return (row) => {
    const alike = row > first + 1 && row < last ? first + 2 + ((row - first) % 2) : row;
    const known = looks.get(alike);
    if (known) return known;
    const look = tableLook(table, row, column);
    looks.set(alike, look);
    return look;
  };
}

/** Replaces the table's formats in a cell's style. The cell's own formats stay. */
function inLook(style: Nullable<IStyleData>, from: IStyleData, to: IStyleData): IStyleData {
  const { bg, bd, ...own } = style ?? {};
  // Formats from the file may have an empty fill, which counts as none.
  const fill = (bg?.rgb || undefined) === from.bg?.rgb ? to.bg : bg;
  const edges: IBorderData = { ...bd };
  for (const side of ["t", "b"] as const) {
    const [edge, former, next] = [bd?.[side], from.bd?.[side], to.bd?.[side]];
    if (edge?.s !== former?.s || edge?.cl?.rgb !== former?.cl?.rgb) continue;
    if (next) edges[side] = next;
    else delete edges[side];
  }
  return { ...own, ...(fill && { bg: fill }), ...(Object.keys(edges).length > 0 && { bd: edges }) };
}
