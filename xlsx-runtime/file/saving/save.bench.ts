/** Opening, editing and saving 200,000 rows by 10, against LibreOffice's time and openpyxl's memory. */
import { execFileSync } from "node:child_process";
import { printRatio, time } from "../../../scripts/measure.ts";
import { cellAddress, type WorkbookSavePayload } from "../../../shared/workbook/index.ts";
import { editOf, hasLibreOffice, hasOpenpyxl, payloadOf, throughLibreOffice, withFile } from "../../testing/saves.ts";
import { smallWorkbook } from "../../testing/small-workbook.ts";
import { openWorkbookBytes, saveWorkbookFile } from "../index.ts";

const cell = (row: number, column: number) =>
  `<c r="${cellAddress(row, column)}">${column === 9 ? `<f>B${row + 1}*2</f>` : ""}<v>${(row * column) / 4}</v></c>`;
const rowXml = (_: unknown, row: number) =>
  `<row r="${row + 1}">${Array.from({ length: 10 }, (_, column) => cell(row, column)).join("")}</row>`;
const bytes = smallWorkbook([{ rows: Array.from({ length: 200_000 }, rowXml).join("") }]);

const EDIT = { edits: [editOf("C7", 1)] };
const save = (records: Partial<WorkbookSavePayload>) =>
  time(async () => saveWorkbookFile(await openWorkbookBytes(bytes, "large.xlsx"), payloadOf(records)));
const edited = await save(EDIT);
const inserted = await save({ structuralOps: [{ kind: "insert-rows", sheetId: "sheet-1", index: 0, count: 1 }] });
/** After sorting, pasting or formatting a list, there is one of them for each row. */
const forRows = <Change>(changeOf: (row: number) => Change) =>
  Array.from({ length: 30_000 }, (_, row) => changeOf(row));
const sheetId = "sheet-1";
const longLists: Record<string, Partial<WorkbookSavePayload>> = {
  fills: {
    bulkConstantFills: forRows((row) => ({
      sheetId,
      startRow: row,
      endRow: row,
      startColumn: 0,
      endColumn: 3,
      value: 1,
    })),
  },
  links: { hyperlinkEdits: forRows((row) => ({ sheetId, row, column: 0, target: `https://example.com/${row}` })) },
  "formatted rows": {
    structuralOps: forRows((row) => ({
      kind: "set-row-style",
      sheetId,
      start: row * 2,
      end: row * 2,
      style: { bold: true },
    })),
  },
};
for (const [what, records] of Object.entries(longLists))
  printRatio(`save 30,000 ${what}`, await save(records), "one edited cell", edited);
if (hasLibreOffice) {
  const theirs = await time(() => throughLibreOffice(bytes));
  printRatio("open, edit and save a workbook", edited, "LibreOffice", theirs);
  printRatio("the same with a row inserted on top", inserted, "LibreOffice", theirs);
}
if (hasOpenpyxl) {
  const ours = `
    import { openWorkbookFile, saveWorkbookFile } from "${new URL("../index.ts", import.meta.url)}";
    await saveWorkbookFile(await openWorkbookFile(process.argv[1]), ${JSON.stringify(payloadOf(EDIT))});
    console.log(process.resourceUsage().maxRSS);`;
  const theirs =
    "import openpyxl,resource,sys;b=openpyxl.load_workbook(sys.argv[1]);print(resource.getrusage(0).ru_maxrss)";
  // Each measurement runs in its own process. It is started by a shell, because a direct child process would inherit
  // the peak memory of this one.
  const peakOf = (...command: string[]) =>
    withFile(bytes, (path) => Number(execFileSync("sh", ["-c", '"$@"; exit', "sh", ...command, path])) / 1024);
  printRatio(
    "peak memory of opening, editing and saving",
    await peakOf(process.execPath, "--import", "tsx", "--input-type=module", "--eval", ours),
    "openpyxl's opening",
    await peakOf("/usr/bin/python3", "-c", theirs),
    "MB",
  );
}
