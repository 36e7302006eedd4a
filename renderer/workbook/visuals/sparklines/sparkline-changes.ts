/** New, changed and removed sparklines. */
import { errorMessage } from "../../../../shared/index.ts";
import { parseCell, type SparklineGroup } from "../../../../shared/workbook/index.ts";
import { pairSparklineCells, type ShownSparklineGroup, type SparklineChange } from "../../journal/index.ts";
import type { ViewContext } from "../../window/index.ts";
import { commitChange } from "../editing/visual-changes.ts";
import { t } from "../messages.ts";
import { placedSparklines } from "./shown-sparklines.ts";

export interface SparklineForm {
  readonly type: SparklineGroup["type"];
  readonly color: string;
  readonly dataRef: string;
  readonly locationRef: string;
}

function record(view: ViewContext, changes: readonly SparklineChange[]): void {
  const lazy = view.lazyWorkbookRef.current;
  if (!lazy) return;
  const { sparklineAdds } = lazy.editJournal;
  commitChange(view, lazy, {
    redo: () => void sparklineAdds.push(...changes),
    undo: () => {
      for (const change of changes) {
        const at = sparklineAdds.findIndex(({ id }) => id === change.id);
        if (at >= 0) sparklineAdds.splice(at, 1);
      }
    },
  });
}

const newId = (count: number) => `added-sparkline-${Date.now().toString(36)}-${count + 1}`;

export function removeSparklines(view: ViewContext, sheetId: string, group: ShownSparklineGroup): void {
  const count = view.lazyWorkbookRef.current?.editJournal.sparklineAdds.length ?? 0;
  const { type, cells } = group;
  record(view, [{ id: newId(count), sheetId, operation: "remove", type, cells: [...cells] }]);
}

/** Answers what is wrong with the ranges, if anything. */
export function setSparklines(
  view: ViewContext,
  form: SparklineForm,
  edited?: ShownSparklineGroup,
): string | undefined {
  const workbook = view.gridRef.current?.api.getActiveWorkbook();
  const lazy = view.lazyWorkbookRef.current;
  if (!workbook || !lazy) return t.appShapeNeedsFile();
  const sheets = workbook.getSheets().map((sheet) => ({ id: sheet.getSheetId(), name: sheet.getSheetName() }));
  const { sparklineAdds } = lazy.editJournal;
  try {
    const current = workbook.getActiveSheet();
    const pairing = pairSparklineCells(
      sheets,
      current.getSheetId(),
      form.dataRef.replace(/^=/, ""),
      form.locationRef.replace(/^=/, ""),
    );
    const { sheetId } = pairing;
    const cells = [...pairing.cells];
    const change = { id: newId(sparklineAdds.length), sheetId, type: form.type, color: form.color, cells };
    const kept = new Set(cells.map(({ cell }) => cell));
    const left = edited?.cells.filter(({ cell }) => !kept.has(cell)) ?? [];
    const isTaken = placedSparklines(lazy, sheetId).some(({ cell }) => kept.has(cell));
    record(view, [
      ...(edited && left.length > 0
        ? [
            {
              id: newId(sparklineAdds.length + 1),
              sheetId,
              operation: "remove" as const,
              type: edited.type,
              cells: left,
            },
          ]
        : []),
      {
        ...change,
        ...((edited || isTaken) && { operation: "replace" as const }),
        ...(edited && { groupId: edited.id }),
      },
    ]);
    const [first] = cells;
    const cell = parseCell(first?.cell);
    if (cell) current.getRange(cell.row, cell.column).activate();
    return undefined;
  } catch (error) {
    return errorMessage(error);
  }
}
