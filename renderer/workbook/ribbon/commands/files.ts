/** The file as a whole. The main process sends some of these as its menu's actions. */
import { exportPdf, printSheet } from "../../panels/index.ts";
import type { CommandHandlers } from "../../view/index.ts";
import { ribbonStore } from "../state.ts";

const host = () => ribbonStore.getState().host;

export const FILE_COMMANDS: CommandHandlers = {
  open: () => host()?.openWorkbook(),
  save: () => host()?.save("save"),
  "save-as": () => host()?.save("save-as"),
  "export-pdf": exportPdf,
  print: printSheet,
};
