/** What spreadsheets put on the clipboard as text. */

/** Spreadsheets put a cell in quotes when it holds a tab, a line break or a quote. */
export function parseTabSeparated(text: string): string[][] {
  const rows: string[][] = [[]];
  const cells = /(?:"((?:[^"]|"")*)"|([^\t\n]*))(\t|\n|$)/g;
  for (const [, quoted, plain = "", end] of text.replace(/\r\n?/g, "\n").replace(/\n$/, "").matchAll(cells)) {
    rows.at(-1)?.push(quoted?.replaceAll('""', '"').replace(/[\t\n]/g, " ") ?? plain);
    if (!end) break;
    if (end === "\n") rows.push([]);
  }
  return rows;
}
