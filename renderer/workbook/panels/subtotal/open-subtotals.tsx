import { showDialog } from "../../../ui-kit/index.ts";
import { keepTyping, scrollCellIntoView } from "../../grid/index.ts";
import { type GridTarget, readyToOpen, type ViewCommandContext } from "../../view/index.ts";
import { SubtotalDialog } from "./subtotal-dialog.tsx";
import { insertSubtotals, readSubtotalList, removeSubtotals, type SubtotalRequest } from "./subtotals.ts";

export async function openSubtotals(target: GridTarget, _: string, context: ViewCommandContext): Promise<void> {
  await keepTyping(target.workbook);
  const list = await readyToOpen(context, (waiting) => readSubtotalList(target, waiting));
  if (!list) return;
  const { sheet, range } = target;
  const insert = async (request: SubtotalRequest) => {
    await insertSubtotals(context, target, list, request);
    // The grid has selected each inserted row.
    sheet.setActiveRange(range);
    void scrollCellIntoView(sheet, range.getRow(), range.getColumn());
  };
  void showDialog((close) => (
    <SubtotalDialog
      list={list}
      insert={insert}
      removeAll={() => removeSubtotals(context, target, list)}
      onClose={() => close()}
    />
  ));
}
