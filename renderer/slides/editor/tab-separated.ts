/** Reads and writes cells in the form in which spreadsheets put them on the clipboard. */

/** Reads cells. Spreadsheets put a cell in quotes when it holds a tab, a line break or a quote. */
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

export function toTabSeparated(cells: readonly (readonly string[])[]): string {
  const quoted = (text: string) => (/^"|[\t\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text);
  return cells.map((row) => row.map(quoted).join("\t")).join("\n");
}
