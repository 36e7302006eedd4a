import { showDialog } from "../../../ui-kit/index.ts";
import { keepTyping } from "../../ribbon/commands/handlers.ts";
import type { GridTarget } from "../../ribbon/grid-target.ts";
import type { ViewCommandContext } from "../../window/index.ts";
import { SubtotalDialog } from "./subtotal-dialog.tsx";
import { insertSubtotals, readSubtotalList, removeSubtotals } from "./subtotals.ts";

export async function openSubtotals(target: GridTarget, _: string, context: ViewCommandContext): Promise<void> {
  await keepTyping(target.workbook);
  const list = await readSubtotalList(target, context);
  if (!list) return;
  void showDialog((close) => (
    <SubtotalDialog
      list={list}
      insert={(request) => insertSubtotals(context, target, list, request)}
      removeAll={() => removeSubtotals(context, target, list)}
      onClose={() => close()}
    />
  ));
}
