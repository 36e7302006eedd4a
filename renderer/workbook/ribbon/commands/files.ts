/** Commands for the file as a whole, and for undo and redo. The main process sends some of them from its menu. */
import { chooseRecentFile, defineMessages, type MenuEntry } from "../../../ui-kit/index.ts";
import { cancelWaiting } from "../../formulas/index.ts";
import { exportPdf, printSheet } from "../../panels/index.ts";
import { defineCommand } from "../command.ts";
import { hasFile, hasWorkbook, type RibbonState, ribbonStore } from "../state.ts";

const t = defineMessages({
  save: ["保存", "Save"],
  saveAs: ["另存为…", "Save As…"],
  newWorkbook: ["新建", "New"],
  open: ["打开…", "Open…"],
  noneRecent: ["打开或保存过的工作簿会显示在这里", "Workbooks that you open or save will be listed here"],
  openRecent: ["最近使用的文件…", "Recent Files…"],
  exportPdf: ["导出为 PDF…", "Export as PDF…"],
  print: ["打印…", "Print…"],
  undo: ["撤消", "Undo"],
  redo: ["恢复", "Redo"],
});

const host = () => ribbonStore.getState().host;

async function openRecent(): Promise<void> {
  const paths = await window.workbookHost.listRecentWorkbooks();
  const path = await chooseRecentFile({ paths, icon: "fileSheet", none: t.noneRecent() });
  if (path !== undefined) await host()?.openWorkbook(path);
}

const save = defineCommand("save", {
  label: t.save,
  icon: "save",
  keys: ["Mod+S"],
  enabled: hasFile,
  waits: true,
  run: () => host()?.save("save"),
});

export const FILE_MENU: readonly MenuEntry<RibbonState>[] = [
  defineCommand("new", {
    label: t.newWorkbook,
    icon: "newFile",
    keys: ["Mod+N"],
    enabled: () => true,
    run: () => host()?.openWorkbook(null),
  }),
  defineCommand("open", {
    label: t.open,
    icon: "open",
    keys: ["Mod+O"],
    enabled: () => true,
    run: () => host()?.openWorkbook(),
  }),
  defineCommand("open-recent", { label: t.openRecent, icon: "history", enabled: () => true, run: openRecent }),
  "separator",
  save,
  defineCommand("save-as", {
    label: t.saveAs,
    icon: "saveAs",
    keys: ["Mod+Shift+S"],
    gridKeys: ["F12"],
    enabled: hasFile,
    waits: true,
    run: () => host()?.save("save-as"),
  }),
  "separator",
  defineCommand("export-pdf", { label: t.exportPdf, icon: "filePdf", enabled: hasWorkbook, run: exportPdf }),
  defineCommand("print", { label: t.print, icon: "print", keys: ["Mod+P"], enabled: hasWorkbook, run: printSheet }),
];

export const QUICK_COMMANDS = [
  save,
  defineCommand("undo", {
    label: t.undo,
    icon: "undo",
    keys: ["Mod+Z"],
    // The grid's own undo wouldn't wait for a running paste.
    gridKeys: ["Mod+KeyZ"],
    enabled: (state) => state.canUndo,
    run({ gridRef }) {
      const runtime = gridRef.current;
      if (runtime && !cancelWaiting(runtime)) return runtime.api.undo();
    },
  }),
  defineCommand("redo", {
    label: t.redo,
    icon: "redo",
    keys: ["Mod+Y"],
    enabled: (state) => state.canRedo,
    run: ({ gridRef }) => gridRef.current?.api.redo(),
  }),
];
