/**
 * Fills long lists, by the fill handle or Ctrl+D, in slices. The grid would write, measure and record each cell on its
 * own while the page is blocked.
 */
import {
  Direction,
  type ICellData,
  IUndoRedoService,
  type Nullable,
  UndoCommand,
  type Worksheet,
} from "@univerjs/core";
import {
  AUTO_FILL_APPLY_TYPE,
  AutoFillCommand,
  AutoFillController,
  getPrimaryForRange,
  type IAutoFillCommandParams,
  type IAutoFillCopyDataPiece,
  type IAutoFillLocation,
  IAutoFillService,
  RefillCommand,
  SetSelectionsOperation,
} from "@univerjs/sheets";
import { wholeNumbers } from "../../../../shared/index.ts";
import { areasTouch, cellCountOf } from "../../../../shared/workbook/index.ts";
import { copiesBelow, offsetFormula } from "../../../../xlsx-runtime/formulas/index.ts";
import { type Disposer, type GridRuntime, inReverse, MANY_FILLED, wrapMethod } from "../../grid/index.ts";
import { doLongWork, type LongWork, runWorkbookTask, type ViewContext } from "../../view/index.ts";
import { filteredOutRows } from "../clipboard/filtered-rows.ts";
import { worksheetAt } from "../worksheet-at.ts";
import { type CellsToPut, putCells } from "./put-cells.ts";
import { rulesDiffer } from "./ruled-areas.ts";
import { sharedFormulas } from "./shared-formulas.ts";
import { t } from "./texts.ts";

/**
 * The private methods of the grid's own fill. For each column, they say which cells form a series, and by which rule.
 */
interface FillChoice {
  _getCopyData(location: IAutoFillLocation, direction: Direction): IAutoFillCopyDataPiece[];
  _shouldDisableSeries(columns: readonly IAutoFillCopyDataPiece[]): boolean;
  _getPreferredApplyType(columns: readonly IAutoFillCopyDataPiece[]): AUTO_FILL_APPLY_TYPE;
}

/** Returns a column's cell for the row that is filled. `at` counts the filled rows. */
type ColumnFill = (at: number, row: number) => Nullable<ICellData>;

const hasAny = (cell: ICellData) => Object.keys(cell).length > 0;

const { COPY, SERIES, ONLY_FORMAT, NO_FORMAT } = AUTO_FILL_APPLY_TYPE;

const PARTS: Readonly<Record<string, (cell: ICellData, now: ICellData) => ICellData>> = {
  [ONLY_FORMAT]: ({ s }, { s: _, ...content }) => ({ ...content, ...(s && { s }) }),
  [NO_FORMAT]: ({ s: _, ...content }, { s }) => ({ ...content, ...(s && { s }) }),
};

export function installLongFill(runtime: GridRuntime, view: ViewContext): Disposer {
  const injector = runtime.univer.__getInjector();
  const choice = injector.get(AutoFillController) as unknown as FillChoice;
  const fills = injector.get(IAutoFillService);
  const history = injector.get(IUndoRedoService);
  /** The last fill, which people can repeat in another way from the menu beside the filled cells. */
  let latest: { readonly step: unknown; readonly again: (type: AUTO_FILL_APPLY_TYPE) => Promise<boolean> } | undefined;

  function copierOf(sheet: Worksheet, row: number, column: number): ColumnFill {
    const { v, t: type, s, p, f, si } = sheet.getCellRaw(row, column) ?? {};
    const written = f ? ([f, row, column] as const) : si ? sharedFormulas(runtime, sheet)(si) : undefined;
    const formula = written && copiesBelow(offsetFormula(written[0], row - written[1], column - written[2]));
    const look = s && { s };
    // The source's result isn't copied with the formula: until the formula is computed, it would look like its own.
    if (formula) return (_at, toRow) => ({ ...look, f: formula(toRow - row) });
    const content = { ...(v !== undefined && v !== null && { v, ...(type && { t: type }) }), ...(p && { p }), ...look };
    return () => (hasAny(content) ? content : null);
  }

  function fillOf(
    sheet: Worksheet,
    groups: IAutoFillCopyDataPiece,
    column: number,
    rows: readonly number[],
    count: number,
    type: string,
  ) {
    const height = rows.length;
    const ofRows: ColumnFill[] = [];
    for (const rule of fills.getRules()) {
      const countOn = type === SERIES || type === NO_FORMAT ? rule.applyFunctions?.[SERIES] : undefined;
      for (const { data, index } of groups[rule.type] ?? []) {
        const inRest = index.filter((at) => at < count % height).length;
        const length = Math.floor(count / height) * index.length + inRest;
        const series = countOn?.({ data, index }, length, Direction.DOWN, groups);
        for (const [place, at] of index.entries()) {
          ofRows[at] = series
            ? (filled) => {
                const { v, t: kind, s } = series[Math.floor(filled / height) * index.length + place] ?? {};
                return { ...(v !== undefined && v !== null && { v, ...(kind && { t: kind }) }), ...(s && { s }) };
              }
            : copierOf(sheet, rows[at] ?? 0, column);
        }
      }
    }
    return (at: number, row: number) => ofRows[at % height]?.(at, row);
  }

  function* fill(sheet: Worksheet, { source, target, ...place }: IAutoFillLocation, type: string): LongWork<boolean> {
    const columns: ColumnFill[] = [];
    for (const [across, groups] of choice._getCopyData({ source, target, ...place }, Direction.DOWN).entries()) {
      columns.push(fillOf(sheet, groups, source.cols[across] ?? 0, source.rows, target.rows.length, type));
      yield 0;
    }
    const take = PARTS[type];
    const cellAt: CellsToPut["cellAt"] = (at, across, row, _column, now) => {
      const cell = columns[across]?.(at, row);
      if (!take) return cell;
      const taken = take(cell ?? {}, now ?? {});
      return hasAny(taken) ? taken : null;
    };
    return yield* putCells(runtime, { ...place, range: target, cellAt });
  }

  function typeOf(location: IAutoFillLocation): AUTO_FILL_APPLY_TYPE {
    const columns = choice._getCopyData(location, Direction.DOWN);
    const isNoSeries = choice._shouldDisableSeries(columns);
    fills.setDisableApplyType(SERIES, isNoSeries);
    return isNoSeries ? COPY : choice._getPreferredApplyType(columns);
  }

  async function fillDown(
    sheet: Worksheet,
    location: IAutoFillLocation,
    type: AUTO_FILL_APPLY_TYPE,
    startedAt = performance.now(),
  ): Promise<boolean> {
    latest = undefined;
    const isDone = await runWorkbookTask(view, () =>
      doLongWork(t.filling(), fill(sheet, location, type), { startedAt }),
    );
    if (!isDone) return false;
    const { source, target, unitId, subUnitId } = location;
    const [startRow = 0, startColumn = 0] = [source.rows[0], source.cols[0]];
    const workbook = runtime.api.getActiveWorkbook();
    if (workbook?.getId() === unitId && workbook.getActiveSheet().getSheetId() === subUnitId) {
      const [endRow = startRow, endColumn = startColumn] = [target.rows.at(-1), source.cols.at(-1)];
      const range = { startRow, startColumn, endRow, endColumn };
      const selections = [{ range, primary: getPrimaryForRange(range, sheet) }];
      await runtime.api.executeCommand(SetSelectionsOperation.id, { unitId, subUnitId, selections });
    }
    latest = { step: history.pitchTopUndoElement(), again: (other) => fillDown(sheet, location, other) };
    fills.autoFillLocation = location;
    fills.direction = Direction.DOWN;
    fills.applyType = type;
    fills.setShowMenu(true);
    return true;
  }

  return inReverse([
    wrapMethod(AutoFillCommand, "handler", (own) => (accessor, params) => {
      const startedAt = performance.now();
      const { sourceRange, targetRange, applyType, ...given } = params as IAutoFillCommandParams;
      const workbook = runtime.api.getActiveWorkbook();
      const { unitId = workbook?.getId() ?? "", subUnitId = workbook?.getActiveSheet().getSheetId() ?? "" } = given;
      const sheet = worksheetAt(runtime, unitId, subUnitId);
      const { startRow, endRow, startColumn, endColumn } = targetRange;
      const isDown =
        startRow === sourceRange.startRow &&
        endRow > sourceRange.endRow &&
        startColumn === sourceRange.startColumn &&
        endColumn === sourceRange.endColumn;
      if (!sheet || !isDown || cellCountOf(targetRange) <= MANY_FILLED) return own(accessor, params);
      const hasMore =
        rulesDiffer(runtime, sheet, targetRange) ||
        sheet.getMergeData().some((merged) => areasTouch(merged, targetRange)) ||
        wholeNumbers(startRow, endRow).some((row) => sheet.getRowStyle(row) !== sheet.getRowStyle(startRow));
      // The grid handles fills with rules, merged cells or different formats in its own way.
      if (hasMore) return own(accessor, params);
      const hidden = new Set(filteredOutRows(runtime, unitId, subUnitId, targetRange));
      const visible = (first: number, last: number) => wholeNumbers(first, last).filter((row) => !hidden.has(row));
      const cols = wholeNumbers(startColumn, endColumn);
      const location: IAutoFillLocation = {
        unitId,
        subUnitId,
        source: { rows: visible(startRow, sourceRange.endRow), cols },
        target: { rows: visible(sourceRange.endRow + 1, endRow), cols },
      };
      if (location.source.rows.length === 0) return own(accessor, params);
      return fillDown(sheet, location, applyType ?? typeOf(location), startedAt);
    }),
    wrapMethod(RefillCommand, "handler", (own) => async (accessor, params) => {
      const before = latest;
      if (!before || history.pitchTopUndoElement() !== before.step) return own(accessor, params);
      const { type } = params as { readonly type: AUTO_FILL_APPLY_TYPE };
      return (await runtime.api.executeCommand(UndoCommand.id)) && before.again(type);
    }),
  ]);
}
