/**
 * Converts a workbook to text for a model: a list of its sheets, and then the cells of each sheet as people see them.
 * Column letters and row numbers are included, so that the model can refer to cells.
 */
import { MAX_EXTRACTED_CHARS } from "../../../ooxml/index.ts";
import { areaAddress, type WorksheetMetadata } from "../../../shared/workbook/index.ts";
import { type OpenedWorkbook, openWorkbookBytes } from "../../file/index.ts";
import { changesWithDay, type SeenCells, seenCells } from "../seen-cells.ts";
import { sheetLines } from "./sheet-lines.ts";

/**
 * The minimum length of a text whose list of sheets says where each sheet begins. Models read long texts in parts, and
 * can continue with any sheet.
 */
const LONG_TEXT = 20_000;
const BETWEEN = "\n\n";
/**
 * The time limit for computing formulas that depend on the date. 100,000 rows take about ten seconds, and several times
 * that on a busy machine. After the limit, the text contains the results of the last save. The caller itself gives up
 * after a minute.
 */
const MAX_CALCULATION_MS = 40_000;

export async function workbookText(bytes: Uint8Array, name: string): Promise<string> {
  const book = await openWorkbookBytes(bytes, name);
  const seen = seenCells(
    book,
    book.file.sheets.map((sheet) => ({ sheetId: sheet.id, range: usedArea(sheet) })),
    MAX_CALCULATION_MS,
  );
  try {
    const texts = await sheetTexts(book, seen);
    const remarks = timeRemarks(book, seen);
    // The list of sheets contains their positions in the text. These depend on the length of the list, so it is written
    // until that no longer changes.
    let contents = "";
    for (let before = -1; before !== contents.length; ) {
      before = contents.length;
      contents = contentsOf(book.file.sheets, texts, before, remarks);
    }
    return [contents, ...texts].join(BETWEEN);
  } finally {
    seen.forget();
  }
}

/** The texts of the sheets, up to the size limit. */
async function sheetTexts({ file }: OpenedWorkbook, seen: SeenCells): Promise<string[]> {
  const texts: string[] = [];
  let room = MAX_EXTRACTED_CHARS;
  for (const sheet of file.sheets) {
    const lines: string[] = [];
    for await (const line of sheetLines(file, sheet, seen)) {
      room -= line.length + 1;
      if (room < 0) return [...texts, [...lines, "", "[truncated]"].join("\n")];
      lines.push(line);
    }
    texts.push(lines.join("\n"));
  }
  return texts;
}

function usedArea({ rowCount, columnCount }: WorksheetMetadata) {
  return { startRow: 0, startColumn: 0, endRow: rowCount - 1, endColumn: columnCount - 1 };
}

/** The list of sheets. Without it, a long first sheet would hide the others. */
function contentsOf(
  sheets: readonly WorksheetMetadata[],
  texts: readonly string[],
  length: number,
  remarks: readonly string[],
): string {
  let begins = length;
  const isLong = texts.join(BETWEEN).length > LONG_TEXT;
  const listed = sheets.map((sheet, at) => {
    begins += BETWEEN.length;
    const place = at < texts.length ? `, from character ${begins}` : ", left out";
    begins += texts[at]?.length ?? 0;
    return `- ${sheet.name}${sheet.hidden ? " (hidden)" : ""}: ${sizeOf(sheet)}${isLong ? place : ""}`;
  });
  return [`${sheets.length} ${sheets.length === 1 ? "sheet" : "sheets"}:`, ...listed, ...remarks].join("\n");
}

function sizeOf(sheet: WorksheetMetadata): string {
  if (sheet.hasNoCells) return "no cells";
  if (sheet.valueCellCount) return areaAddress(usedArea(sheet));
  return sheet.pivotRanges.length > 0 ? "a pivot table" : "empty";
}

function timeRemarks(book: OpenedWorkbook, seen: SeenCells): string[] {
  const remarks: string[] = [];
  if (changesWithDay(book))
    remarks.push(`TODAY() and NOW() are those of ${new Date().toLocaleString("sv-SE").slice(0, 16)}.`);
  if (!seen.isComplete())
    remarks.push("Not all formulas could be calculated: some show their results of the last save, or none.");
  return remarks;
}
