/** Searches for a text in all sheets. */
import type { CellPosition } from "../../../shared/workbook/index.ts";
import { MAX_MATCHES } from "../find-bar.tsx";
import { type PreviewRow, type PreviewSheet, ROWS_PER_BLOCK } from "./protocol.ts";

export interface Match extends CellPosition {
  readonly sheet: number;
}

export function findMatches(sheets: readonly PreviewSheet[], sought: string): Match[] {
  const wanted = sought.toLowerCase();
  const matches: Match[] = [];
  if (wanted === "") return matches;
  // The text in its JSON form, which can be searched without parsing the blocks.
  const written = JSON.stringify(wanted).slice(1, -1);
  for (const [sheet, { blocks, rowHeights, columnWidths }] of sheets.entries()) {
    for (const [index, block] of blocks.entries()) {
      if (!block.toLowerCase().includes(written)) continue;
      const rows: readonly PreviewRow[] = JSON.parse(block);
      for (const [offset, cells] of rows.entries()) {
        const row = index * ROWS_PER_BLOCK + offset;
        for (const { c, t } of cells) {
          // Hidden cells can't be selected, so they aren't found.
          if (!t?.toLowerCase().includes(wanted) || rowHeights[row] === 0 || columnWidths[c] === 0) continue;
          matches.push({ sheet, row, column: c });
          if (matches.length === MAX_MATCHES) return matches;
        }
      }
    }
  }
  return matches;
}
