/** Reads rows, columns, the view of a sheet, and its protection. */
import { compact, unlessEmpty } from "../../../../shared/index.ts";
import type { ColumnDefinition, RowDefinition, SheetView, Worksheet } from "../../../book/index.ts";
import { type Globals, hashText } from "./globals.ts";
import { BIFF, type Fields } from "./records.ts";

export type SheetReader = (record: Fields, sheet: Worksheet, globals: Globals) => void;

const TWIPS_PER_POINT = 20;
const WIDTH_SCALE = 256;
const LAST_COLUMN = 255;
/** The padding of a column in characters: five of seven pixels. */
const PADDING = 5 / 7;
const when = (flag: number) => flag !== 0 || undefined;

function readRow(record: Fields, sheet: Worksheet, { styles }: Globals): void {
  const row = record.u16() + 1;
  const height = record.skip(4).u16();
  const flags = record.skip(4).u32();
  const isOwnHeight = (flags & 0x40) !== 0;
  const points = (height & 0x7fff) / TWIPS_PER_POINT;
  const isDefault = (height & 0x8000) !== 0 || points === sheet.options.defaultRowHeight;
  const definition: RowDefinition | undefined = unlessEmpty({
    height: isOwnHeight || !isDefault ? points : undefined,
    outlineLevel: flags & 0x07 || undefined,
    collapsed: when(flags & 0x10),
    hidden: when(flags & 0x20),
    style: flags & 0x80 ? styles[(flags >>> 16) & 0xfff] : undefined,
    thickTop: when(flags & 0x1000_0000),
    thickBot: when(flags & 0x2000_0000),
  });
  if (!definition) return;
  // If the height was fitted to the texts, it is also adjusted to them later.
  const isFitted = definition.height !== undefined && !isOwnHeight;
  sheet.rowDefs.set(row, isFitted ? { ...definition, customHeight: false } : definition);
  // Rows are only written if they have cells, which can be empty.
  if (!sheet.cells.has(row)) sheet.cells.set(row, new Map());
}

function readColumns(record: Fields, sheet: Worksheet, { styles }: Globals): void {
  const [first, last, width, format, flags] = [record.u16(), record.u16(), record.u16(), record.u16(), record.u16()];
  const definition: ColumnDefinition = compact({
    width: width / WIDTH_SCALE,
    hidden: when(flags & 0x01),
    bestFit: when(flags & 0x04),
    outlineLevel: (flags >>> 8) & 0x07 || undefined,
    collapsed: when(flags & 0x1000),
    style: styles[format],
  });
  for (let column = first; column <= Math.min(last, LAST_COLUMN); column++) sheet.setColumn(column + 1, definition);
}

function readView(record: Fields, sheet: Worksheet): void {
  const flags = record.u16();
  const scales = record.left >= 12 ? [record.skip(8).u16(), record.u16()] : [];
  const isPaged = (flags & 0x0800) !== 0;
  const view: SheetView = compact({
    showGridLines: flags & 0x02 ? undefined : false,
    showRowColHeaders: flags & 0x04 ? undefined : false,
    showZeros: flags & 0x10 ? undefined : false,
    rightToLeft: when(flags & 0x40),
    view: isPaged ? "pageBreakPreview" : undefined,
    zoomScale: scales[isPaged ? 0 : 1] || undefined,
  });
  sheet.view = { ...sheet.view, ...view };
  // Split panes that aren't frozen use the same record.
  if (flags & 0x08) sheet.freezePane = {};
}

function readPane(record: Fields, sheet: Worksheet): void {
  const [col, row] = [record.u16(), record.u16()];
  if (sheet.freezePane) sheet.freezePane = { row, col };
}

function readZoom(record: Fields, sheet: Worksheet): void {
  const [part, whole] = [record.u16(), record.u16()];
  if (whole > 0) sheet.view = { ...sheet.view, zoomScale: Math.round((part / whole) * 100) };
}

const PROTECTION = 2;
/** The actions that protection can still allow, by their bits. */
const ALLOWED = new Map([
  ["formatCells", 2],
  ["formatColumns", 3],
  ["formatRows", 4],
  ["insertColumns", 5],
  ["insertRows", 6],
  ["insertHyperlinks", 7],
  ["deleteColumns", 8],
  ["deleteRows", 9],
  ["selectLockedCells", 10],
  ["sort", 11],
  ["autoFilter", 12],
  ["pivotTables", 13],
  ["selectUnlockedCells", 14],
] as const);

function readAllowed(record: Fields, sheet: Worksheet): void {
  if (record.skip(12).u16() !== PROTECTION || record.left < 9) return;
  const flags = record.skip(5).u32();
  const allowed = Array.from(ALLOWED, ([name, bit]) => [name, (flags & (1 << bit)) !== 0] as const);
  sheet.protection = { ...sheet.protection, ...Object.fromEntries(allowed) };
}

const protecting =
  (name: "sheet" | "objects" | "scenarios"): SheetReader =>
  (record, sheet) => {
    if (record.u16() !== 0) sheet.protection = { ...sheet.protection, [name]: true };
  };

export const LAYOUT_READERS: ReadonlyMap<number, SheetReader> = new Map<number, SheetReader>([
  [BIFF.row, readRow],
  [BIFF.columnInfo, readColumns],
  [BIFF.window2, readView],
  [BIFF.pane, readPane],
  [BIFF.zoom, readZoom],
  [BIFF.protect, protecting("sheet")],
  [BIFF.protectObjects, protecting("objects")],
  [BIFF.protectScenarios, protecting("scenarios")],
  [BIFF.featureHeader, readAllowed],
  [
    BIFF.password,
    (record, sheet) => {
      const passwordHash = hashText(record.u16());
      if (passwordHash) sheet.protection = { ...sheet.protection, passwordHash };
    },
  ],
  [
    BIFF.defaultColumnWidth,
    (record, sheet) => {
      const characters = record.u16();
      if (characters !== 8) sheet.options.defaultColWidth ??= characters + PADDING;
    },
  ],
  [
    BIFF.standardWidth,
    (record, sheet) => {
      sheet.options.defaultColWidth = record.u16() / WIDTH_SCALE;
    },
  ],
  [
    BIFF.defaultRowHeight,
    (record, sheet) => {
      const flags = record.u16();
      sheet.options.defaultRowHeight = record.u16() / TWIPS_PER_POINT;
      if (flags & 0x01) sheet.options.hasOwnRowHeight = true;
    },
  ],
  [
    BIFF.sheetExtension,
    (record, sheet, { colors }) => {
      // The colour of the sheet's tab is in the last seven bits.
      const index = record.skip(16).u32() & 0x7f;
      const color = colors.at(index);
      if (color) sheet.options.tabColor = color;
    },
  ],
  [
    BIFF.codeName,
    (record, sheet) => {
      sheet.options.codeName = record.text();
    },
  ],
]);
