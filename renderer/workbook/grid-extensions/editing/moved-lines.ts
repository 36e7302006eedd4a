import { ICommandService, type IRange, IUniverInstanceService } from "@univerjs/core";
import {
  getSheetCommandTarget,
  type IMoveColsCommandParams,
  type IMoveRowsCommandParams,
  MoveColsCommand,
  MoveRowsCommand,
} from "@univerjs/sheets";
import {
  SetSheetsFilterCriteriaMutation,
  SetSheetsFilterRangeMutation,
  SheetsFilterService,
} from "@univerjs/sheets-filter";
import { type Shift, shiftArea, shiftIndex } from "../../../../xlsx-runtime/formulas/index.ts";
import {
  type Disposer,
  type GridRuntime,
  inReverse,
  listenFirst,
  refuseCommand,
  wrapMethod,
} from "../../grid/index.ts";
import { type FilterChanges, filterControllerOf, hideRecords } from "../tables/filter-controller.ts";

type Move = IMoveRowsCommandParams | IMoveColsCommandParams;

export const spanOf = (axis: Shift["axis"], { startRow, endRow, startColumn, endColumn }: IRange) =>
  axis === "row" ? ([startRow, endRow] as const) : ([startColumn, endColumn] as const);

/**
 * Corrects moves of whole rows and columns. The grid fails if these are dropped at their old place, or have a filter.
 */
export function installMovedLines(runtime: GridRuntime): Disposer {
  const injector = runtime.univer.__getInjector();
  const commands = injector.get(ICommandService);
  const filters = injector.get(SheetsFilterService);
  const hook = listenFirst(commands, (command) => {
    if (command.id !== MoveRowsCommand.id && command.id !== MoveColsCommand.id) return;
    const { fromRange, toRange } = command.params as Move;
    const axis = command.id === MoveRowsCommand.id ? "row" : "column";
    const [[first, last], [before]] = [spanOf(axis, fromRange), spanOf(axis, toRange)];
    if (before >= first && before <= last + 1) refuseCommand(commands, command, "the lines are there already");
    const target = getSheetCommandTarget(injector.get(IUniverInstanceService), command.params as Move);
    const filtered = target && filters.getFilterModel(target.unitId, target.subUnitId)?.getRange();
    if (axis === "column" || !filtered || first > filtered.startRow || last < filtered.startRow) return;
    if (last >= filtered.endRow) return;
    filters.setFilterErrorMsg("sheets-filter.msg.filter-header-forbidden");
    refuseCommand(commands, command, "a filter would lose its header");
  });

  /** Moves the grid's filter in the same way as a save moves the file's filter. */
  function follow(shift: Shift, unitId: string, subUnitId: string): FilterChanges {
    const filter = filters.getFilterModel(unitId, subUnitId);
    const range = filter?.getRange();
    const moved = range && shiftArea(range, shift);
    if (!filter || !range || !moved) return { redos: [], undos: [] };
    const sheet = { unitId, subUnitId };
    const place = (to: IRange) => ({ id: SetSheetsFilterRangeMutation.id, params: { ...sheet, range: to } });
    const criteria: { readonly from: number; readonly to: number; readonly own: object }[] = [];
    for (let from = range.startColumn; shift.axis === "column" && from <= range.endColumn; from += 1) {
      const own = filter.getFilterColumn(from)?.serialize();
      if (own) criteria.push({ from, to: shiftIndex(from, shift) ?? -1, own });
    }
    const set = (col: number, own: object | null) => ({
      id: SetSheetsFilterCriteriaMutation.id,
      params: { ...sheet, col, criteria: own && { ...own, colId: col } },
    });
    const kept = criteria.filter(({ to }) => to >= moved.startColumn && to <= moved.endColumn);
    const hidden = new Set([...filter.filteredOutRows].flatMap((row) => shiftIndex(row, shift) ?? []));
    return {
      redos: [
        ...criteria.map(({ from }) => set(from, null)),
        place({ ...range, ...moved }),
        ...kept.map(({ to, own }) => set(to, own)),
        ...(shift.axis === "row" ? [hideRecords(sheet, hidden)] : []),
      ],
      undos: [...kept.map(({ to }) => set(to, null)), place(range), ...criteria.map(({ from, own }) => set(from, own))],
    };
  }
  const shiftOf = (axis: Shift["axis"], { fromRange, toRange }: Move): Shift => {
    const [[index, last], [before]] = [spanOf(axis, fromRange), spanOf(axis, toRange)];
    return { axis, index, count: last - index + 1, before };
  };
  const moves = filterControllerOf(runtime);
  return inReverse([
    () => hook.dispose(),
    wrapMethod(
      moves,
      "_handleMoveRowsCommand",
      () =>
        (move, ...sheet) =>
          follow(shiftOf("row", move), ...sheet),
    ),
    wrapMethod(
      moves,
      "handleMoveColsCommand",
      () =>
        (move, ...sheet) =>
          follow(shiftOf("column", move), ...sheet),
    ),
    // The grid's own method ignores columns that are inserted near the end.
    wrapMethod(
      moves,
      "handleInsertColCommand",
      () =>
        ({ startColumn, endColumn }, ...sheet) =>
          follow({ axis: "column", start: startColumn, delta: endColumn - startColumn + 1 }, ...sheet),
    ),
  ]);
}
