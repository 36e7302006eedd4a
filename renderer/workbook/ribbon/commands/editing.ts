/** History, clipboard, clearing, filling and finding. */
import { runSheetClipboardCommand } from "../../grid/index.ts";
import { type CommandHandler, type CommandHandlers, gridCommand, onSelection } from "../../view/index.ts";
import { enterFunction } from "./auto-function.ts";
import { setFormulaAtSelection } from "./contents.ts";
import { enterNow } from "./enter-now.ts";

const PASTE_KINDS: Readonly<Record<string, string>> = {
  values: "special-paste-value",
  formats: "special-paste-format",
  formulas: "special-paste-formula",
  "no-borders": "special-paste-besides-border",
  widths: "special-paste-col-width",
};

const clipboard = (kind: "copy" | "cut"): CommandHandler =>
  onSelection(({ runtime, workbook, api }) =>
    // In a cell that is being typed in, it is the selected text that people mean.
    workbook.isCellEditing() ? api.executeCommand(`univer.command.${kind}`) : runSheetClipboardCommand(runtime, kind),
  );

export const EDITING_COMMANDS: CommandHandlers = {
  undo: ({ gridRef }) => gridRef.current?.api.undo(),
  redo: ({ gridRef }) => gridRef.current?.api.redo(),
  copy: clipboard("copy"),
  cut: clipboard("cut"),
  paste: onSelection(({ runtime, workbook, api }, kind) =>
    workbook.isCellEditing()
      ? api.executeCommand("univer.command.paste")
      : runSheetClipboardCommand(runtime, "paste", PASTE_KINDS[kind]),
  ),
  "format-painter": gridCommand("sheet.command.set-once-format-painter"),
  "format-painter-lock": gridCommand("sheet.command.set-infinite-format-painter"),
  "clear-all": gridCommand("sheet.command.clear-selection-all"),
  "clear-formats": gridCommand("sheet.command.clear-selection-format"),
  "clear-contents": gridCommand("sheet.command.clear-selection-content"),
  "fill-down": gridCommand("sheet.command.copy-down"),
  "fill-right": gridCommand("sheet.command.copy-right"),
  "select-all": gridCommand("sheet.command.select-all"),
  "find-open": gridCommand("ui.operation.open-find-dialog"),
  "replace-open": gridCommand("ui.operation.open-replace-dialog"),
  "enter-now": enterNow,
  "set-formula": async (context, formula) => {
    const failure = await setFormulaAtSelection(context, formula);
    if (failure !== null) context.setMessage(failure);
  },
  autofn: enterFunction,
};
