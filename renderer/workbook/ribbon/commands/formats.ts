/** Applies formats to the selected cells. */
import type { WorkbookStyleEdit } from "../../../../shared/workbook/index.ts";
import { keepTyping } from "../../grid/index.ts";
import { type StyleSnapshot, styleEditToGridStyle } from "../../journal/index.ts";
import { cellFormat } from "../../panels/index.ts";
import {
  activeCellOf,
  type CommandHandler,
  type GridTarget,
  gridTarget,
  onSelection,
  type ViewCommandContext,
} from "../../view/index.ts";
import { inOneStep } from "./one-step.ts";

export const formatOf = (target: GridTarget) => cellFormat(target.sheet, activeCellOf(target));

/** Formats the selected cells in a single undo step. */
export function applyStyle(context: ViewCommandContext, edit: WorkbookStyleEdit): void {
  const target = gridTarget(context);
  if (!target) return;
  inOneStep(target, () => {
    for (const [type, value] of Object.entries(styleEditToGridStyle(edit)))
      target.api.syncExecuteCommand("sheet.command.set-style", { style: { type, value } });
  });
}

/**
 * Creates a command that formats the selected cells. `editOf` gets the command's argument and the format of the active
 * cell.
 */
export function style(
  editOf: (argument: string, format: StyleSnapshot) => WorkbookStyleEdit | undefined,
): CommandHandler {
  return onSelection(async (target, argument, context) => {
    if (target.workbook.isCellEditing()) await keepTyping(target.workbook);
    const edit = editOf(argument, formatOf(target));
    return edit && applyStyle(context, edit);
  });
}
