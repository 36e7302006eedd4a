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

const save = (records: Partial<WorkbookSavePayload>) =>
  time(async () => saveWorkbookFile(await openWorkbookBytes(bytes, "large.xlsx"), payloadOf(records)));
const edited = await save({ edits: [editOf("C7", 1)] });
const inserted = await save({ structuralOps: [{ kind: "insert-rows", sheetId: "sheet-1", index: 0, count: 1 }] });
if (hasLibreOffice) {
  const theirs = await time(() => throughLibreOffice(bytes));
  printRatio("open, edit and save a workbook", edited, "LibreOffice", theirs);
  printRatio("the same with a row inserted on top", inserted, "LibreOffice", theirs);
}
if (hasOpenpyxl) {
  const script =
    "import openpyxl,resource,sys;b=openpyxl.load_workbook(sys.argv[1]);print(resource.getrusage(0).ru_maxrss)";
  const theirs = await withFile(bytes, (path) => Number(execFileSync("/usr/bin/python3", ["-c", script, path])));
  printRatio(
    "peak memory, with the making of the file",
    process.resourceUsage().maxRSS / 1024,
    "openpyxl",
    theirs / 1024,
    "MB",
  );
}
