import {
  Direction,
  type ICellData,
  ICommandService,
  type IMutationInfo,
  type IRange,
  type Nullable,
  ObjectMatrix,
  type Worksheet,
} from "@univerjs/core";
import {
  AUTO_FILL_APPLY_TYPE,
  AUTO_FILL_DATA_TYPE,
  AutoFillCommand,
  AutoFillController,
  AutoFillRules,
  AutoFillTools,
  type IAutoFillCommandParams,
  type IAutoFillCopyDataPiece,
  type IAutoFillLocation,
  IAutoFillService,
  type ISetRangeValuesMutationParams,
  SetRangeValuesMutation,
  SetSelectionsOperation,
  SheetCopyDownCommand,
  SheetCopyRightCommand,
  SheetInterceptorService,
  SheetsSelectionsService,
} from "@univerjs/sheets";
import { AutoFillUIController } from "@univerjs/sheets-ui";
import { wordsFor } from "../../../ui-kit/index.ts";
import { type Disposer, type GridRuntime, hasContent, inReverse, wrapMethod } from "../../grid/index.ts";
import { isSheetLoading, untilSheetIsWhole } from "../../reading/index.ts";
import { type LazyWorkbook, type Ref, setMessage } from "../../view/index.ts";
import { filteredOutRows } from "../clipboard/filtered-rows.ts";
import { areListed, nextInList, nextInYear } from "./filled-cycles.ts";
import { nextByHour, nextByMonth } from "./filled-months.ts";

interface FilledRows {
  _getAutoHeightUndoRedos(
    done: readonly IMutationInfo[],
    workbook: { getUnitId(): string },
    sheet: { getSheetId(): string },
  ): { redos: IMutationInfo[]; undos: IMutationInfo[] };
}

/**
 * Fits the heights of filled rows to all their cells, as after any other change. The grid would only consider the
 * filled cell, which has no height until its formula is computed.
 */
function fitFilledRows({ univer }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const commands = injector.get(ICommandService);
  const fills = injector.get(IAutoFillService) as unknown as FilledRows;
  return wrapMethod(fills, "_getAutoHeightUndoRedos", () => (done, workbook, sheet) => {
    const ranges = done.flatMap(({ id, params }) => {
      const { cellValue } = (id === SetRangeValuesMutation.id ? params : {}) as Partial<ISetRangeValuesMutationParams>;
      return cellValue ? [new ObjectMatrix(cellValue).getDataRange()] : [];
    });
    const place = { unitId: workbook.getUnitId(), subUnitId: sheet.getSheetId() };
    const { redos, undos } = injector.get(SheetInterceptorService).generateMutationsOfAutoHeight({ ...place, ranges });
    for (const { id, params } of redos) commands.syncExecuteCommand(id, params);
    return { redos, undos };
  });
}

/** The largest error of the grid's rounding to five decimals. */
const ROUNDED = 0.000_011;

/** The next values of a linear trend through the given ones, rounded to the precision of a cell. */
function nextOnLine(values: readonly number[], count: number): number[] {
  const middle = (values.length - 1) / 2;
  const mean = values.reduce((sum, value) => sum + value, 0) / values.length;
  const spread = values.reduce((sum, _, at) => sum + (at - middle) ** 2, 0);
  const slope = values.reduce((sum, value, at) => sum + (at - middle) * (value - mean), 0) / spread;
  return Array.from({ length: count }, (_, at) =>
    Number((mean + slope * (values.length + at - middle)).toPrecision(15)),
  );
}

/** Corrects filled series. The grid rounds them to five decimals, and can't continue months, hours or quarters. */
function fillExactly({ api }: GridRuntime, book: Ref<LazyWorkbook>): Disposer {
  function nextDates(cells: readonly Nullable<ICellData>[], count: number, isBackward: boolean) {
    const styles = api.getActiveWorkbook()?.getWorkbook().getStyles();
    const pattern = styles?.getStyleByCell(cells[0])?.n?.pattern ?? "General";
    const serials = cells.map((cell) => Number(cell?.v));
    const dates = { pattern, isBackward, date1904: book.current?.file.date1904 };
    return nextByMonth(serials, count, dates) ?? nextByHour(serials, count, dates);
  }
  const { numberRule, dateRule, extendNumberRule } = AutoFillRules;
  const disposers = [numberRule, dateRule, extendNumberRule].flatMap(({ type, applyFunctions }) => {
    const fill = applyFunctions?.[AUTO_FILL_APPLY_TYPE.SERIES];
    if (!applyFunctions || !fill) return [];
    applyFunctions[AUTO_FILL_APPLY_TYPE.SERIES] = (source, count, direction, copied) => {
      const isBackward = direction === Direction.LEFT || direction === Direction.UP;
      // When filling backwards, the grid reverses the cells itself.
      const cells = isBackward ? source.data.toReversed() : [...source.data];
      const texts = cells.map((cell) => String(cell?.v));
      const next =
        type === AUTO_FILL_DATA_TYPE.DATE
          ? nextDates(cells, count, isBackward)
          : type === AUTO_FILL_DATA_TYPE.EXTEND_NUMBER
            ? nextInYear(texts, count, isBackward)
            : undefined;
      const filled = fill(source, count, direction, copied);
      if (next) {
        if (isBackward) next.reverse();
        return filled.map((cell, at) => ({ ...cell, v: next[at] }));
      }
      if (cells.length < 2 || type === AUTO_FILL_DATA_TYPE.EXTEND_NUMBER) return filled;
      const values = cells.map((cell) => Number(cell?.v));
      const exact = nextOnLine(values, count);
      if (isBackward) exact.reverse();
      return filled.map((cell, at) => {
        const value = exact[at];
        // The grid would continue three numbers with a constant ratio as a growth series, which people choose
        // explicitly.
        const isOnLine = type === AUTO_FILL_DATA_TYPE.NUMBER || Math.abs(Number(cell?.v) - (value ?? 0)) < ROUNDED;
        return isOnLine && value !== undefined ? { ...cell, v: value } : cell;
      });
    };
    return () => {
      applyFunctions[AUTO_FILL_APPLY_TYPE.SERIES] = fill;
    };
  });
  return inReverse(disposers);
}

const textOf = (cell: Nullable<ICellData>) => String(cell?.v ?? "");

/**
 * Continues names such as 一月 and 星期日. The grid takes a name that is in two lists for one of the second, repeats
 * months, and loses its place after the last one.
 */
function continueNames(): Disposer {
  const { loopSeriesRule, chnWeek2Rule, chnWeek3Rule } = AutoFillRules;
  const own = [loopSeriesRule, chnWeek2Rule, chnWeek3Rule].map((rule) => [rule, { ...rule }] as const);
  for (const weekdays of [chnWeek2Rule, chnWeek3Rule]) weekdays.match = () => false;
  loopSeriesRule.match = (cell) => areListed(textOf(cell));
  loopSeriesRule.isContinue = ({ type, cellData }, cell) =>
    type === loopSeriesRule.type && areListed(textOf(cellData), textOf(cell));
  loopSeriesRule.applyFunctions = {
    [AUTO_FILL_APPLY_TYPE.SERIES]: ({ data }, count, direction) => {
      const isBackward = direction === Direction.LEFT || direction === Direction.UP;
      const cells = isBackward ? data.toReversed() : data;
      const next = nextInList(cells.map(textOf), count, isBackward);
      const filled = AutoFillTools.fillCopy([...cells], count);
      const named = next ? filled.map((cell, at) => ({ ...cell, v: next[at] })) : filled;
      return isBackward ? named.reverse() : named;
    },
  };
  return () => {
    for (const [rule, before] of own) Object.assign(rule, before);
  };
}

/**
 * Ctrl+D fills from the next visible cell above. In a filtered list, the grid would look at a hidden row and find
 * nothing.
 */
function fillFromVisible(runtime: GridRuntime): Disposer {
  const hook = runtime.univer
    .__getInjector()
    .get(ICommandService)
    .beforeCommandExecuted(({ id, params }) => {
      if (id !== AutoFillCommand.id || !params) return;
      const fill = params as IAutoFillCommandParams;
      const { sourceRange, targetRange, unitId, subUnitId } = fill;
      const isDown = sourceRange.startRow === sourceRange.endRow && sourceRange.startRow === targetRange.startRow;
      if (!isDown || targetRange.endRow === targetRange.startRow || !unitId || !subUnitId) return;
      const hidden = new Set(filteredOutRows(runtime, unitId, subUnitId, { startRow: 0, endRow: targetRange.endRow }));
      if (!hidden.has(sourceRange.startRow)) return;
      const rows = Array.from({ length: targetRange.endRow + 1 }, (_, row) => row).filter((row) => !hidden.has(row));
      const above = rows.filter((row) => row < sourceRange.startRow);
      const selected = rows.slice(above.length);
      const source = selected.length > 1 ? selected[0] : above.at(-1);
      if (source === undefined) return;
      fill.sourceRange = { ...sourceRange, startRow: source, endRow: source };
      fill.targetRange = { ...targetRange, startRow: source };
    });
  return () => hook.dispose();
}

/**
 * Keeps the selection after Ctrl+D and Ctrl+R. The grid would extend it to the source cell, which the next typed text
 * replaces.
 */
function keepSelection({ univer, api }: GridRuntime): Disposer {
  const selections = univer.__getInjector().get(SheetsSelectionsService);
  const keeps = [SheetCopyDownCommand, SheetCopyRightCommand].map((command) =>
    wrapMethod(command, "handler", (own) => async (accessor, params) => {
      const before = [...selections.getCurrentSelections()];
      const workbook = api.getActiveWorkbook();
      const place = { unitId: workbook?.getId(), subUnitId: workbook?.getActiveSheet().getSheetId() };
      const isDone = await own(accessor, params);
      if (isDone) await api.executeCommand(SetSelectionsOperation.id, { ...place, selections: before });
      return isDone;
    }),
  );
  return inReverse(keeps);
}

interface FillChoice {
  _getCopyData(location: IAutoFillLocation, direction: Direction): IAutoFillCopyDataPiece[];
  _getPreferredApplyType(lines: readonly IAutoFillCopyDataPiece[]): AUTO_FILL_APPLY_TYPE;
}

/**
 * Numbers the source cells of a fill by their visible rows. The grid numbers them by their distance from the first row,
 * and fails if a filter hides some rows in between.
 */
function numberVisibleRows({ univer }: GridRuntime): Disposer {
  const fills = univer.__getInjector().get(AutoFillController) as unknown as FillChoice;
  return wrapMethod(fills, "_getCopyData", (read) => (location, direction) => {
    const columns = read(location, direction);
    if (direction !== Direction.DOWN && direction !== Direction.UP) return columns;
    const { rows } = location.source;
    const places = new Map(rows.map((row, at) => [row - (rows[0] ?? 0), at]));
    for (const group of columns.flatMap((column) => Object.values(column).flat()))
      group.index = group.index.map((below) => places.get(below) ?? below);
    return columns;
  });
}

const SERIES_RULES = new Map(
  [AutoFillRules.numberRule, AutoFillRules.dateRule, AutoFillRules.extendNumberRule].map((rule) => [rule.type, rule]),
);

/**
 * Continues numbers in merged cells, or with empty cells between them, as one series. The grid would continue each on
 * its own.
 */
function continueOverEmptyCells({ univer }: GridRuntime): Disposer {
  const fills = univer.__getInjector().get(AutoFillController) as unknown as FillChoice;
  return wrapMethod(fills, "_getCopyData", (read) => (location, direction) => {
    const columns = read(location, direction);
    for (const column of columns) {
      const groups = Object.values(column).flat();
      const filled = groups.flatMap(({ data, index }) => index.filter((_, at) => hasContent(data[at])));
      filled.sort((one, other) => one - other);
      for (const [type, rule] of SERIES_RULES) {
        const joined: IAutoFillCopyDataPiece[string] = [];
        for (const group of column[type] ?? []) {
          const last = joined.at(-1);
          const isNext = last && filled.indexOf(group.index[0] ?? -1) === filled.indexOf(last.index.at(-1) ?? -1) + 1;
          if (last && isNext && rule.isContinue({ type, cellData: last.data.at(-1) }, group.data[0])) {
            last.data.push(...group.data);
            last.index.push(...group.index);
          } else joined.push(group);
        }
        column[type] = joined;
      }
    }
    return columns;
  });
}

/** Kinds of values that are copied if there is only one, and continued if there are several. */
const COPIED: ReadonlySet<string> = new Set([
  AUTO_FILL_DATA_TYPE.NUMBER,
  AUTO_FILL_DATA_TYPE.FORMULA,
  AUTO_FILL_DATA_TYPE.OTHER,
]);

/** Copies a single number. The grid would continue it as a series if formulas or texts are filled along with it. */
function copySingleNumbers({ univer }: GridRuntime): Disposer {
  const fills = univer.__getInjector().get(AutoFillController) as unknown as FillChoice;
  return wrapMethod(fills, "_getPreferredApplyType", (choose) => (lines) => {
    const isSingle = (line: IAutoFillCopyDataPiece) => {
      const cells = Object.entries(line).flatMap(([type, groups]) =>
        groups.flatMap(({ data }) => data.map(() => type)),
      );
      return cells.length <= 1 && cells.every((type) => COPIED.has(type));
    };
    const hasNumber = lines.some((line) => (line[AUTO_FILL_DATA_TYPE.NUMBER]?.length ?? 0) > 0);
    return hasNumber && lines.every(isSingle) ? AUTO_FILL_APPLY_TYPE.COPY : choose(lines);
  });
}

/** If Ctrl is held when the fill handle is released, copying and continuing a series are exchanged. */
function swapModeWithCtrl({ univer }: GridRuntime): Disposer {
  const fills = univer.__getInjector().get(AutoFillController) as unknown as FillChoice;
  let isHeld = false;
  const note = ({ ctrlKey, metaKey }: PointerEvent) => {
    isHeld = ctrlKey || metaKey;
  };
  // The capture phase comes before the grid's own listeners.
  globalThis.addEventListener?.("pointerup", note, true);
  const unwrap = wrapMethod(fills, "_getPreferredApplyType", (choose) => (cells) => {
    const usual = choose(cells);
    if (!isHeld) return usual;
    return usual === AUTO_FILL_APPLY_TYPE.COPY ? AUTO_FILL_APPLY_TYPE.SERIES : AUTO_FILL_APPLY_TYPE.COPY;
  });
  return () => {
    unwrap();
    globalThis.removeEventListener?.("pointerup", note, true);
  };
}

/**
 * Whether a cell belongs to a list. Exported files have empty texts in cells without a value, and these don't end the
 * list.
 */
const isTaken = (cell: Nullable<ICellData>) => hasContent(cell) || cell?.v === "";

interface FillEnd {
  _detectFillRange(source: IRange): IRange;
}

/** The area to fill, down to the end of the list beside the source. */
function besideNeighbours(sheet: Worksheet, source: IRange): IRange {
  const { startRow, startColumn, endColumn } = source;
  let [first, last, endRow] = [startColumn, endColumn, source.endRow];
  const isInRow = (row: number) => {
    for (let column = first; column <= last; column++)
      if ((column < startColumn || column > endColumn) && isTaken(sheet.getCellRaw(row, column))) return true;
    return false;
  };
  const isBeside = (column: number) => {
    for (let row = Math.max(0, startRow - 1); column >= 0 && row <= endRow + 1; row++)
      if (isTaken(sheet.getCellRaw(row, column))) return true;
    return false;
  };
  for (let isGrown = true; isGrown; ) {
    const before = last - first + endRow;
    while (isBeside(first - 1)) first--;
    while (isBeside(last + 1)) last++;
    while (isInRow(endRow + 1)) endRow++;
    isGrown = last - first + endRow > before;
  }
  return { startRow, startColumn, endColumn, endRow };
}

/**
 * A double click on the fill handle fills down to the end of the neighbouring list. The grid would stop at the first
 * gap in the next column, at the first filled cell, or at the last loaded row. So a corrected formula would not reach
 * the rows below.
 */
function fillBesideNeighbours({ api }: GridRuntime, book: Ref<LazyWorkbook>): Disposer {
  async function fillOnceWhole(lazy: LazyWorkbook, sheet: Worksheet, sourceRange: IRange): Promise<void> {
    await untilSheetIsWhole(lazy, sheet.getSheetId(), setMessage);
    const place = { unitId: sheet.getUnitId(), subUnitId: sheet.getSheetId() };
    const targetRange = besideNeighbours(sheet, sourceRange);
    if (targetRange.endRow > sourceRange.endRow)
      await api.executeCommand(AutoFillCommand.id, { ...place, sourceRange, targetRange });
  }
  return wrapMethod(AutoFillUIController.prototype as unknown as FillEnd, "_detectFillRange", () => (source) => {
    const sheet = api.getActiveWorkbook()?.getActiveSheet().getSheet();
    const lazy = book.current;
    if (!sheet) return source;
    if (!lazy || !isSheetLoading(lazy, sheet.getSheetId())) return besideNeighbours(sheet, source);
    fillOnceWhole(lazy, sheet, source).catch((error: unknown) => setMessage(wordsFor(error)));
    return source;
  });
}

/** Corrects filling by the fill handle, Ctrl+D and Ctrl+R. */
export function installFilledCells(runtime: GridRuntime, book: Ref<LazyWorkbook>): Disposer {
  return inReverse([
    fitFilledRows(runtime),
    fillExactly(runtime, book),
    continueNames(),
    fillFromVisible(runtime),
    continueOverEmptyCells(runtime),
    numberVisibleRows(runtime),
    keepSelection(runtime),
    copySingleNumbers(runtime),
    swapModeWithCtrl(runtime),
    fillBesideNeighbours(runtime, book),
  ]);
}
