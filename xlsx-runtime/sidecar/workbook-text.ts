/** A workbook as a model reads it: every sheet under its name, with numbers and dates as a person sees them. */
import { MAX_EXTRACTED_CHARS } from "../../ooxml/index.ts";
import { MAX_RANGE_CELLS } from "../../shared/workbook/index.ts";
import { openWorkbookBytes } from "../file/index.ts";
import { type SeenCell, seenCells } from "./seen-cells.ts";

/** A value far to the right of the others isn't led up to by as many empty cells. */
const MAX_ALIGNED_COLUMNS = 256;

export async function workbookText(bytes: Uint8Array, name: string): Promise<string> {
  const book = await openWorkbookBytes(bytes, name);
  const seen = seenCells(book);
  const sheets: string[] = [];
  let length = 0;
  try {
    for (const sheet of book.file.sheets) {
      const lines = [`# ${sheet.name}${sheet.hidden ? " (hidden)" : ""}`];
      const rowsAtOnce = Math.max(1, Math.floor(MAX_RANGE_CELLS / sheet.columnCount));
      for (let startRow = 0; startRow < sheet.rowCount; startRow += rowsAtOnce) {
        const endRow = Math.min(startRow + rowsAtOnce, sheet.rowCount) - 1;
        const range = { startRow, endRow, startColumn: 0, endColumn: sheet.columnCount - 1 };
        const added = rowTexts(await seen.read(sheet.id, range));
        lines.push(...added);
        length += added.reduce((sum, line) => sum + line.length + 1, 0);
        if (length > MAX_EXTRACTED_CHARS) return [...sheets, lines.join("\n"), "[truncated]"].join("\n\n");
      }
      sheets.push(lines.join("\n"));
    }
    return sheets.join("\n\n");
  } finally {
    seen.forget();
  }
}

function rowTexts(cells: readonly SeenCell[]): string[] {
  const rows = new Map<number, string[]>();
  for (const { row, column, text: seen } of cells) {
    const text = seen.replace(/\s*\n\s*/g, " ").trim();
    if (!text) continue;
    const texts = rows.get(row) ?? [];
    while (texts.length < Math.min(column, MAX_ALIGNED_COLUMNS)) texts.push("");
    texts.push(text);
    rows.set(row, texts);
  }
  return Array.from(rows.values(), (texts) => texts.join(" | "));
}
