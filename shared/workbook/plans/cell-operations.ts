/** The operations of agents for cells, rows, columns, sheets and names. */
import { z } from "zod";
import { cellScalarSchema, filledList, filledText, integer, optionalFlag, textUpTo } from "../values.ts";
import {
  cellAddressSchema as address,
  columnLabelSchema as column,
  countUpTo,
  formatPatchSchema,
  formulaSchema,
  objectNameSchema,
  operation,
  plannedSheetNameSchema,
  cellRangeSchema as range,
  rowNumber as row,
  sheetId,
} from "./plan-values.ts";

const sourceSheetId = sheetId.optional().describe("The target's sheet when left out.");
const hidden = z.boolean();

export const CELL_OPERATIONS = [
  operation("set_cell", {
    sheetId,
    address,
    value: cellScalarSchema,
    expectedValue: cellScalarSchema.optional().describe("What the cell is expected to hold before."),
  }),
  operation("set_formula", {
    sheetId,
    address,
    formula: formulaSchema,
    expectedFormula: z.string().optional().describe("The formula that is expected there before."),
  }),
  operation("clear_cell", { sheetId, address }),
  operation("set_range", {
    sheetId,
    start: address.optional().describe("The top-left cell."),
    range: range.optional(),
    values: filledList(500, filledList(100, cellScalarSchema)).describe("Rows of equal length. null clears a cell."),
  }),
  operation("clear_range", { sheetId, range }),
  operation("fill_range", {
    sheetId,
    source: range.describe("The block to repeat, of at most 2000 cells."),
    sourceSheetId,
    target: range.describe("Its height and width are whole multiples of the source's."),
  }),
  operation("copy_range", {
    sheetId,
    source: range.describe("Up to 200,000 cells."),
    sourceSheetId,
    target: range.describe("The top-left cell of the copy, or a range as large as the source."),
  }),
  operation("convert_to_values", { sheetId, range }).describe("Replaces formulas by their values."),
  operation("format_range", { sheetId, range, format: formatPatchSchema }),
  operation("sort_range", {
    sheetId,
    range,
    byColumn: column,
    order: z.enum(["asc", "desc"]),
    hasHeader: optionalFlag,
  }),
  operation("merge_cells", { sheetId, range }),
  operation("unmerge_cells", { sheetId, range }),
  operation("find_replace", {
    sheetId,
    range,
    find: filledText(255),
    replace: textUpTo(255),
    matchCase: optionalFlag,
    wholeCell: optionalFlag.describe("Change only cells whose whole text matches."),
  }),
  operation("set_hyperlink", { sheetId, address, target: filledText(2048).nullable() }),
  operation("set_note", { sheetId, address, text: filledText(32_000).nullable() }),
] as const;

export const LINE_OPERATIONS = [
  operation("insert_rows", { sheetId, row: row.describe("They are inserted above this row."), count: integer(1, 500) }),
  operation("delete_rows", { sheetId, row: row.describe("The first deleted row."), count: integer(1, 500) }),
  operation("insert_cols", {
    sheetId,
    column: column.describe("They are inserted to the left of this column."),
    count: integer(1, 100),
  }),
  operation("delete_cols", { sheetId, column: column.describe("The first deleted column."), count: integer(1, 100) }),
  operation("set_row_height", { sheetId, row, count: countUpTo(500), heightPoints: z.number().min(2).max(409) }),
  operation("set_col_width", { sheetId, column, count: countUpTo(100), widthPx: z.number().min(10).max(2000) }),
  operation("set_rows_hidden", { sheetId, row, count: countUpTo(10_000), hidden }),
  operation("set_cols_hidden", { sheetId, column, count: countUpTo(1000), hidden }),
  operation("set_freeze", { sheetId, rows: integer(0, 100), columns: integer(0, 100) }),
] as const;

export const SHEET_OPERATIONS = [
  operation("add_sheet", { name: plannedSheetNameSchema }),
  operation("delete_sheet", { sheetId }),
  operation("duplicate_sheet", { sheetId, name: plannedSheetNameSchema.optional() }),
  operation("rename_sheet", { sheetId, name: plannedSheetNameSchema }),
  operation("set_sheet_hidden", { sheetId, hidden }),
  operation("move_sheet", { sheetId, position: integer(1, 1000).describe("The new place among the tabs, from 1.") }),
  operation("protect_sheet", { sheetId, protected: z.boolean() }),
  operation("add_defined_name", { name: objectNameSchema, ref: filledText(8192).describe("What the name refers to.") }),
  operation("delete_defined_name", { name: filledText(255) }),
] as const;
