/** A save as the view sends it, and the transfer of more cell edits than one request holds. */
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
 * What people can do between two saves: a column of links that is pasted has thousands, and a save that is refused for one
 * change too many leaves all of them unsaved.
 */
const MAX_CHANGES = 100_000;

const sheetId = nonEmpty;
const formulaValue = z.strictObject({
  sheetId,
  row: count,
  column: count,
  value: z.union([textUpTo(MAX_RESULT_TEXT), z.number(), z.boolean(), z.null()]),
  /** How a new formula's result is shown where nobody has chosen a format, such as a date. */
  numberFormat: filledText(255).optional(),
  /** The cells that the formula fills, its own first. The others come with their results. */
  spill: cellAreaSchema.optional(),
});

const pivotRefreshUpdate = z.strictObject({
  cachePath: partPath,
  sheetId,
  newOutputRef: textUpTo(64).min(3),
  relayout: workbookPivotAddSchema.optional(),
  removePivotPath: partPath.optional(),
  /** Undo has brought back the layout that the file came with. */
  asOpened: optionalFlag,
  shown: pivotShownSchema.optional(),
  /** What it sums up by now, where somebody has chosen other cells than the file names. */
  source: z.strictObject({ sheetId, area: cellAreaSchema }).optional(),
  /** All that is left out of the named fields. */
  hiddenItems: listUpTo(100, z.strictObject({ field: count, items: listUpTo(100_000, count) })).optional(),
});

const sparklineAddition = z.strictObject({
  sheetId,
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
  /** A copied sheet brings one for each of its merged areas. */
  structuralOps: listUpTo(MAX_SAVE_EDITS, workbookStructuralOpSchema),
  chartEdits: listUpTo(MAX_CHANGES, workbookChartEditSchema),
  visualEdits: listUpTo(MAX_CHANGES, workbookVisualEditSchema),
  visualAdditions: listUpTo(MAX_CHANGES, workbookVisualAddSchema),
  /**
   * By their names; one that is added again under the same name is another table, unless it has moved. What names one that
   * has moved away means the table `movedAs`, wherever that is.
   */
  tableRemovals: listUpTo(
    MAX_CHANGES,
    z.strictObject({ sheetId, name: filledText(255), movedAs: filledText(255).optional() }),
  ).default([]),
  tableAdditions: listUpTo(MAX_CHANGES, workbookTableAddSchema),
  /** Records and columns that a table of the file has got at its end or lost there, and how far it has moved down. */
  tableGrowths: listUpTo(
    MAX_CHANGES,
    z.strictObject({
      ...{ sheetId, name: filledText(255) },
      ...{ rows: z.int(), columns: z.int().default(0), down: z.int().optional() },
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

/** Null, or absence, leaves things as they are. */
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
  /** With which the file is to open. */
  activeSheetId: sheetId.optional(),
  formulaValues: listUpTo(MAX_SAVE_EDITS, formulaValue),
});
export type WorkbookSavePayload = z.infer<typeof workbookSavePayloadSchema>;

/**
 * Whether a save request, checked or not, has anything to write. Results of formulas, the tabs' order and the sheet that is
 * shown don't count alone.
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

/** The rules that a save breaks, beyond those of its fields. */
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
