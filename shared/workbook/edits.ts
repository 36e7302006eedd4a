/** Changes of cells, rows, columns and sheets in a save. */
import { z } from "zod";
import { isInOrder } from "./addresses.ts";
import { workbookStyleEditSchema } from "./cell-style.ts";
import {
  cellAreaSchema,
  cellScalarSchema,
  columnIndex,
  FORMULA_MAX_COLUMN,
  FORMULA_MAX_ROW,
  filledList,
  filledText,
  gridAreaSchema,
  hexColorSchema,
  integer,
  listUpTo,
  MAX_CELL_TEXT,
  nonEmpty,
  optionalFlag,
  richRunSchema,
  rowIndex,
  textUpTo,
} from "./values.ts";

export const MAX_FORMULA_TEXT = 8192;

const sheetId = nonEmpty;

export const workbookCellEditSchema = z
  .strictObject({
    sheetId,
    row: rowIndex,
    column: columnIndex,
    /** If this is false, the stored content of the cell isn't changed. */
    writeValue: z.boolean(),
    value: cellScalarSchema,
    formula: filledText(MAX_FORMULA_TEXT).optional(),
    style: workbookStyleEditSchema.optional(),
    rich: listUpTo(MAX_CELL_TEXT, richRunSchema).optional(),
    styleReset: optionalFlag,
  })
  .refine(
    (edit) => edit.writeValue || edit.style || edit.styleReset,
    "A style-only edit needs a style delta or a reset.",
  );
export type WorkbookCellEdit = z.infer<typeof workbookCellEditSchema>;

export const workbookBulkConstantFillSchema = gridAreaSchema
  .extend({ sheetId, value: cellScalarSchema })
  .refine(isInOrder, "Invalid bulk constant-fill range.");
export type WorkbookBulkConstantFill = z.infer<typeof workbookBulkConstantFillSchema>;

const block = { sheetId, index: rowIndex, count: integer(1, 10_000) };
const span = { sheetId, start: rowIndex, end: rowIndex };

export const workbookStructuralOpSchema = z
  .discriminatedUnion("kind", [
    z.strictObject({ kind: z.enum(["insert-rows", "remove-rows", "insert-cols", "remove-cols"]), ...block }),
    z
      .strictObject({ kind: z.enum(["move-rows", "move-cols"]), ...block, before: integer(0, FORMULA_MAX_ROW + 1) })
      .refine(
        ({ index, count, before }) => before < index || before > index + count,
        "A row move target must lie outside the moved block.",
      ),
    z.strictObject({ kind: z.enum(["merge-cells", "unmerge-cells"]), sheetId, range: cellAreaSchema }),
    z.strictObject({
      kind: z.enum(["set-row-size", "set-col-size"]),
      ...span,
      size: z.number().positive().max(500).nullable(),
      /** The width was fitted to the contents, and not set by a person. */
      fits: optionalFlag,
    }),
    z.strictObject({ kind: z.enum(["set-row-style", "set-col-style"]), ...span, style: workbookStyleEditSchema }),
    z.strictObject({ kind: z.enum(["set-rows-hidden", "set-cols-hidden"]), ...span, hidden: z.boolean() }),
    z.strictObject({
      kind: z.enum(["set-rows-outline", "set-cols-outline"]),
      ...span,
      level: integer(0, 7),
      collapsed: optionalFlag,
    }),
  ])
  .refine((op) => !("start" in op) || (op.end >= op.start && op.end - op.start < 100_000), "Invalid axis span.");
export type WorkbookStructuralOp = z.infer<typeof workbookStructuralOpSchema>;

export const sheetNameSchema = filledText(31)
  .regex(/^[^\\/?*[\]:]+$/)
  .refine((name) => !name.startsWith("'") && !name.endsWith("'"));

/** The path of a part within the file. Some programs use folders of their own. */
const copiedPartSchema = z.string().regex(/^(?!(?:.*\/)?\.\.?\/)[^/\\:*?"<>|][^\\:*?"<>|]*\.xml$/);

export const workbookSheetOpSchema = z.discriminatedUnion("kind", [
  z.strictObject({ kind: z.literal("rename-sheet"), sheetId, newName: sheetNameSchema }),
  z.strictObject({ kind: z.literal("add-sheet"), sheetId, name: sheetNameSchema }),
  z.strictObject({
    kind: z.literal("duplicate-sheet"),
    sheetId,
    name: sheetNameSchema,
    sourceSheetId: sheetId,
    // The names of the original's tables, with those of the copy that formulas already use.
    tableNames: z.array(z.tuple([z.string(), z.string()])).optional(),
    // The paths of the original's drawings, charts and pivot tables, with those that the view already uses for the copy.
    partNames: z.array(z.tuple([z.string(), copiedPartSchema])).optional(),
  }),
  // A sheet that was removed by a save and restored by an undo. Its cells are sent as edits.
  z.strictObject({ kind: z.literal("restore-sheet"), sheetId, name: sheetNameSchema, sourceSheetId: sheetId }),
  // `after` is the sheet that preceded the removed one. References to several sheets that ended with the removed one
  // now end there.
  z.strictObject({ kind: z.literal("remove-sheet"), sheetId, after: sheetId.optional() }),
  z.strictObject({ kind: z.literal("set-sheet-hidden"), sheetId, hidden: z.boolean() }),
  z.strictObject({ kind: z.literal("set-tab-color"), sheetId, color: hexColorSchema.nullable() }),
  z.strictObject({ kind: z.literal("reorder-sheets") }),
]);
export type WorkbookSheetOp = z.infer<typeof workbookSheetOpSchema>;

const cellText = textUpTo(MAX_CELL_TEXT);
const criterion = z.strictObject({
  val: z.union([cellText, z.number()]),
  operator: z
    .enum(["equal", "notEqual", "greaterThan", "greaterThanOrEqual", "lessThan", "lessThanOrEqual"])
    .optional(),
});

const DYNAMIC_FILTER =
  /^((above|below)Average|yesterday|today|tomorrow|yearToDate|(last|this|next)(Week|Month|Quarter|Year)|Q[1-4]|M([1-9]|1[0-2]))$/;
const bound = z.number().optional();
const datePart = integer(0, 59).optional();

/**
 * Filters that depend on the column's values or on the current date, and filters by date. The bounds are the last
 * computed ones.
 */
const filterRule = z.discriminatedUnion("kind", [
  z.strictObject({ kind: z.literal("dynamic"), type: z.string().regex(DYNAMIC_FILTER), val: bound, maxVal: bound }),
  z.strictObject({
    kind: z.literal("top"),
    isBottom: optionalFlag,
    isPercent: optionalFlag,
    val: z.number(),
    filterVal: bound,
  }),
  z.strictObject({
    kind: z.literal("dates"),
    dates: filledList(
      FORMULA_MAX_ROW + 1,
      z.strictObject({
        year: integer(0, 9999),
        month: datePart,
        day: datePart,
        hour: datePart,
        minute: datePart,
        second: datePart,
      }),
    ),
    /** Values that are also shown, and whether empty cells are. */
    values: listUpTo(FORMULA_MAX_ROW + 1, cellText).optional(),
    blank: optionalFlag,
  }),
]);
export type FilterRule = z.infer<typeof filterRule>;

/**
 * The criteria of a column in a file's filter. If there are none, the hidden rows are known only from the rows
 * themselves.
 */
export const filterColumnSchema = z.strictObject({
  colId: columnIndex,
  /** The selected values. In a long list, people may deselect only a few. */
  values: listUpTo(FORMULA_MAX_ROW + 1, cellText).optional(),
  blank: optionalFlag,
  customs: z.strictObject({ and: optionalFlag, filters: filledList(2, criterion) }).optional(),
  /** Null means cells without a colour of their own. */
  color: z.strictObject({ of: z.enum(["fill", "font"]), value: hexColorSchema.nullable() }).optional(),
  rule: filterRule.optional(),
});
export type FilterColumn = z.infer<typeof filterColumnSchema>;

export const filterColumnStateSchema = filterColumnSchema.refine(
  ({ values, blank, customs, color, rule }) => values || customs || color || rule || blank !== undefined,
  "A filter column needs values, a blank flag, or custom criteria.",
);
export type FilterColumnState = z.infer<typeof filterColumnStateSchema>;

export const workbookFilterStateSchema = z.strictObject({
  sheetId,
  filter: z
    .strictObject({
      range: cellAreaSchema,
      columns: listUpTo(1000, filterColumnStateSchema),
      /** If this is given, all other columns keep the criteria in the file. */
      changedColumns: listUpTo(FORMULA_MAX_COLUMN + 1, columnIndex).optional(),
    })
    .nullable(),
  hiddenRows: listUpTo(FORMULA_MAX_ROW + 1, rowIndex),
  visibilityRange: cellAreaSchema,
});
export type WorkbookFilterState = z.infer<typeof workbookFilterStateSchema>;

export const workbookHyperlinkEditSchema = z.strictObject({
  sheetId,
  row: rowIndex,
  column: columnIndex,
  target: filledText(2083).nullable(),
});
export type WorkbookHyperlinkEdit = z.infer<typeof workbookHyperlinkEditSchema>;

export const workbookNoteStateSchema = z.strictObject({
  sheetId,
  notes: listUpTo(
    100_000,
    z.strictObject({ row: rowIndex, column: columnIndex, author: textUpTo(255), text: textUpTo(MAX_CELL_TEXT) }),
  ),
});
export type WorkbookNoteState = z.infer<typeof workbookNoteStateSchema>;

/** The built-in table styles. A style that was copied along with a table may be called "TableStyleMedium2 2". */
export const tableStyleSchema = z.string().regex(/^TableStyle(?:Light|Medium|Dark)[1-9][0-9]?$/);

export const workbookTableAddSchema = z.strictObject({
  sheetId,
  area: cellAreaSchema,
  name: filledText(255),
  columnNames: filledList(1000, textUpTo(255)),
  style: tableStyleSchema.optional(),
  bandedRows: z.boolean(),
  /** The last row has totals. */
  hasTotals: z.boolean().optional(),
  /** The table has no header row. */
  lacksHeader: z.boolean().optional(),
  /** The file already has this table in another place. It was moved with its cells, and keeps its other properties. */
  isMoved: z.boolean().optional(),
});
export type WorkbookTableAdd = z.infer<typeof workbookTableAddSchema>;
