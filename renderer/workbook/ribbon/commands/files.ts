/** The file as a whole. The main process sends some of these as its menu's actions. */
import { exportPdf } from "../../panels/print/export-pdf.ts";
import { printSheet } from "../../panels/print/print-sheet.ts";
import { ribbonStore } from "../state.ts";
import type { CommandHandlers } from "./handlers.ts";

const host = () => ribbonStore.getState().host;

export const FILE_COMMANDS: CommandHandlers = {
  open: () => host()?.openWorkbook(),
  save: () => host()?.save("save"),
  "save-as": () => host()?.save("save-as"),
  "export-pdf": exportPdf,
  print: printSheet,
};
