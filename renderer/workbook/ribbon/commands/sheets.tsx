/** Commands for whole sheets, which the sheets' tabs and their context menu send. */
import { pause } from "../../../../shared/index.ts";
import { ColorPicker, confirm, defineMessages, type MenuEntry, PopoverAt } from "../../../ui-kit/index.ts";
import { historyOf, keepTyping, wrapMethod } from "../../grid/index.ts";
import { type GridTarget, gridCommand, gridTarget, onSelection } from "../../view/index.ts";
import { controlFor, defineAction, defineCommand, type Opening, send, sendCommand } from "../command.ts";
import { hasWorkbook, type RibbonState } from "../state.ts";

const t = defineMessages({
  insertSheet: ["插入工作表", "Insert Sheet"],
  copySheet: ["创建副本", "Duplicate"],
  renameSheet: ["重命名", "Rename"],
  deleteSheet: ["删除", "Delete"],
  deleteTitle: ["删除工作表“{name}”？", "Delete the sheet “{name}”?"],
  deleteText: [
    "其中的内容会一并删除，引用它的公式将无法计算。",
    "Its contents go with it, and formulas that refer to it can no longer be worked out.",
  ],
  tabColor: ["工作表标签颜色", "Tab Color"],
  noColor: ["无颜色", "No color"],
  hideSheet: ["隐藏", "Hide"],
  showSheet: ["取消隐藏", "Unhide"],
  lastSheet: ["工作簿至少要有一张可见的工作表", "A workbook shows at least one sheet"],
});

export const SHEET_TAB = '[data-u-comp="slide-tab-item"]';

/** Runs a command of the grid on the visible sheet, after the cell that is being edited has been saved. */
async function change({ api, workbook, sheet }: GridTarget, id: string, params?: object): Promise<unknown> {
  const subUnitId = sheet.getSheetId();
  await keepTyping(workbook);
  return api.executeCommand(id, { unitId: workbook.getId(), subUnitId, ...params });
}

const ofSheet = (id: string) => onSelection((target) => change(target, id));

defineAction("sheet-add", gridCommand("sheet.command.insert-sheet"), { "Shift+F11": "" });
const showSheet = defineAction(
  "show-sheet",
  onSelection((target, subUnitId) => change(target, "sheet.command.set-worksheet-show", { subUnitId })),
);
const colorTab = defineAction(
  "tab-color",
  onSelection((target, color) =>
    change(target, "sheet.command.set-tab-color", { value: color === "none" ? null : color }),
  ),
);

const insertSheet = defineCommand("insert-sheet", {
  enabled: hasWorkbook,
  label: t.insertSheet,
  icon: "add",
  run: onSelection((target) => change(target, "sheet.command.insert-sheet", { index: target.sheet.getIndex() })),
});
const copySheet = defineCommand("copy-sheet", {
  enabled: hasWorkbook,
  label: t.copySheet,
  icon: "copy",
  run: ofSheet("sheet.command.copy-sheet"),
});
/** The name opens immediately. Otherwise, text that is typed directly after a double click would go into the cell. */
export const nameSheet = defineAction(
  "name-sheet",
  onSelection(({ api, workbook, sheet }) => {
    const kept = keepTyping(workbook);
    // If the entry is invalid, the cell stays open.
    if (workbook.isCellEditing()) return kept;
    // The grid would select the name after a delay, including the text that was typed meanwhile. So its timers run
    // immediately.
    const later: (() => void)[] = [];
    const restore = wrapMethod(
      globalThis,
      "setTimeout",
      () => ((act: () => void) => later.push(act)) as typeof setTimeout,
    );
    const place = { unitId: workbook.getId(), subUnitId: sheet.getSheetId() };
    const begun = api.executeCommand("sheet.operation.rename-sheet", place);
    restore();
    for (const act of later) act();
    return Promise.all([kept, begun]);
  }),
);
const renameSheet = defineCommand("rename-sheet", {
  enabled: hasWorkbook,
  label: t.renameSheet,
  icon: "edit",
  // A menu takes the focus once more before it closes.
  run: () => pause(0).then(() => sendCommand(nameSheet.id)),
});
/** Moves the visible sheet to a position among all sheets, including hidden ones. */
export const moveSheet = defineAction(
  "move-sheet",
  onSelection((target, place) => change(target, "sheet.command.set-worksheet-order", { order: Number(place) })),
);
export const copySheetTo = defineAction(
  "copy-sheet-to",
  onSelection(async (target, place) => {
    const { runtime, workbook } = target;
    await keepTyping(workbook);
    const join = historyOf(runtime).joinSteps(workbook.getId());
    try {
      if (await change(target, "sheet.command.copy-sheet")) workbook.moveActiveSheet(Number(place));
    } finally {
      join();
    }
  }),
);
const deleteSheet = defineCommand("delete-sheet", {
  label: t.deleteSheet,
  icon: "delete",
  run: onSelection(async (target) => {
    const title = t.deleteTitle({ name: target.sheet.getSheetName() });
    const isMeant = await confirm({ title, message: t.deleteText(), confirmLabel: t.deleteSheet(), danger: true });
    return isMeant && change(target, "sheet.command.remove-sheet");
  }),
});
function TabColors({ host, target, onClose }: Opening) {
  const tab = host.gridElement()?.querySelector(`${SHEET_TAB}[aria-selected="true"]`);
  const { x = 0, y = 0 } = tab?.getBoundingClientRect() ?? {};
  function choose(color: string) {
    onClose();
    send(colorTab, color);
  }
  return (
    <PopoverAt label={t.tabColor()} point={{ x, y }} onClose={onClose}>
      <ColorPicker
        value={target.sheet.getSheet().getTabColor() || null}
        noneLabel={t.noColor()}
        onNone={() => choose("none")}
        onPick={({ color }) => choose(color)}
      />
    </PopoverAt>
  );
}
const tabColor = defineCommand("tab-color-open", {
  enabled: hasWorkbook,
  label: t.tabColor,
  icon: "palette",
  opens: (dialog) => <TabColors {...dialog} />,
});
const hideSheet = defineCommand("hide-sheet", {
  label: t.hideSheet,
  icon: "eyeOff",
  run: ofSheet("sheet.command.set-worksheet-hidden"),
});

export function sheetMenu({ host }: RibbonState): readonly MenuEntry<RibbonState>[] {
  const sheets = (host && gridTarget(host.commandContext())?.workbook.getSheets()) ?? [];
  const hidden = sheets.filter((sheet) => sheet.isSheetHidden());
  const ifOthers = { enabled: () => sheets.length - hidden.length > 1, whyUnavailable: t.lastSheet };
  return [
    insertSheet,
    copySheet,
    renameSheet,
    { ...deleteSheet, ...ifOthers },
    "separator",
    tabColor,
    { ...hideSheet, ...ifOthers },
    {
      kind: "submenu",
      label: t.showSheet,
      icon: "eye",
      enabled: () => hidden.length > 0,
      items: hidden.map((sheet) =>
        controlFor(showSheet, { enabled: hasWorkbook, choice: sheet.getSheetId(), label: sheet.getSheetName() }),
      ),
    },
  ];
}
