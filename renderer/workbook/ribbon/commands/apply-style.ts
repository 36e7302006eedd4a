import type { WorkbookStyleEdit } from "../../../../shared/workbook/index.ts";
import { styleEditToGridStyle } from "../../journal/index.ts";
import { gridTarget, type ViewCommandContext } from "../../view/index.ts";
import { inOneStep } from "./one-step.ts";

/** Gives the selected cells a format; one undo takes it back. */
export function applyStyle(context: ViewCommandContext, edit: WorkbookStyleEdit): void {
  const target = gridTarget(context);
  if (!target) return;
  inOneStep(target, () => {
    for (const [type, value] of Object.entries(styleEditToGridStyle(edit)))
      target.api.syncExecuteCommand("sheet.command.set-style", { style: { type, value } });
  });
}
