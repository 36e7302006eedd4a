import { CellValueType, type ICellData } from "@univerjs/core";
import { decodeText } from "../../../../shared/index.ts";
import { cellAddress } from "../../../../shared/workbook/index.ts";
import { showsDays } from "../../../../xlsx-runtime/formulas/index.ts";
import { defineMessages, wordsFor } from "../../../ui-kit/index.ts";
import { historyOf, parseCsv, roomFor } from "../../grid/index.ts";
import { loadRangeIntoGrid } from "../../loader/index.ts";
import { cellOfMeaning, readText, widenColumns } from "../../numbers/index.ts";
import {
  type GridTarget,
  gridTarget,
  isWorkbookBusy,
  mayFill,
  runWorkbookTask,
  type ViewContext,
  type WorkbookTask,
} from "../../view/index.ts";

const t = defineMessages({
  appCsvTooLarge: ["文件太大，无法导入。", "The file is too large to import."],
  appCsvImportFailed: ["无法导入这个文件。", "The file could not be imported."],
  appCsvEmpty: ["文件里没有数据。", "The file has no data."],
  appCsvImported: [
    "已导入 {rows} 行 {columns} 列，从 {cell} 开始。",
    "Imported {rows} rows and {columns} columns at {cell}.",
  ],
  appSelectCellFirst: ["请先选择一个单元格。", "Select a cell first."],
});

const MAX_BYTES = 32 * 1024 * 1024;
const MAX_CELLS = 1_000_000;
const ACCEPTED = ".csv,.tsv,.txt,text/csv,text/tab-separated-values,text/plain";

interface ImportContext extends ViewContext {
  readonly setMessage: (text: string) => void;
}

/** Imports a CSV file. The promise never rejects: failures are shown as messages. */
export async function importCsvFromFile(context: ImportContext): Promise<void> {
  if (isWorkbookBusy(context)) return;
  const file = await pickFile();
  if (!file) return;
  if (file.size > MAX_BYTES) return context.setMessage(t.appCsvTooLarge());
  if (isWorkbookBusy(context)) return context.setMessage(t.appCsvImportFailed());
  try {
    await runWorkbookTask(context, async (task) => {
      const target = gridTarget(context);
      if (!target) return context.setMessage(t.appSelectCellFirst());
      const bytes = new Uint8Array(await file.arrayBuffer());
      // Another workbook may have come in the meantime, and must not get these cells.
      if (!task.isCurrent()) return context.setMessage(t.appCsvImportFailed());
      await writeCsv(context, task, target, decodeText(bytes)?.text ?? "");
    });
  } catch {
    context.setMessage(t.appCsvImportFailed());
  }
}

function pickFile(): Promise<File | undefined> {
  return new Promise((resolve) => {
    const input = document.createElement("input");
    input.type = "file";
    input.accept = ACCEPTED;
    input.addEventListener("change", () => resolve(input.files?.[0]));
    input.addEventListener("cancel", () => resolve(undefined));
    input.click();
  });
}

/** A code with leading zeros, such as "007", which stays a text. */
const CODE = /^[+(-]?0\d/;

/** Reads a field like typed text, except that codes and doubtful dates, such as the size "3-4", stay texts. */
export function cellOfField(text: string, date1904: boolean): ICellData {
  const meaning = readText(text, "General", date1904);
  const isPerhapsDate = showsDays(meaning.pattern ?? "General") && !/\d{4}/.test(text);
  // With an explicit type, the grid doesn't turn a text such as "007" into a number.
  return CODE.test(text.trim()) || isPerhapsDate ? { v: text, t: CellValueType.STRING } : cellOfMeaning(meaning);
}

async function writeCsv(
  context: ImportContext,
  task: WorkbookTask,
  { runtime, workbook, sheet, range }: GridTarget,
  text: string,
): Promise<void> {
  const rows = parseCsv(text);
  const columns = rows.reduce((widest, row) => Math.max(widest, row.length), 0);
  if (columns === 0) return context.setMessage(t.appCsvEmpty());
  if (rows.length * columns > MAX_CELLS) return context.setMessage(t.appCsvTooLarge());
  const date1904 = context.lazyWorkbookRef.current?.file.date1904 === true;
  const block = rows.map((row) => Array.from({ length: columns }, (_, at) => cellOfField(row[at] ?? "", date1904)));
  const [top, left] = [range.getRow(), range.getColumn()];
  const area = { startRow: top, startColumn: left, endRow: top + rows.length - 1, endColumn: left + columns - 1 };
  if (!(await loadRangeIntoGrid(runtime, context.lazyWorkbookRef, sheet, area, context.setMessage))) return;
  if (!(await mayFill(sheet, area))) return;
  if (!task.isCurrent()) return context.setMessage(t.appCsvImportFailed());
  const join = historyOf(runtime).joinSteps(workbook.getId());
  try {
    roomFor(sheet, area).setValues(block);
    widenColumns({ sheet, ranges: [area] }, { forTexts: true, overSet: false });
  } catch (error) {
    return context.setMessage(wordsFor(error, t.appCsvImportFailed()));
  } finally {
    join();
  }
  context.setMessage(t.appCsvImported({ rows: rows.length, columns, cell: cellAddress(top, left) }));
}
