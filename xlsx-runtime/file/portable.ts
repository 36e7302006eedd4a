/** Exports for pages, which don't depend on Node.js. Pages decompress the entries of a file themselves. */
export { separatedRows } from "./converting/separated-text.ts";
export {
  openPackage,
  rowPosition,
  type WorkbookArchive,
  WorkbookError,
  type WorkbookParts,
  type XmlBytes,
} from "./package/index.ts";
export { mediaTypeOf } from "./reading/drawings/media.ts";
export { boxOfAnchor, gridOf, rowAttribute } from "./reading/drawings/placement.ts";
export { builtInLook, withOuterColumns } from "./reading/formats/table-looks.ts";
export { cellsOfRow } from "./reading/sheets/cells.ts";
export { formulaTables } from "./reading/sheets/formula-scopes.ts";
export { FormulaResolver, isResultMissing } from "./reading/sheets/formulas.ts";
export { type ReadableSheet, rowRecord } from "./reading/sheets/range.ts";
export { shownText } from "./reading/shown-text.ts";
export { readWorkbook, type WorkbookReading } from "./reading/workbook.ts";
