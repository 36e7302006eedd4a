/** Converts the bytes of a file to the data that the page shows. */
import { errorCode } from "../../../../shared/index.ts";
import { separatedRows } from "../../../../xlsx-runtime/file/portable.ts";
import type { CellLook, PreviewProblem, PreviewSheet, WorkbookPreview, XlsxPreview } from "../protocol.ts";
import { RowBlocks } from "./sheet.ts";
import { textWidth } from "./sizes.ts";
import { type Settings, workbookPreview } from "./workbook.ts";

const CSV_TEXT: CellLook = { fontSize: 13, alignItems: "center" };
const CSV = {
  rowHeight: 24,
  minWidth: 64,
  maxWidth: 320,
  measuredRows: 500,
  padding: 16,
  looks: [CSV_TEXT, { ...CSV_TEXT, textAlign: "right" }],
} as const;
const NUMBER = /^\s*[-+]?[\d,]*\.?\d+(?:e[-+]?\d+)?%?\s*$/i;

/** Shows a CSV file with its original texts. Numbers are only aligned to the right. */
function separatedPreview(bytes: Uint8Array): WorkbookPreview {
  const blocks = new RowBlocks();
  const widths: number[] = [];
  let rowCount = 0;
  for (const fields of separatedRows(bytes)) {
    const cells = fields.flatMap((t, c) => (t === "" ? [] : [{ c, t, s: NUMBER.test(t) ? 1 : 0 }]));
    if (rowCount < CSV.measuredRows)
      for (const { c, t } of cells) widths[c] = Math.max(widths[c] ?? 0, textWidth(t.slice(0, 100)) + CSV.padding);
    for (let column = widths.length; column < fields.length; column++) widths[column] = 0;
    blocks.add(rowCount++, cells);
  }
  const columnWidths = Float32Array.from(widths, (width = 0) => Math.min(Math.max(width, CSV.minWidth), CSV.maxWidth));
  const sheet: PreviewSheet = {
    name: "Sheet1",
    renderMode: "grid",
    rowCount,
    columnCount: widths.length,
    isCut: false,
    blocks: blocks.finish(),
    rowHeights: new Float32Array(rowCount).fill(CSV.rowHeight),
    columnWidths,
    frozenRows: 0,
    frozenColumns: 0,
    showGridLines: true,
    merges: [],
    bands: [],
    charts: [],
    drawings: [],
  };
  return { mode: "workbook", sheets: [sheet], activeSheet: 0, looks: CSV.looks };
}

const startsWith = (bytes: Uint8Array, signature: readonly number[]) =>
  signature.every((byte, at) => bytes[at] === byte);
const ARCHIVE = [0x50, 0x4b];
const COMPOUND = [0xd0, 0xcf, 0x11, 0xe0];

/** The format is determined by the content, since exports often have a wrong extension. */
export async function buildXlsxPreview(bytes: Uint8Array, settings: Settings): Promise<XlsxPreview> {
  if (startsWith(bytes, ARCHIVE)) return workbookPreview(bytes, settings);
  const isUtf16 = startsWith(bytes, [0xff, 0xfe]) || startsWith(bytes, [0xfe, 0xff]);
  if (!isUtf16 && bytes.subarray(0, 65_536).includes(0)) throw new NotAWorkbook(startsWith(bytes, COMPOUND));
  return separatedPreview(bytes);
}

class NotAWorkbook extends Error {
  constructor(readonly isCompound: boolean) {
    super("The file is no workbook");
  }
}

/** Both encrypted workbooks and those of the old format are compound files. */
export function problemOf(error: unknown, bytes: Uint8Array): PreviewProblem {
  if (error instanceof NotAWorkbook)
    return error.isCompound && holdsEncryptedPackage(bytes) ? "encrypted" : "notAWorkbook";
  const code = errorCode(error);
  if (code === "XLSX_NOT_A_WORKBOOK" || code === "PPTX_NOT_AN_ARCHIVE") return "notAWorkbook";
  return code === "XLSX_UNSAFE" || code === "PPTX_ARCHIVE_UNSAFE" ? "refused" : "damaged";
}

function holdsEncryptedPackage(bytes: Uint8Array): boolean {
  return new TextDecoder("latin1").decode(bytes).includes([..."EncryptedPackage"].join("\0"));
}
