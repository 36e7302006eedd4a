import { z } from "zod";
import { CELL_OPERATIONS, LINE_OPERATIONS, SHEET_OPERATIONS } from "./cell-operations.ts";
import {
  CHART_OPERATIONS,
  PAGE_OPERATIONS,
  PIVOT_OPERATIONS,
  RULE_OPERATIONS,
  TABLE_OPERATIONS,
  VISUAL_OPERATIONS,
} from "./object-operations.ts";

/** All operations, grouped by their subject. */
export const WORKBOOK_OPERATION_GROUPS = {
  cells: CELL_OPERATIONS,
  "rows-and-columns": LINE_OPERATIONS,
  "sheets-and-names": SHEET_OPERATIONS,
  charts: CHART_OPERATIONS,
  "shapes-and-pictures": VISUAL_OPERATIONS,
  tables: TABLE_OPERATIONS,
  pivots: PIVOT_OPERATIONS,
  "filters-and-rules": RULE_OPERATIONS,
  printing: PAGE_OPERATIONS,
};

/** A single operation of a plan. */
export const workbookOperationSchema = z.discriminatedUnion("op", [
  ...CELL_OPERATIONS,
  ...LINE_OPERATIONS,
  ...SHEET_OPERATIONS,
  ...CHART_OPERATIONS,
  ...VISUAL_OPERATIONS,
  ...TABLE_OPERATIONS,
  ...PIVOT_OPERATIONS,
  ...RULE_OPERATIONS,
  ...PAGE_OPERATIONS,
]);
export type WorkbookOperation = z.infer<typeof workbookOperationSchema>;
export type WorkbookOperationName = WorkbookOperation["op"];
export type WorkbookOperationOf<Name extends WorkbookOperationName> = Extract<WorkbookOperation, { op: Name }>;
