/** The data of a save, and the transfer of cell edits that don't fit into one request. */
import { z } from "zod";
import { workbookChartEditSchema, workbookVisualAddSchema, workbookVisualEditSchema } from "./drawing-edits.ts";
import {
  workbookBulkConstantFillSchema,
  workbookCellEditSchema,
  workbookFilterStateSchema,
  workbookHyperlinkEditSchema,
  workbookNoteStateSchema,
  workbookSheetOpSchema,
  workbookStructuralOpSchema,
  workbookTableAddSchema,
} from "./edits.ts";
import { sparklineTypeSchema, workbookFileSchema } from "./file.ts";
import { pivotShownSchema, workbookPivotAddSchema } from "./pivots.ts";
import { workbookCfStateSchema, workbookDvStateSchema, workbookPageSetupStateSchema } from "./sheet-states.ts";
import {
  cellAreaSchema,
  count,
  digest,
  filledList,
  filledText,
  hexColorSchema,
  integer,
  listUpTo,
  MAX_CELL_TEXT,
  nonEmpty,
  optionalFlag,
  partPath,
  textUpTo,
  uuid,
} from "./values.ts";

export const MAX_SAVE_EDITS = 1_000_000;
export const SAVE_EDITS_CHUNK_MAX = 100_000;
export const MAX_SAVE_EDITS_TOTAL = 10_000_000;

export const MAX_RESULT_TEXT = 10_000;

/**
 * The maximum number of changes of one kind between two saves. A pasted column of links has thousands, and if a save is
 * refused, everything in it remains unsaved.
 */
const MAX_CHANGES = 100_000;

const sheetId = nonEmpty;
const formulaValue = z.strictObject({
  sheetId,
  row: count,
  column: count,
  value: z.union([textUpTo(MAX_RESULT_TEXT), z.number(), z.boolean(), z.null()]),
  /** The number format that follows from a new formula, such as a date, if nobody has chosen one. */
  numberFormat: filledText(255).optional(),
  /** The cells that a formula's result fills, beginning with its own. The other cells are sent with their values. */
  spill: cellAreaSchema.optional(),
});

const pivotRefreshUpdate = z.strictObject({
  cachePath: partPath,
  sheetId,
  newOutputRef: textUpTo(64).min(3),
  relayout: workbookPivotAddSchema.optional(),
  removePivotPath: partPath.optional(),
  /** An undo has restored the layout that the pivot table had in the file. */
  asOpened: optionalFlag,
  shown: pivotShownSchema.optional(),
  /** The current source, if somebody has chosen other cells than those in the file. */
  source: z.strictObject({ sheetId, area: cellAreaSchema }).optional(),
  /** All hidden items of the listed fields. */
  hiddenItems: listUpTo(100, z.strictObject({ field: count, items: listUpTo(100_000, count) })).optional(),
});

const sparklineAddition = z.strictObject({
  sheetId,
  /** Whether existing sparklines in these cells are replaced or removed. By default, the cells have none yet. */
  operation: z.enum(["replace", "remove"]).optional(),
  type: sparklineTypeSchema,
  color: hexColorSchema.optional(),
  cells: filledList(
    500,
    z.strictObject({ cell: z.string().regex(/^[A-Z]{1,3}[1-9][0-9]{0,6}$/), sourceRef: filledText(512) }),
  ),
});

const scopedName = z.strictObject({ name: filledText(255), sheetIndex: count.optional() });
const definedNamesState = z.strictObject({
  names: listUpTo(MAX_CHANGES, scopedName.extend({ formula: filledText(8192), hidden: z.boolean().optional() })),
  preserveNames: listUpTo(MAX_CHANGES, filledText(255)),
  preserveEntries: z.array(scopedName).optional(),
});

const themeState = z.strictObject({
  colors: z.strictObject({ name: filledText(64), values: z.array(hexColorSchema).length(12) }).optional(),
  fonts: z.strictObject({ name: filledText(64), major: filledText(128), minor: filledText(128) }).optional(),
});

const protectedRangeState = z.strictObject({
  sheetId,
  ranges: listUpTo(MAX_CHANGES, z.strictObject({ name: filledText(255), sqref: filledText(MAX_CELL_TEXT) })),
});

const changeLists = {
  edits: listUpTo(MAX_SAVE_EDITS, workbookCellEditSchema),
  bulkConstantFills: listUpTo(MAX_CHANGES, workbookBulkConstantFillSchema).optional(),
  /** A copied sheet has one operation for each of its merged areas. */
  structuralOps: listUpTo(MAX_SAVE_EDITS, workbookStructuralOpSchema),
  chartEdits: listUpTo(MAX_CHANGES, workbookChartEditSchema),
  visualEdits: listUpTo(MAX_CHANGES, workbookVisualEditSchema),
  visualAdditions: listUpTo(MAX_CHANGES, workbookVisualAddSchema),
  /**
   * Removed tables by their names. A table that is added again under the same name is a new one, unless it was moved.
   * `movedAs` is the current name of a moved table, and references to the old name are changed to it.
   */
  tableRemovals: listUpTo(
    MAX_CHANGES,
    z.strictObject({ sheetId, name: filledText(255), movedAs: filledText(255).optional() }),
  ).default([]),
  tableAdditions: listUpTo(MAX_CHANGES, workbookTableAddSchema),
  /**
   * The rows and columns that a table of the file has gained or lost at its end, and the distance by which it has moved
   * down.
   */
  tableGrowths: listUpTo(
    MAX_CHANGES,
    z.strictObject({
      sheetId,
      name: filledText(255),
      rows: z.int(),
      columns: z.int().default(0),
      down: z.int().optional(),
    }),
  ).default([]),
  pivotAdditions: listUpTo(MAX_CHANGES, workbookPivotAddSchema),
  sheetOps: listUpTo(MAX_CHANGES, workbookSheetOpSchema),
  filterStates: listUpTo(1000, workbookFilterStateSchema),
  hyperlinkEdits: listUpTo(MAX_CHANGES, workbookHyperlinkEditSchema),
  cfStates: listUpTo(1000, workbookCfStateSchema),
  dvStates: listUpTo(1000, workbookDvStateSchema),
  pageSetupStates: listUpTo(1000, workbookPageSetupStateSchema),
  noteStates: listUpTo(1000, workbookNoteStateSchema),
  pivotCacheRefreshPaths: listUpTo(MAX_CHANGES, partPath),
  pivotRefreshUpdates: listUpTo(MAX_CHANGES, pivotRefreshUpdate),
  sheetProtections: listUpTo(1000, z.strictObject({ sheetId, protected: z.boolean() })),
  sparklineAdditions: listUpTo(MAX_CHANGES, sparklineAddition).default([]),
  protectedRangeStates: listUpTo(1000, protectedRangeState).default([]),
};

/** Null and missing fields mean that nothing has changed. */
const changeRecords = {
  editsTransferId: uuid.optional(),
  definedNamesState: definedNamesState.nullable(),
  themeState: themeState.nullable().default(null),
  workbookProtectionState: z.strictObject({ lockStructure: z.boolean() }).nullable().default(null),
};

export const workbookSavePayloadSchema = z.strictObject({
  ...changeLists,
  ...changeRecords,
  sheetOrder: listUpTo(MAX_CHANGES, sheetId),
  /** The sheet that is shown when the file is opened. */
  activeSheetId: sheetId.optional(),
  formulaValues: listUpTo(MAX_SAVE_EDITS, formulaValue),
});
export type WorkbookSavePayload = z.infer<typeof workbookSavePayloadSchema>;

/**
 * Whether a save request has any changes to write. The results of formulas, the order of the sheets and the shown sheet
 * don't count by themselves. The request needn't be validated.
 */
export function hasSaveChange(request: Readonly<Record<string, unknown>>): boolean {
  const isFilled = (list: unknown) => Array.isArray(list) && list.length > 0;
  return (
    request.mode === "save-as" ||
    request.restoreWriteBack === true ||
    Object.keys(changeRecords).some((key) => (request[key] ?? null) !== null) ||
    Object.keys(changeLists).some((key) => isFilled(request[key]))
  );
}

/** The rules for a save as a whole, in addition to those for its fields. */
export function saveProblems(request: WorkbookSavePayload & { mode: "save" | "save-as" }): string[] {
  const problems = hasSaveChange(request) ? [] : ["A save needs at least one edit."];
  if (request.sheetOps.length > 0 && request.sheetOrder.length === 0)
    problems.push("Sheet operations need the final sheet order.");
  return problems;
}

export const workbookSaveRequestSchema = workbookSavePayloadSchema
  .extend({ sessionId: uuid, mode: z.enum(["save", "save-as"]), restoreWriteBack: optionalFlag })
  .superRefine((request, context) => {
    for (const message of saveProblems(request)) context.addIssue({ code: "custom", message });
  });
export type WorkbookSaveRequest = z.infer<typeof workbookSaveRequestSchema>;

export const workbookSaveResultSchema = z.discriminatedUnion("canceled", [
  z.strictObject({ canceled: z.literal(true) }),
  z.strictObject({
    canceled: z.literal(false),
    status: z.literal("persisted-not-adopted"),
    baselineSessionId: uuid,
    target: z.strictObject({ path: filledText(4096), expectedDigest: digest }),
    file: workbookFileSchema,
    touchedEntries: listUpTo(MAX_SAVE_EDITS, z.string()),
  }),
]);
export type WorkbookSaveResult = z.infer<typeof workbookSaveResultSchema>;

export const workbookSaveEditsAbortSchema = z.strictObject({ sessionId: uuid, transferId: uuid });
export const workbookSaveEditsBeginSchema = workbookSaveEditsAbortSchema.extend({
  total: integer(1, MAX_SAVE_EDITS_TOTAL),
});
export const workbookSaveEditsChunkSchema = workbookSaveEditsAbortSchema.extend({
  seq: count,
  edits: filledList(SAVE_EDITS_CHUNK_MAX, workbookCellEditSchema),
});
export type WorkbookSaveEditsAbort = z.infer<typeof workbookSaveEditsAbortSchema>;
export type WorkbookSaveEditsBegin = z.infer<typeof workbookSaveEditsBeginSchema>;
export type WorkbookSaveEditsChunk = z.infer<typeof workbookSaveEditsChunkSchema>;
