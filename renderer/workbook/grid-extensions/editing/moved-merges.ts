import {
  type ICellData,
  type ICommandInfo,
  type IMutationInfo,
  type IRange,
  IUniverInstanceService,
  type Nullable,
  Rectangle,
  Tools,
  type Worksheet,
} from "@univerjs/core";
import {
  AddWorksheetMergeMutation,
  getSheetCommandTarget,
  type IMoveRangeCommandParams,
  MoveRangeCommand,
  RemoveWorksheetMergeMutation,
  SetRangeValuesMutation,
  SheetInterceptorService,
} from "@univerjs/sheets";
import { movedArea } from "../../../../shared/workbook/index.ts";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../../grid/index.ts";
import { type Following, mergeControllerOf } from "./merge-controller.ts";

/** An empty cell. Its properties are null, since absent ones would be lost when the changes of a paste are joined. */
const EMPTIED: ICellData = { v: null, t: null, p: null, f: null, si: null, s: null, custom: null };
const NOTHING: Following = { redos: [], undos: [] };

const change = (id: string, sheet: Worksheet, params: object): IMutationInfo => ({
  id,
  params: { unitId: sheet.getUnitId(), subUnitId: sheet.getSheetId(), ...params },
});

function merging(id: string, sheet: Worksheet, merges: readonly IRange[]): IMutationInfo[] {
  return merges.length > 0 ? [change(id, sheet, { ranges: [...merges] })] : [];
}

/** The mutation that writes the cells of some ranges, either with their present content or empty. */
function cellsOf(sheet: Worksheet, ranges: readonly IRange[], isEmptied: boolean): IMutationInfo[] {
  const cellValue: Record<number, Record<number, Nullable<ICellData>>> = {};
  for (const { startRow, endRow, startColumn, endColumn } of ranges)
    for (let row = startRow; row <= endRow; row++) {
      const cells = cellValue[row] ?? {};
      cellValue[row] = cells;
      for (let column = startColumn; column <= endColumn; column++)
        cells[column] = isEmptied ? { ...EMPTIED } : Tools.deepClone(sheet.getCellRaw(row, column));
    }
  return ranges.length > 0 ? [change(SetRangeValuesMutation.id, sheet, { cellValue })] : [];
}

/**
 * Merged cells are moved only as a whole. So a title that is merged over a list stays in place when one column of the
 * list is moved. The grid would move the title, too. If the target is another sheet, it would move no merged cells at
 * all.
 */
export function keepMergesInPlace(runtime: GridRuntime): Disposer {
  const injector = runtime.univer.__getInjector();
  const workbooks = injector.get(IUniverInstanceService);

  function follow({ fromRange, toRange, ...move }: IMoveRangeCommandParams): Following {
    const target = getSheetCommandTarget(workbooks, { unitId: move.fromUnitId, subUnitId: move.fromSubUnitId });
    const source = target?.worksheet;
    const destination = move.toSubUnitId ? target?.workbook.getSheetBySheetId(move.toSubUnitId) : source;
    if (!source || !destination) return NOTHING;
    const atTarget = (range: IRange): IRange => ({ ...range, ...movedArea(range, fromRange, toRange) });
    const touched = source.getMergeData().filter((merge) => Rectangle.intersects(merge, fromRange));
    const moved = new Set(touched.filter((merge) => Rectangle.contains(fromRange, merge)));
    const covered = new Set(
      destination.getMergeData().filter((merge) => Rectangle.intersects(merge, toRange) && !moved.has(merge)),
    );
    const arrived = [...moved].map(atTarget);
    const staying = touched
      .filter((merge) => !moved.has(merge) && !covered.has(merge))
      .flatMap((merge) => Rectangle.getIntersects(merge, fromRange) ?? []);
    const emptied = staying.map(atTarget);
    return {
      redos: [
        ...merging(RemoveWorksheetMergeMutation.id, source, [...moved]),
        ...merging(RemoveWorksheetMergeMutation.id, destination, [...covered]),
        ...merging(AddWorksheetMergeMutation.id, destination, arrived),
        ...cellsOf(destination, emptied, true),
        ...cellsOf(source, staying, false),
      ],
      // Their contents are restored by the undo of the move itself.
      undos: [
        ...merging(RemoveWorksheetMergeMutation.id, destination, arrived),
        ...merging(AddWorksheetMergeMutation.id, destination, [...covered]),
        ...merging(AddWorksheetMergeMutation.id, source, [...moved]),
      ],
    };
  }
  const interceptor = injector.get(SheetInterceptorService).interceptCommand({
    getMutations: ({ id, params }: ICommandInfo) =>
      id === MoveRangeCommand.id && params ? follow(params as IMoveRangeCommandParams) : NOTHING,
  });
  return inReverse([
    () => interceptor.dispose(),
    wrapMethod(mergeControllerOf(runtime), "_handleMoveRangeCommand", () => () => NOTHING),
  ]);
}
