import type { CellObject, WorkSheet } from "@e965/xlsx";
import { readIfComplete } from "../../../../shared/index.ts";
import { cellAddress } from "../../../../shared/workbook/index.ts";
import type { CellStyle, Worksheet } from "../../../book/index.ts";
import { linkOf, modelCell, readCells } from "./cells.ts";
import { DrawingRecords, type PlacedChart } from "./drawings.ts";
import type { Globals } from "./globals.ts";
import { LAYOUT_READERS, type SheetReader } from "./layout.ts";
import type { StoredPicture } from "./pictures.ts";
import { PRINTING_READERS } from "./printing.ts";
import { BIFF, type BiffRecord, Fields, recordsFrom } from "./records.ts";
import { RULE_READERS } from "./rules.ts";

const READERS: ReadonlyMap<number, SheetReader> = new Map([...LAYOUT_READERS, ...PRINTING_READERS, ...RULE_READERS]);

/** The default format. It is necessary for cells in rows or columns with another format. */
const PLAIN: CellStyle = {};

/** Programs that don't calculate set this flag for formulas without a result. */
const CALCULATED_ON_LOAD = 0x02;

const lacksResult = ({ type, data }: BiffRecord) =>
  type === BIFF.formula && ((data[14] ?? 0) & CALCULATED_ON_LOAD) !== 0;

export interface FilledSheet {
  readonly charts: readonly PlacedChart[];
  /** Whether some formulas have no results. */
  readonly lacksResults: boolean;
}

/** Fills a sheet from its records and from the values of the parser. */
export function fillSheet(
  sheet: Worksheet,
  records: { readonly stream: Uint8Array; readonly start: number },
  parsed: WorkSheet,
  globals: Globals,
  pictures: readonly (StoredPicture | undefined)[],
): FilledSheet {
  const rows: readonly (readonly (CellObject | undefined)[] | undefined)[] = parsed["!data"] ?? [];
  const addCell = (row: number, column: number, format: number, text?: number) => {
    const known = rows[row]?.[column];
    const hasStyledLine = sheet.rowDefs.get(row + 1)?.style ?? sheet.colDefs.get(column + 1)?.style;
    const style = globals.styles[format] ?? (hasStyledLine && PLAIN);
    if (!known && !style) return;
    const richText = text === undefined ? undefined : globals.richTexts.get(text);
    sheet.setCell(row + 1, column + 1, modelCell(known, cellAddress(row, column), style, richText, globals.renamed));
  };
  const drawings = new DrawingRecords(globals);
  let lacksResults = false;
  for (const record of recordsFrom(records.stream, records.start)) {
    lacksResults ||= lacksResult(record);
    readIfComplete(() => {
      if (readCells(record, addCell) || drawings.take(record)) return;
      READERS.get(record.type)?.(new Fields(record.data), sheet, globals);
    });
  }
  const charts = drawings.addTo(sheet, pictures);
  // Unprotected sheets also contain the permissions for a protected one.
  if (!sheet.protection?.sheet) delete sheet.protection;
  for (const { s: first, e: last } of parsed["!merges"] ?? [])
    sheet.merge(first.r + 1, first.c + 1, last.r + 1, last.c + 1);
  for (const [row, cells = []] of rows.entries()) {
    for (const [column, cell] of cells.entries()) {
      const link = cell?.l && linkOf(cell.l);
      if (link) sheet.getCell(row + 1, column + 1).hyperlink = link;
    }
  }
  return { charts, lacksResults };
}
