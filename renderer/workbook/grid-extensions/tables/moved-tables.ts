/** Moves a table when all its cells are cut and pasted, or dragged. */
import { ICommandService, type IRange, type IUndoRedoItem } from "@univerjs/core";
import {
  type IMoveRangeCommandParams,
  type IMoveRangeMutationParams,
  MoveRangeCommand,
  MoveRangeMutation,
  SheetInterceptorService,
} from "@univerjs/sheets";
import { areaHolds, areasTouch, movedArea, type SheetTable } from "../../../../shared/workbook/index.ts";
import { defineMessages } from "../../../ui-kit/index.ts";
import { type GridTable, tablesOf } from "../../formulas/index.ts";
import { type Disposer, type GridRuntime, historyOf, inReverse, listenFirst, refuseCommand } from "../../grid/index.ts";
import { hooksFor, movePivotSources } from "../../journal/index.ts";
import { type LazyWorkbook, placeTable, type Ref, setMessage, type TablePlace } from "../../view/index.ts";
import { moveWithFilter } from "./resting-filters.ts";
import { tablesOn } from "./tables-on.ts";

const t = defineMessages({
  tablesKeepApart: [
    "那里已有表格，两个表格不能重叠。请把表格移到别处",
    "There is a table already, and two tables can't overlap. Move the table somewhere else",
  ],
});

/** The tables that are being moved, in their new places, by the range of the moved cells. */
const comingTables = new WeakMap<IRange, readonly SheetTable[]>();

export function moveTablesWithCells(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const injector = runtime.univer.__getInjector();
  const commands = injector.get(ICommandService);
  // Inserting and removing cells uses the same mutations, but there the tables were already moved.
  const hook = injector.get(SheetInterceptorService).interceptCommand({
    getMutations({ id, params }) {
      const state = lazyWorkbookRef.current;
      if (id !== MoveRangeCommand.id || !state) return { redos: [], undos: [] };
      const { fromRange, toRange, fromSubUnitId } = params as IMoveRangeCommandParams;
      const sheetId = fromSubUnitId ?? runtime.api.getActiveWorkbook()?.getActiveSheet().getSheetId() ?? "";
      const tables = tablesOn(state, sheetId).filter(({ range }) => areaHolds(fromRange, range));
      comingTables.set(
        fromRange,
        tables.map((table) => ({ ...table, range: movedArea(table.range, fromRange, toRange) })),
      );
      return { redos: [], undos: [] };
    },
  });

  /** Refuses to move a table onto another one, since tables can't overlap in a file. */
  const guard = listenFirst(commands, (command) => {
    const state = lazyWorkbookRef.current;
    if (command.id !== MoveRangeMutation.id || !state) return;
    const { from, to, fromRange } = command.params as IMoveRangeMutationParams;
    const coming = comingTables.get(fromRange) ?? [];
    const others = coming.length > 0 ? tablesOn(state, to.subUnitId) : [];
    const stays = ({ range }: SheetTable) => from.subUnitId !== to.subUnitId || !areaHolds(fromRange, range);
    if (!coming.some(({ range }) => others.some((other) => stays(other) && areasTouch(other.range, range)))) return;
    setMessage(t.tablesKeepApart());
    refuseCommand(commands, command, "a table would come to lie on another");
  });

  function place(state: LazyWorkbook, step: IUndoRedoItem, table: GridTable, from: TablePlace, to: TablePlace): void {
    const goTo = (there: TablePlace, here: TablePlace) => () => {
      placeTable(state, table.name, there);
      movePivotSources(state.editJournal, here, there);
    };
    const { undo, redo } = hooksFor(runtime, { undo: goTo(from, to), redo: goTo(to, from), outlivesSaves: true });
    goTo(to, from)();
    step.redoMutations.push(redo);
    step.undoMutations.unshift(undo);
  }

  function takeAlong(step: IUndoRedoItem): void {
    const state = lazyWorkbookRef.current;
    if (!state) return;
    for (const { id, params } of [...step.redoMutations]) {
      if (id !== MoveRangeMutation.id) continue;
      const { unitId, from, to, fromRange, toRange } = params as IMoveRangeMutationParams;
      const workbook = runtime.api.getWorkbook(unitId);
      const [sheet, target] = [from, to].map(({ subUnitId }) => workbook?.getSheetBySheetId(subUnitId));
      if (!comingTables.has(fromRange) || !sheet || !target) continue;
      const isMoved = ({ sheetId, area }: GridTable) => sheetId === from.subUnitId && areaHolds(fromRange, area);
      for (const table of tablesOf(state).filter(isMoved)) {
        const before = { ...table, columns: table.formerNames };
        const after = { ...before, sheetId: to.subUnitId, area: movedArea(table.area, fromRange, toRange) };
        const move = () => {
          place(state, step, table, before, after);
          return { ...table, sheetName: target.getSheetName(), area: after.area };
        };
        moveWithFilter({ runtime, state, sheet, step }, table, move, target);
      }
    }
  }
  return inReverse([() => hook.dispose(), () => guard.dispose(), historyOf(runtime).extendEachStep(takeAlong)]);
}
