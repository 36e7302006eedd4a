import type { DrawingAnchor, VisualObject } from "../../../../shared/workbook/index.ts";
import { frameAt } from "../../drawings/index.ts";
import { historyOf } from "../../grid/index.ts";
import { isWorkbookBusy, setMessage, type ViewContext } from "../../view/index.ts";
import { addVisual, refusesChange } from "../editing/visual-changes.ts";
import { selectVisual, typeInVisual } from "../layer/visual-store.ts";
import { newVisualId, openSheet } from "../new-visual.ts";
import { t } from "../texts.ts";

const SIZE = { rows: 6, columns: 3 } as const;
const TEXT_BOX_SIZE = 4;

export function insertShape(context: ViewContext, shapeType: string, anchor: DrawingAnchor): void {
  const target = openSheet(context);
  if (!target || isWorkbookBusy(context)) return;
  const id = newVisualId("added-shape-", target.lazy);
  const isLine = shapeType.startsWith("line");
  addVisual(context, {
    id,
    sheetId: target.sheet.getSheetId(),
    kind: "shape",
    anchor,
    shapeType,
    ...(!isLine && { fillColor: "#DDEBF7" }),
  });
  selectVisual(id);
  setMessage(t.appShapeInserted());
}

/** Inserts a shape at the active cell. */
export function insertShapeHere(context: ViewContext, shapeType: string) {
  if (!context.lazyWorkbookRef.current) return setMessage(t.appShapeNeedsFile());
  const target = openSheet(context);
  if (target) insertShape(context, shapeType, frameAt(target.row, target.column, SIZE.rows, SIZE.columns));
}

/** Inserts a text box and starts editing its text. */
export function insertTextBox(context: ViewContext, shapeType = "rect") {
  const grid = context.gridRef.current;
  if (!grid) return;
  if (!context.lazyWorkbookRef.current) return setMessage(t.appShapeNeedsFile());
  if (!grid.api.getActiveWorkbook()?.getActiveSheet().getActiveRange()) return setMessage(t.appSelectCellFirst());
  const target = openSheet(context);
  const sheetId = target?.sheet.getSheetId();
  if (!target || !sheetId || refusesChange(context, { sheetId })) return;
  const textBox: VisualObject = {
    id: newVisualId("added-shape-", target.lazy),
    sheetId,
    kind: "shape",
    anchor: frameAt(target.row, target.column, TEXT_BOX_SIZE, TEXT_BOX_SIZE),
    shapeType,
    name: "TextBox",
    fillColor: "#FFFFFF",
    text: "Text",
  };
  addVisual(context, textBox);
  setMessage(t.appTextBoxInserted());
  typeInVisual(textBox.id, { inserted: historyOf(grid).topOf(grid.api.getActiveWorkbook()?.getId() ?? "") });
}
