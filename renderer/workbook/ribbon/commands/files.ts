/** The file as a whole. The main process sends some of these as its menu's actions. */
import { chooseRecentFile, defineMessages } from "../../../ui-kit/index.ts";
import { exportPdf, printSheet } from "../../panels/index.ts";
import type { CommandHandlers } from "../../view/index.ts";
import { ribbonStore } from "../state.ts";

const t = defineMessages({
  noneRecent: ["打开或保存过的工作簿会显示在这里", "Workbooks that you open or save will be listed here"],
});

const host = () => ribbonStore.getState().host;

async function openRecent(): Promise<void> {
  const paths = await window.workbookHost.listRecentWorkbooks();
  const path = await chooseRecentFile({ paths, icon: "fileSheet", none: t.noneRecent() });
  if (path !== undefined) await host()?.openWorkbook(path);
}

export const FILE_COMMANDS: CommandHandlers = {
  new: () => host()?.openWorkbook(null),
  open: () => host()?.openWorkbook(),
  "open-recent": openRecent,
  save: () => host()?.save("save"),
  "save-as": () => host()?.save("save-as"),
  "export-pdf": exportPdf,
  print: printSheet,
};
