import {
  type IAccessor,
  type ICellData,
  ICommandService,
  type IRange,
  ObjectMatrix,
  sequenceExecute,
  type Worksheet,
} from "@univerjs/core";
import { type GridRuntime, hasContent, historyOf } from "../../grid/index.ts";
import { cellsWritten } from "../clipboard/typed-texts.ts";

const EDGES = { row: ["startRow", "endRow"], column: ["startColumn", "endColumn"] } as const;

/**
 * Removes rows or columns, and keeps the contents of merged cells that only lose their first ones. The grid would remove
 * the name of a group with its first record, as the contents belong to the first cell. Both are one undo step.
 */
export function keepingMergedContents(
  runtime: GridRuntime,
  accessor: IAccessor,
  sheet: Worksheet,
  axis: "row" | "column",
  removed: readonly IRange[],
  remove: () => boolean,
): boolean {
  const [start, end] = EDGES[axis];
  const target = { unitId: sheet.getUnitId(), subUnitId: sheet.getSheetId() };
  const shown = runtime.api.getWorkbook(target.unitId)?.getSheetBySheetId(target.subUnitId);
  const kept = new ObjectMatrix<ICellData>();
  for (const merged of sheet.getMergeData()) {
    let first = merged[start];
    for (const range of removed) if (range[start] <= first && range[end] >= first) first = range[end] + 1;
    const { startRow, startColumn } = merged;
    const cell = sheet.getCellRaw(startRow, startColumn);
    if (first === merged[start] || first > merged[end] || !hasContent(cell)) continue;
    const own = typeof cell?.s === "string" ? sheet.getStyleDataByHash(cell.s) : cell?.s;
    const { bd: _, ...style } = own ?? {};
    const f = shown?.getRange(startRow, startColumn).getFormula() || null;
    const [row, column] = axis === "row" ? [first, startColumn] : [startRow, first];
    kept.setValue(row, column, { v: null, t: null, p: null, ...cell, s: style, f, si: null });
  }
  const { redos, undos } = cellsWritten(runtime, target, kept);
  if (redos.length === 0) return remove();
  const history = historyOf(runtime);
  const join = history.joinSteps(target.unitId);
  let isRemoved = false;
  try {
    if (!sequenceExecute(redos, accessor.get(ICommandService)).result) return false;
    history.pushUndoRedo({ unitID: target.unitId, undoMutations: undos, redoMutations: redos });
    isRemoved = remove();
    return isRemoved;
  } finally {
    const step = join();
    // If the removal is refused, the contents would be there twice, and sums would count them twice.
    if (step && !isRemoved) history.undoStep(step);
  }
}
