import {
  FormatPainterStatus,
  IEditorBridgeService,
  IFormatPainterService,
  SetFormatPainterOperation,
} from "@univerjs/sheets-ui";
import { defineMessages, type RibbonGroup } from "../../../ui-kit/index.ts";
import { keepTyping } from "../../grid/index.ts";
import { type CommandHandler, onSelection } from "../../view/index.ts";
import { runClipboardCommand } from "../../visuals/index.ts";
import { controlFor, defineAction, defineCommand, sendCommand } from "../command.ts";
import { hasWorkbook, type RibbonState, ribbonStore } from "../state.ts";

const t = defineMessages({
  clipboard: ["剪贴板", "Clipboard"],
  paste: ["粘贴", "Paste"],
  pasteValues: ["粘贴数值", "Paste Values"],
  pasteFormulas: ["粘贴公式", "Paste Formulas"],
  pasteFormats: ["粘贴格式", "Paste Formats"],
  pasteNoBorders: ["无边框粘贴", "Paste without Borders"],
  pasteWidths: ["粘贴列宽", "Paste Column Widths"],
  cut: ["剪切", "Cut"],
  copy: ["复制", "Copy"],
  formatPainter: ["格式刷", "Format Painter"],
  formatPainterNote: [
    "选择要套用格式的单元格。双击可连续套用，按 Esc 结束。",
    "Then select the cells that get the format. A double-click goes on with it until you press Esc.",
  ],
});

const PASTE_KINDS: Readonly<Record<string, string>> = {
  values: "special-paste-value",
  formats: "special-paste-format",
  formulas: "special-paste-formula",
  "no-borders": "special-paste-besides-border",
  widths: "special-paste-col-width",
};

/**
 * Switches the format painter. After a click, it applies the format once, and after a double click until it is switched
 * off. A later click switches it off.
 */
const paint = onSelection(async ({ runtime, workbook, api }, choice) => {
  await keepTyping(workbook);
  const now = runtime.univer.__getInjector().get(IFormatPainterService).getStatus();
  const isDouble = now === FormatPainterStatus.ONCE && choice === "double";
  const next = isDouble ? FormatPainterStatus.INFINITE : FormatPainterStatus.ONCE;
  const status = choice === "off" || (now !== FormatPainterStatus.OFF && !isDouble) ? FormatPainterStatus.OFF : next;
  return api.executeCommand(SetFormatPainterOperation.id, { status });
});

const formatPainter = defineCommand("format-painter", {
  label: t.formatPainter,
  description: t.formatPainterNote,
  icon: "formatPainter",
  checked: (state) => state.painting,
  run: paint,
});

const take = (kind: "copy" | "cut"): CommandHandler =>
  onSelection(({ workbook, api }, _, context) =>
    // While a cell is being edited, the command is for the selected text in it.
    workbook.isCellEditing() ? api.executeCommand(`univer.command.${kind}`) : runClipboardCommand(context, kind),
  );

export const paste = defineCommand("paste", {
  enabled: hasWorkbook,
  label: t.paste,
  icon: "paste",
  run: onSelection(({ workbook, api }, kind, context) =>
    workbook.isCellEditing()
      ? api.executeCommand("univer.command.paste")
      : runClipboardCommand(context, "paste", PASTE_KINDS[kind]),
  ),
});
export const cut = defineCommand("cut", { enabled: hasWorkbook, label: t.cut, icon: "cut", run: take("cut") });
export const copy = defineCommand("copy", {
  enabled: hasWorkbook,
  label: t.copy,
  icon: "copy",
  // A copy is never refused, because it changes nothing. After a refusal, the next paste would insert an earlier copy.
  waits: true,
  run: take("copy"),
});
export const PASTE_SPECIAL = [
  controlFor(paste, { choice: "values", label: t.pasteValues }),
  controlFor(paste, { choice: "formulas", label: t.pasteFormulas }),
  controlFor(paste, { choice: "formats", label: t.pasteFormats }),
  controlFor(paste, { choice: "no-borders", label: t.pasteNoBorders }),
  controlFor(paste, { choice: "widths", label: t.pasteWidths }),
];

/** Opens the menu for pasting, for which there is a key but no button. */
defineAction(
  "paste-special-open",
  onSelection(({ runtime }) => {
    const cell = runtime.univer.__getInjector().get(IEditorBridgeService).getLatestEditCellState();
    if (!cell) return;
    const { position, canvasOffset } = cell;
    const [x, y] = [canvasOffset.left + position.startX, canvasOffset.top + position.endY];
    ribbonStore.setState({ contextMenu: { x, y, over: "pasting" } });
  }),
  { "Mod+Alt+KeyV": "" },
);

export const CLIPBOARD_GROUP: RibbonGroup<RibbonState> = {
  id: "clipboard",
  label: t.clipboard,
  icon: "paste",
  items: [
    { kind: "split", command: paste, items: [paste, "separator", ...PASTE_SPECIAL] },
    {
      kind: "stack",
      items: [
        cut,
        copy,
        {
          ...formatPainter,
          run: (_, clicks) => sendCommand(clicks === 2 ? `${formatPainter.id}:double` : formatPainter.id),
        },
      ],
    },
  ],
};
