/** Workbooks as a model in memory, and the package that is written from it. It pulls in nothing of Node. */
export { compressOvba, decompressOvba } from "./macros/compression.ts";
export {
  buildCaptionControlProps,
  buildLabelControlProps,
  buildMorphDataControlProps,
} from "./macros/control-properties.ts";
export { readVbaModuleRecords, vbaDecoder } from "./macros/modules.ts";
export type { Cell, CellComment, CellHyperlink, CellRange, CellValue, RichTextRun } from "./model/cell.ts";
export type * from "./model/features.ts";
export type { BorderSide, CellAlignment, CellBorder, CellFill, CellFont, CellStyle } from "./model/style.ts";
export type { VbaModule, VbaProject } from "./model/vba-project.ts";
export { type CalcSettings, type CustomProperty, type DefinedName, Workbook } from "./model/workbook.ts";
export type { SheetChart, Worksheet } from "./model/worksheet.ts";
export {
  EXTENSION_FORMULA_NS,
  EXTENSION_NS,
  listTag,
  on,
  storedText,
  textTag,
  valTag,
  words,
} from "./writing/markup.ts";
export { writeWorkbook } from "./writing/package.ts";
export type { BookPart } from "./writing/package-parts.ts";
