/** The properties of a workbook, without the contents of its cells. */
import { z } from "zod";
import { cellStyleSchema } from "./cell-style.ts";
import { filterColumnSchema } from "./edits.ts";
import { sheetPageSetupSchema } from "./sheet-states.ts";
import {
  cellAreaSchema,
  cellScalarSchema,
  count,
  digest,
  hexColorSchema,
  integer,
  listUpTo,
  nonEmpty,
  optionalFlag,
  optionalText,
  uuid,
} from "./values.ts";
import { visualObjectSchema } from "./visuals.ts";

/** The maximum numbers of items that are listed for a sheet. */
export const SHEET_LIMITS = {
  pivotRanges: 1000,
  pivotTables: 100,
  embeddedObjects: 100,
  sparklines: 100,
  sparklineCells: 500,
  cellImages: 500,
} as const;

/** Properties that both columns and rows can have. */
export const lineLayout = {
  hidden: z.boolean(),
  outlineLevel: integer(1, 7).optional(),
  collapsed: optionalFlag,
  styleIndex: integer(1).optional(),
};

const columnSpanSchema = z.strictObject({
  startColumn: count,
  endColumn: count,
  width: z.number().min(0).optional(),
  /** The width was fitted to the contents, and not set by a person. */
  fits: optionalFlag,
  ...lineLayout,
});
export type ColumnSpan = z.infer<typeof columnSpanSchema>;

const tableLookSchema = z.strictObject({
  headerFill: optionalText,
  headerFontColor: optionalText,
  headerBold: optionalFlag,
  stripeFill: optionalText,
  secondRowStripeFill: optionalText,
  columnStripeFill: optionalText,
  secondColumnStripeFill: optionalText,
  wholeTableFill: optionalText,
  firstColumnFill: optionalText,
  firstColumnFontColor: optionalText,
  firstColumnBold: optionalFlag,
  lastColumnFill: optionalText,
  lastColumnFontColor: optionalText,
  lastColumnBold: optionalFlag,
  totalRowFill: optionalText,
  totalRowFontColor: optionalText,
  totalRowBold: optionalFlag,
  bodyFontColor: optionalText,
  firstHeaderCellFontColor: optionalText,
  borderColor: optionalText,
  totalRowBorderColor: optionalText,
  totalRowBorderStyle: optionalText,
  wholeTableBorderColor: optionalText,
  wholeTableBorderStyle: optionalText,
  innerHorizontalBorderColor: optionalText,
  innerHorizontalBorderStyle: optionalText,
  innerVerticalBorderColor: optionalText,
  innerVerticalBorderStyle: optionalText,
  headerBottomBorderColor: optionalText,
  headerBottomBorderStyle: optionalText,
});
export type TableLook = z.infer<typeof tableLookSchema>;

const filterColumns = listUpTo(1000, filterColumnSchema).optional();

const tableSchema = tableLookSchema.extend({
  range: cellAreaSchema,
  filterColumns,
  headerRowCount: count,
  totalsRowCount: count.optional(),
  showRowStripes: z.boolean(),
  showColumnStripes: z.boolean(),
  name: optionalText,
  columns: z.array(z.string()).optional(),
  styleName: optionalText,
});
export type SheetTable = z.infer<typeof tableSchema>;

const pivotTablePartSchema = tableLookSchema
  .pick({ headerFill: true, headerFontColor: true, wholeTableFill: true, stripeFill: true })
  .extend({
    path: nonEmpty,
    cachePath: nonEmpty.nullable(),
    outputRef: nonEmpty,
    /** The number of report filters above the pivot table. */
    pageCount: count.optional(),
    firstDataRow: count.optional(),
    rowGrandTotals: optionalFlag,
  });
export type PivotTablePart = z.infer<typeof pivotTablePartSchema>;

export const sparklineTypeSchema = z.enum(["line", "column", "stacked"]);

const sparklineGroupSchema = z.strictObject({
  type: sparklineTypeSchema,
  color: optionalText,
  negativeColor: optionalText,
  cells: listUpTo(SHEET_LIMITS.sparklineCells, z.strictObject({ cell: z.string().min(2), sourceRef: nonEmpty })),
});
export type SparklineGroup = z.infer<typeof sparklineGroupSchema>;

const commentSchema = z.strictObject({ row: count, column: count, author: z.string(), text: z.string() });
export type SheetComment = z.infer<typeof commentSchema>;

const inches = z.number().min(0).max(3);

const printPlacementSchema = z
  .strictObject({
    centerHorizontally: z.boolean(),
    centerVertically: z.boolean(),
    margins: z.strictObject({ top: inches, bottom: inches, left: inches, right: inches }),
  })
  .partial();
export type PrintPlacement = z.infer<typeof printPlacementSchema>;

const embeddedObjectSchema = z.strictObject({
  program: z.string(),
  /** The cell where the object begins. Older files don't say it. */
  start: z.strictObject({ row: count, column: count }).optional(),
});
export type EmbeddedObject = z.infer<typeof embeddedObjectSchema>;

export const worksheetMetadataSchema = z.strictObject({
  id: nonEmpty,
  name: nonEmpty,
  rowCount: integer(1),
  columnCount: integer(1),
  sourceXmlBytes: count.optional(),
  storedCellCount: count.optional(),
  /** The sheet has a chart or a dialog instead of cells. */
  hasNoCells: optionalFlag,
  valueCellCount: count.optional(),
  valueRowCount: count.optional(),
  valueColumnCount: count.optional(),
  columnWidths: z.array(columnSpanSchema),
  /** Zero has the same meaning as null. */
  defaultRowHeight: z.number().min(0).nullable(),
  defaultRowHeightFixed: optionalFlag,
  defaultColumnWidth: z.number().min(0).nullable(),
  freeze: z.strictObject({ frozenColumns: count, frozenRows: count }).nullable(),
  hidden: z.boolean(),
  tabColor: z.string().nullable(),
  showGridLines: z.boolean(),
  showFormulas: optionalFlag,
  showRowColHeaders: optionalFlag,
  rightToLeft: optionalFlag,
  /**
   * The totals of grouped rows are above them, or those of grouped columns to the left. By default they are below and
   * to the right.
   */
  summaryAbove: optionalFlag,
  summaryLeft: optionalFlag,
  zoomScale: integer(10, 400).optional(),
  tables: z.array(tableSchema),
  comments: z.array(commentSchema),
  pivotRanges: listUpTo(SHEET_LIMITS.pivotRanges, cellAreaSchema),
  pivotTables: listUpTo(SHEET_LIMITS.pivotTables, pivotTablePartSchema).default([]),
  sparklines: listUpTo(SHEET_LIMITS.sparklines, sparklineGroupSchema).default([]),
  /** The page setup. Settings that the file doesn't have are missing. */
  pageSetup: sheetPageSetupSchema.optional(),
  /** The placement of the sheet on its printed pages. A save keeps it as it is in the file. */
  printPlacement: printPlacementSchema.optional(),
  /** The filter of the sheet itself. Tables have filters of their own. */
  filterColumns,
  cellImages: listUpTo(SHEET_LIMITS.cellImages, z.strictObject({ id: nonEmpty, row: count, column: count })).optional(),
  /** Documents of other programs in the sheet. */
  embeddedObjects: listUpTo(SHEET_LIMITS.embeddedObjects, embeddedObjectSchema).optional(),
});
export type WorksheetMetadata = z.infer<typeof worksheetMetadataSchema>;

export const workbookSaveTargetSchema = z.strictObject({
  expectedDigest: digest.nullable(),
  lastPersistedSaveId: uuid.nullable(),
});

const definedNameSchema = z.strictObject({
  name: nonEmpty,
  formula: nonEmpty,
  sheetIndex: count.optional(),
  /** The name is used by formulas, but not shown in any list. */
  hidden: optionalFlag,
});
export type DefinedName = z.infer<typeof definedNameSchema>;

/** A sheet of another workbook, with the values that this file last stored. */
const linkedSheetSchema = z.strictObject({
  name: z.string(),
  cells: z.array(z.strictObject({ row: count, column: count, value: cellScalarSchema })),
  /** The areas in which unlisted cells are empty. Nothing is known about other cells. */
  knownAreas: z.array(cellAreaSchema),
});
export type LinkedSheet = z.infer<typeof linkedSheetSchema>;

const powerQuerySchema = z.strictObject({ name: z.string(), formula: z.string() });
export type PowerQuery = z.infer<typeof powerQuerySchema>;

export const workbookFileSchema = z.strictObject({
  sessionId: uuid,
  name: nonEmpty,
  path: nonEmpty.optional(),
  sha256: z.string().length(64),
  saveTarget: workbookSaveTargetSchema.optional(),
  entryCount: count,
  sheets: z.array(worksheetMetadataSchema).min(1),
  activeTab: count.default(0),
  styles: z.array(cellStyleSchema),
  dxfStyles: z.array(cellStyleSchema),
  visuals: z.array(visualObjectSchema),
  definedNames: z.array(definedNameSchema),
  /** Other workbooks that formulas refer to. "[1]Data!A1" means the first of them. */
  linkedWorkbooks: z.array(z.array(linkedSheetSchema)).optional(),
  /** The queries with which data was imported, in the order of the file. */
  powerQueries: z.array(powerQuerySchema).optional(),
  readOnly: z.boolean(),
  /** The workbook was converted from another format, so the first save has to ask for a file name. */
  needsSaveAs: optionalFlag,
  /** The workbook has macros, so its file needs an extension that allows them. */
  hasMacros: optionalFlag,
  restoredFromRecovery: optionalFlag,
  automaticRecoveryDisabled: optionalFlag,
  /** The colours lt1, dk1, lt2, dk2, six accents, hlink and folHlink. */
  themeColors: z.array(hexColorSchema).length(12).optional(),
  themeFonts: z.strictObject({ major: z.string(), minor: z.string(), minorEa: optionalText }).optional(),
  normalFontName: optionalText,
  workbookProtection: z.strictObject({ lockStructure: z.boolean(), hasPassword: z.boolean() }).optional(),
  date1904: optionalFlag,
  /**
   * The program that wrote the file asks for all formulas to be recalculated. The stored results may be outdated, or
   * only zeros.
   */
  calculateOnLoad: optionalFlag,
  /**
   * How often circular formulas are computed, and the change below which they are finished. Without this, circular
   * formulas are errors.
   */
  iteration: z.strictObject({ maxRounds: z.int().min(1), minChange: z.number().min(0) }).optional(),
  shortDateFormat: optionalText,
});
export type WorkbookFile = z.infer<typeof workbookFileSchema>;
