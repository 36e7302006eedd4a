/** The sheets of a workbook, of which the shown one is meant. */
import { confirm, defineMessages } from "../../../ui-kit/index.ts";
import { keepTyping } from "../../grid/index.ts";
import { type CommandHandlers, type GridTarget, onSelection } from "../../view/index.ts";

const t = defineMessages({
  deleteTitle: ["删除工作表“{name}”？", "Delete the sheet “{name}”?"],
  deleteText: [
    "其中的内容会一并删除，引用它的公式将无法计算。",
    "Its contents go with it, and formulas that refer to it can no longer be worked out.",
  ],
  delete: ["删除", "Delete"],
});

/** One of the grid's own commands for the shown sheet. What is being typed is kept first. */
async function change({ api, workbook, sheet }: GridTarget, id: string, params?: object): Promise<unknown> {
  const subUnitId = sheet.getSheetId();
  await keepTyping(workbook);
  return api.executeCommand(id, { unitId: workbook.getId(), subUnitId, ...params });
}

const ofSheet = (id: string) => onSelection((target) => change(target, id));

export const SHEET_COMMANDS: CommandHandlers = {
  "insert-sheet": onSelection((target) =>
    change(target, "sheet.command.insert-sheet", { index: target.sheet.getIndex() }),
  ),
  "delete-sheet": onSelection(async (target) => {
    const title = t.deleteTitle({ name: target.sheet.getSheetName() });
    const isMeant = await confirm({ title, message: t.deleteText(), confirmLabel: t.delete(), danger: true });
    return isMeant && change(target, "sheet.command.remove-sheet");
  }),
  "rename-sheet": ofSheet("sheet.operation.rename-sheet"),
  "copy-sheet": ofSheet("sheet.command.copy-sheet"),
  "hide-sheet": ofSheet("sheet.command.set-worksheet-hidden"),
  "show-sheet": onSelection((target, subUnitId) => change(target, "sheet.command.set-worksheet-show", { subUnitId })),
  "tab-color": onSelection((target, color) =>
    change(target, "sheet.command.set-tab-color", { value: color === "none" ? null : color }),
  ),
};
