import { type IFreeze, type IRange, IUniverInstanceService } from "@univerjs/core";
import type { Rect } from "@univerjs/engine-render";
import {
  getSheetCommandTarget,
  InsertColCommand,
  InsertRowCommand,
  MoveColsCommand,
  MoveRowsCommand,
  RemoveColByRangeCommand,
  RemoveColCommand,
  RemoveRowByRangeCommand,
  RemoveRowCommand,
  SetFrozenMutation,
  SheetInterceptorService,
} from "@univerjs/sheets";
import { HeaderFreezeRenderController } from "@univerjs/sheets-ui";
import {
  type Disposer,
  type GridRuntime,
  inReverse,
  type RowsChange,
  whenSheetsStart,
  wrapMethod,
} from "../../grid/index.ts";
import { spanOf } from "./moved-lines.ts";

const COMMANDS = new Map([
  [InsertRowCommand.id, ["row", "insert"]],
  [InsertColCommand.id, ["column", "insert"]],
  [RemoveRowCommand.id, ["row", "remove"]],
  [RemoveColCommand.id, ["column", "remove"]],
  [MoveRowsCommand.id, ["row", "move"]],
  [MoveColsCommand.id, ["column", "move"]],
] as const);

/**
 * Adjusts the frozen rows and columns of a sheet when rows and columns are inserted, removed or moved. The grid would
 * adjust those of the shown sheet, even if another one has changed.
 */
export function installFrozenLines(runtime: GridRuntime): Disposer {
  Reflect.set(HeaderFreezeRenderController.prototype, "_interceptorCommands", () => {});
  Reflect.set(HeaderFreezeRenderController.prototype, "_eventBinding", leaveLinesToBorders);
  return whenSheetsStart(runtime, () => inReverse([followLines(runtime), nameSheetOfRemoved(runtime)]));
}

interface FreezeLines {
  /** The first rows and columns behind the frozen ones. */
  readonly _changeToRow: number;
  readonly _changeToColumn: number;
  readonly _rowFreezeHeaderRect?: Rect;
  readonly _rowFreezeMainRect?: Rect;
  readonly _columnFreezeHeaderRect?: Rect;
  readonly _columnFreezeMainRect?: Rect;
}

/**
 * The line that marks the end of the frozen columns covers the border of the last frozen heading. People who drag there
 * want to resize the column, but the grid would freeze more of them. So the line doesn't react to the pointer.
 */
function leaveLinesToBorders(this: FreezeLines): void {
  const drawn = [
    [this._changeToRow, this._rowFreezeHeaderRect, this._rowFreezeMainRect],
    [this._changeToColumn, this._columnFreezeHeaderRect, this._columnFreezeMainRect],
  ] as const;
  for (const [first, ...lines] of drawn)
    for (const line of lines) {
      if (line) line.evented = false;
      if (first <= 0) line?.hide();
    }
}

function followLines({ univer }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const interception = injector.get(SheetInterceptorService).interceptCommand({
    getMutations({ id, params = {} }) {
      const [axis, kind] = COMMANDS.get(id) ?? [];
      const target = axis && getSheetCommandTarget(injector.get(IUniverInstanceService), params);
      if (!target) return { redos: [], undos: [] };
      const { unitId, subUnitId, worksheet } = target;
      const freeze = worksheet.getFreeze();
      const [start, split] = axis === "row" ? (["startRow", "ySplit"] as const) : (["startColumn", "xSplit"] as const);
      const { range, fromRange = range, toRange = range } = params as Readonly<Record<string, IRange>>;
      const { ranges = fromRange && [fromRange] } = params as Partial<RowsChange>;
      if (!fromRange || !toRange || !ranges) return { redos: [], undos: [] };
      const [[first, last], [before]] = [spanOf(axis, fromRange), spanOf(axis, toRange)];
      const [count, frozen] = [last - first + 1, freeze[start]];
      const spans = ranges.map((one) => spanOf(axis, one));
      const added = spans.reduce((sum, [from, to]) => (from < frozen + sum ? sum + to - from + 1 : sum), 0);
      const taken = spans.reduce((sum, [from, to]) => sum + Math.max(0, Math.min(to + 1, frozen) - from), 0);
      const change = kind === "insert" ? added : (kind === "move" && before < frozen ? count : 0) - taken;
      if (freeze[split] <= 0 || change === 0) return { redos: [], undos: [] };
      const place = (to: IFreeze) => ({
        id: SetFrozenMutation.id,
        params: { ...to, unitId, subUnitId, resetScroll: false },
      });
      const moved = { [start]: Math.max(1, frozen + change), [split]: Math.max(1, freeze[split] + change) };
      return { redos: [place({ ...freeze, ...moved })], undos: [place({ ...freeze })] };
    },
  });
  return () => interception.dispose();
}

/**
 * Adds the sheet to commands that remove rows and columns. The grid leaves it out, and other code would take the shown
 * sheet.
 */
function nameSheetOfRemoved({ univer }: GridRuntime): Disposer {
  let sheet: object | undefined;
  const remembering = (command: typeof RemoveRowByRangeCommand | typeof RemoveColByRangeCommand) =>
    wrapMethod(command, "handler", (own) => (accessor, params) => {
      sheet = params && { unitId: params.unitId, subUnitId: params.subUnitId };
      try {
        return own(accessor, params);
      } finally {
        sheet = undefined;
      }
    });
  return inReverse([
    remembering(RemoveRowByRangeCommand),
    remembering(RemoveColByRangeCommand),
    wrapMethod(
      univer.__getInjector().get(SheetInterceptorService),
      "onCommandExecute",
      (own) => (info) => own(sheet ? { ...info, params: { ...sheet, ...info.params } } : info),
    ),
  ]);
}
