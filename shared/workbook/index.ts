/** The records for workbooks that the view, the host and the engine share, each with its schema. */
export * from "./addresses.ts";
export { AreasByRow } from "./areas-by-row.ts";
export * from "./bridge/index.ts";
export * from "./cell-pictures.ts";
export * from "./cell-style.ts";
export { CellsByColumn } from "./cells-by-column.ts";
export * from "./drawing-edits.ts";
export * from "./edits.ts";
export { COMPACT_FORMULA_BYTES, encodedFormulaBytes, SIDECAR_RESPONSE_BYTES } from "./encoded-bytes.ts";
export * from "./file.ts";
export { readHeaderFooterText, writeHeaderFooterText } from "./header-footer.ts";
export * from "./pivots.ts";
export * from "./plans/index.ts";
export * from "./print-title-spans.ts";
export { printableHtml } from "./printable-html.ts";
export * from "./read-requests.ts";
export * from "./read-results.ts";
export { retypedText } from "./retyped-text.ts";
export * from "./save.ts";
export * from "./save-handoff.ts";
export * from "./shape-types.ts";
export * from "./shared-formula-groups.ts";
export * from "./sheet-states.ts";
export { compareTexts, compareTextsInFormulas, compareTextValues } from "./text-order.ts";
export {
  type CellArea,
  type CellScalar,
  cellAreaSchema,
  cellScalarSchema,
  FORMULA_MAX_COLUMN,
  FORMULA_MAX_ROW,
  hexColorSchema,
  MAX_CELL_TEXT,
  parseOrRefuse,
  type RichRun,
  richRunSchema,
  uuid as uuidSchema,
} from "./values.ts";
export * from "./visuals.ts";
