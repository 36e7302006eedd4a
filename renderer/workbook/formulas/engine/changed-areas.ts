/**
 * Tells the engine which areas have changed when rows or columns move, when rows are sorted, or when many cells are
 * written. The engine itself would list such cells one by one, which takes seconds in a long list.
 */
import { type ICommandInfo, type IRange, type IUnitRange, ObjectMatrix } from "@univerjs/core";
import { FormulaDataModel, IActiveDirtyManagerService } from "@univerjs/engine-formula";
import {
  InsertColMutation,
  InsertRowMutation,
  type IReorderRangeMutationParams,
  type ISetRangeValuesMutationParams,
  MoveColsMutation,
  MoveRowsMutation,
  RemoveColMutation,
  RemoveRowMutation,
  ReorderRangeMutation,
  SetRangeValuesMutation,
} from "@univerjs/sheets";
import { TriggerCalculationController } from "@univerjs/sheets-formula";
import { areasTouch, FORMULA_MAX_COLUMN, FORMULA_MAX_ROW } from "../../../../shared/workbook/index.ts";
import {
  type Disposer,
  type GridRuntime,
  inReverse,
  lineShiftOf,
  type RowsChange,
  replacesCells,
  sortedAreaOf,
  type WholeCells,
  wrapMethod,
} from "../../grid/index.ts";
import { isShiftedArea, shiftedArea } from "./shifted-lines.ts";

const ROWS_MOVE: ReadonlySet<string> = new Set([InsertRowMutation.id, RemoveRowMutation.id, MoveRowsMutation.id]);
const COLUMNS_MOVE: ReadonlySet<string> = new Set([InsertColMutation.id, RemoveColMutation.id, MoveColsMutation.id]);

interface JoinsChanges {
  _mergeDirtyRanges(all: IUnitRange[], more: readonly IUnitRange[]): void;
}

interface MovedLines {
  readonly unitId: string;
  readonly subUnitId: string;
  readonly range?: IRange;
  readonly ranges?: RowsChange["ranges"];
  readonly sourceRange?: IRange;
  readonly targetRange?: IRange;
}

/** The areas of the written cells. Adjacent rows with the same columns form one area. */
function areasOf(cells: WholeCells): IRange[] {
  const areas: IRange[] = [];
  for (const [key, line] of Object.entries(cells)) {
    const [row, columns] = [Number(key), Object.keys(line)];
    if (columns.length === 0) continue;
    const [startColumn, endColumn] = [Number(columns[0]), Number(columns.at(-1))];
    const above = areas.at(-1);
    if (above?.endRow === row - 1 && above.startColumn === startColumn && above.endColumn === endColumn)
      above.endRow = row;
    else areas.push({ startRow: row, endRow: row, startColumn, endColumn });
  }
  return areas;
}

/** An area whose rows were only sorted. Each row kept all its cells in this area. */
interface SortedArea extends IUnitRange {
  readonly isSorted: true;
}

const isSortedArea = (changed: IUnitRange): changed is SortedArea => "isSorted" in changed;

/** A key by which equal changes are found. */
function changeKey(change: IUnitRange): string {
  const { startRow, endRow, startColumn, endColumn } = change.range;
  const marks = ["isSorted", "follows"].filter((mark) => mark in change);
  return [change.unitId, change.sheetId, startRow, endRow, startColumn, endColumn, ...marks].join();
}

const isSameArea = (one: IUnitRange, other: IUnitRange) =>
  one.unitId === other.unitId &&
  one.sheetId === other.sheetId &&
  one.range.startRow === other.range.startRow &&
  one.range.endRow === other.range.endRow &&
  one.range.startColumn === other.range.startColumn &&
  one.range.endColumn === other.range.endColumn;

/**
 * The sorted area, if sorting it is the only change. Undefined if there are others: then the sorted rows may contain
 * results that were already out of date.
 */
export function onlySorted(changes: readonly IUnitRange[]): SortedArea | undefined {
  const [first] = changes;
  const isAlone = first && isSortedArea(first) && changes.every((one) => isSortedArea(one) && isSameArea(one, first));
  return isAlone ? first : undefined;
}

export function installChangedAreas({ univer }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const formulas = injector.get(FormulaDataModel);

  function dirtyRanges(unitId: string, sheetId: string, areas: readonly IRange[]) {
    // A change in the cells that a formula spills into also concerns the formula, which stands in the first of them.
    const spilled: IRange[] = [];
    new ObjectMatrix(formulas.getArrayFormulaRange()[unitId]?.[sheetId] ?? {}).forValue((_row, _column, area) => {
      const { startRow, startColumn } = area;
      if (areas.some((changed) => areasTouch(area, changed)))
        spilled.push({ startRow, startColumn, endRow: startRow, endColumn: startColumn });
    });
    return [...areas, ...spilled].map((range) => ({ unitId, sheetId, range }));
  }

  /** Sorting counts as an ordinary change if the area contains formulas that spill: these have to be computed again. */
  function sortedRanges(unitId: string, sheetId: string, area: IRange): IUnitRange[] {
    const ranges = dirtyRanges(unitId, sheetId, [area]);
    return ranges.length === 1 ? ranges.map((range): SortedArea => ({ ...range, isSorted: true })) : ranges;
  }

  const sorted = {
    commandId: ReorderRangeMutation.id,
    getDirtyData({ params }: ICommandInfo) {
      const { unitId, subUnitId, range } = params as IReorderRangeMutationParams;
      const area = sortedAreaOf(params ?? {});
      return {
        dirtyRanges: area ? sortedRanges(unitId, subUnitId, area) : dirtyRanges(unitId, subUnitId, [range]),
        clearDependencyTreeCache: { [unitId]: { [subUnitId]: "1" } },
      };
    },
  };

  /**
   * After rows or columns have moved, a formula such as INDEX(A:A,10) returns another cell's value. So all cells from
   * the first moved one on count as changed. The engine itself only reports cells that were removed.
   */
  const moved = (commandId: string) => ({
    commandId,
    getDirtyData({ params }: ICommandInfo) {
      const lines = params as MovedLines;
      const { unitId, subUnitId } = lines;
      const all = [lines.ranges?.[0], lines.range, lines.sourceRange, lines.targetRange].flatMap((one) => one ?? []);
      const isOfRows = ROWS_MOVE.has(commandId);
      const first = Math.min(...all.map(({ startRow, startColumn }) => (isOfRows ? startRow : startColumn)));
      const [startRow, startColumn] = isOfRows ? [first, 0] : [0, first];
      const area = { startRow, startColumn, endRow: FORMULA_MAX_ROW, endColumn: FORMULA_MAX_COLUMN };
      const shift = lineShiftOf(commandId, lines);
      return {
        dirtyRanges: dirtyRanges(unitId, subUnitId, [area]).map((changed) =>
          shift && "delta" in shift && changed.range === area ? shiftedArea(changed, shift) : changed,
        ),
        clearDependencyTreeCache: { [unitId]: { [subUnitId]: "1" } },
      };
    },
  });

  // The method is replaced on the prototype, since the controller can't be created before the engine has started.
  const controller = TriggerCalculationController.prototype as unknown as JoinsChanges;
  const restoreJoining = wrapMethod(controller, "_mergeDirtyRanges", () => (all, more) => {
    // An equal area from before an insertion or removal means other cells, so only later ones count as duplicates.
    const known = new Set(all.slice(all.findLastIndex(isShiftedArea) + 1).map(changeKey));
    for (const change of more) {
      const name = changeKey(change);
      if (isShiftedArea(change)) known.clear();
      else if (known.has(name)) continue;
      else known.add(name);
      all.push(change);
    }
  });
  const restoreChanges = wrapMethod(injector.get(IActiveDirtyManagerService), "get", (get) => (id) => {
    if (id === ReorderRangeMutation.id) return sorted;
    if (ROWS_MOVE.has(id) || COLUMNS_MOVE.has(id)) return moved(id);
    const own = get(id);
    if (id !== SetRangeValuesMutation.id || !own) return own;
    return {
      commandId: id,
      getDirtyData(command) {
        const params = command.params as ISetRangeValuesMutationParams;
        if (!replacesCells(params)) return own.getDirtyData(command);
        const area = sortedAreaOf(params);
        if (area) return { dirtyRanges: sortedRanges(params.unitId, params.subUnitId, area) };
        const areas = areasOf((params.cellValue ?? {}) as WholeCells);
        return { dirtyRanges: dirtyRanges(params.unitId, params.subUnitId, areas) };
      },
    };
  });
  return inReverse([restoreJoining, restoreChanges]);
}
