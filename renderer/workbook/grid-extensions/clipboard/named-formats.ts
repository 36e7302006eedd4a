/** The number formats that spreadsheet programs name in the style sheet of a copied table, where the grid misreads them. */
import type { ICellData, ObjectMatrix } from "@univerjs/core";

const STYLE_SHEET = /<style\b[^>]*>([\s\S]*?)<\/style>/gi;
const PLAIN = /mso-number-format:\s*"?(?:General|\\?@)"?\s*;?/g;
const FOR_TEXTS = /mso-number-format:\s*"?\\?@"?/;
const RULE = /\.([\w-]+)\s*\{([^}]*)\}/g;

/** It would read the texts of such cells in its own way: 2026.3.5 as a date. */
export const withoutPlainFormats = (html: string): string =>
  html.replace(STYLE_SHEET, (sheet) => sheet.replace(PLAIN, ""));

/** Cells that hold texts whatever these look like, such as 007 or 3-1. */
export function cellsOfTexts(
  html: string,
  read: ObjectMatrix<ICellData>,
): (readonly [cell: ICellData, text: string])[] {
  const rules = [...html.matchAll(STYLE_SHEET)].flatMap(([sheet]) => [...sheet.matchAll(RULE)]);
  const classes = rules.flatMap(([, name = "", rule = ""]) => (FOR_TEXTS.test(rule) ? [name] : []));
  if (classes.length === 0) return [];
  // Neither what lies under a merged cell nor what stands before the table has a span.
  const cells: ICellData[] = [];
  read.forValue((_row, _column, cell) => {
    if ("rowSpan" in cell && cell.rowSpan) cells.push(cell);
  });
  const shown = [...new DOMParser().parseFromString(html, "text/html").querySelectorAll("td, th")];
  if (shown.length !== cells.length) return [];
  return cells.flatMap((cell, at) =>
    typeof cell.v === "string" && classes.some((name) => shown[at]?.classList.contains(name))
      ? [[cell, cell.v] as const]
      : [],
  );
}
