/** Pivot tables: their definitions, and the records for writing new ones. */
import { z } from "zod";
import {
  cellAreaSchema,
  columnIndex,
  count,
  filledList,
  filledText,
  integer,
  listUpTo,
  MAX_CELL_TEXT,
  nonEmpty,
  optionalNumber,
  parseOrRefuse,
  partPath,
  rowIndex,
  textUpTo,
  uuid,
} from "./values.ts";

export const workbookPivotRequestSchema = z.strictObject({ sessionId: uuid, path: partPath, cachePath: partPath });
export type WorkbookPivotRequest = z.infer<typeof workbookPivotRequestSchema>;

const sentRequest = z.looseObject({ sessionId: uuid, path: partPath.max(256), cachePath: partPath.max(256) });

export function parsePivotRequest(input: unknown): WorkbookPivotRequest {
  return parseOrRefuse(sentRequest, input, "Invalid pivot definition request.");
}

/** The limits for new pivot tables in a save. */
export const PIVOT_LIMITS = {
  rowMembers: 10_000,
  rowLines: 20_000,
  columnMembers: 1000,
  columnLines: 1000,
  caption: 255,
} as const;

const caption = textUpTo(PIVOT_LIMITS.caption);
const fieldIndex = integer(0, 1000);
const dataFieldIndex = integer(0, 255);
export const showDataAsSchema = z.enum(["percentOfTotal", "percentOfRow", "percentOfCol"]);
const byDate = z.strictObject({ kind: z.literal("date"), dateUnit: z.enum(["year", "quarter", "month"]) });
const byRange = z.strictObject({
  kind: z.literal("range"),
  rangeStep: z.number().positive(),
  rangeStart: optionalNumber,
});

function filterSchema(field: z.ZodNumber, dataField: z.ZodNumber, topCount: z.ZodNumber) {
  return z.discriminatedUnion("kind", [
    z.strictObject({
      kind: z.literal("label"),
      field,
      op: z.enum(["equal", "contains", "beginsWith"]),
      value: caption,
    }),
    z.strictObject({
      kind: z.literal("value"),
      field,
      dataField,
      op: z.enum(["top", "greaterThan", "between"]),
      count: topCount.optional(),
      from: optionalNumber,
      to: optionalNumber,
    }),
  ]);
}

export const pivotLayoutLineSchema = z.strictObject({
  t: textUpTo(32),
  members: listUpTo(64, z.int().nullable()),
  depth: integer(0, 64),
  dataField: dataFieldIndex,
});
export type PivotLayoutLine = z.infer<typeof pivotLayoutLineSchema>;

const cacheField = z.strictObject({
  name: caption,
  sharedItems: listUpTo(100_000, z.union([textUpTo(MAX_CELL_TEXT), z.number(), z.boolean(), z.null()])),
  grouping: z.discriminatedUnion("kind", [byDate, byRange]).optional(),
  formula: textUpTo(2048).optional(),
});

export const workbookPivotDefinitionSchema = z.strictObject({
  outputRef: filledText(64),
  firstDataRow: rowIndex,
  firstDataCol: columnIndex,
  fields: listUpTo(1000, cacheField),
  fieldItems: listUpTo(
    1000,
    listUpTo(
      100_000,
      z.strictObject({
        x: z.int().nullable(),
        hidden: z.boolean(),
        /** The item is collapsed. */
        isFolded: z.literal(true).optional(),
      }),
    ),
  ),
  /** Field indexes. -2 means the values. */
  rowFields: listUpTo(64, z.int()),
  colFields: listUpTo(64, z.int()),
  rowLines: listUpTo(100_000, pivotLayoutLineSchema),
  colLines: listUpTo(10_000, pivotLayoutLineSchema),
  dataFields: listUpTo(
    256,
    z.strictObject({
      name: caption,
      field: fieldIndex,
      subtotal: textUpTo(32),
      showDataAs: showDataAsSchema.optional(),
      /** The value is displayed as a share of this item's value. */
      shareOf: z.strictObject({ field: fieldIndex, item: count }).optional(),
      formula: textUpTo(2048).optional(),
      numFmt: filledText(255).optional(),
    }),
  ),
  pageFields: listUpTo(256, z.strictObject({ field: fieldIndex, item: z.int().nullable() })),
  filters: listUpTo(64, filterSchema(fieldIndex, dataFieldIndex, integer(1))),
  /** Fields with a filter that also shows new items, even if only certain items were selected. */
  openFilters: listUpTo(1000, fieldIndex).optional(),
  /** The layout of each field's groups. */
  forms: listUpTo(
    1000,
    z.strictObject({
      compact: z.boolean(),
      outline: z.boolean(),
      subtotals: z.enum(["head", "foot", "none"]),
      /** The items are sorted by name, including new ones. */
      sorted: z.enum(["ascending", "descending"]).optional(),
      /** The field's name in the pivot table. */
      caption: caption.optional(),
    }),
  ).optional(),
  /** Whether there is a grand total for rows and for columns. */
  grandTotals: z.strictObject({ row: z.boolean(), col: z.boolean() }).optional(),
  /** Custom texts for the headings. */
  captions: z
    .strictObject({ rows: caption.optional(), columns: caption.optional(), grandTotal: caption.optional() })
    .optional(),
  sourceSheet: caption,
  sourceRef: textUpTo(64),
  unsupported: listUpTo(100, caption),
});
export type WorkbookPivotDefinition = z.infer<typeof workbookPivotDefinitionSchema>;

/** What a pivot table of the file shows after it was refreshed. */
export const pivotShownSchema = z.strictObject({
  fields: listUpTo(
    256,
    z.strictObject({
      field: fieldIndex,
      sharedItems: cacheField.shape.sharedItems,
      /** For each item, its index in `sharedItems`. */
      items: listUpTo(100_000, count),
    }),
  ),
  /** Row fields whose groups have no line of their own above their items. */
  tabular: listUpTo(64, fieldIndex),
  ...workbookPivotDefinitionSchema.pick({ rowLines: true, colLines: true, firstDataRow: true, firstDataCol: true })
    .shape,
  layout: workbookPivotDefinitionSchema
    .pick({
      rowFields: true,
      colFields: true,
      pageFields: true,
      dataFields: true,
      filters: true,
      forms: true,
    })
    .extend({ fieldNames: listUpTo(1000, caption) })
    .optional(),
});
export type PivotShown = z.infer<typeof pivotShownSchema>;

const MAX_LEVELS = 8;
const levels = filledList(MAX_LEVELS, count);
const bakedLine = z.strictObject({ t: z.enum(["data", "default"]), members: levels });
const perLevel = <Item extends z.ZodType>(max: number, item: Item) =>
  listUpTo(MAX_LEVELS, listUpTo(max, item)).optional();

const valueField = z.strictObject({
  /** -1 for a calculated field. */
  fieldIndex: integer(-1),
  agg: z.enum(["sum", "count", "average", "max", "min"]),
  numFmt: filledText(255).optional(),
  showDataAs: showDataAsSchema.optional(),
  formula: filledText(1024).optional(),
  calcName: filledText(255).optional(),
});

export const workbookPivotAddSchema = z.strictObject({
  sheetId: nonEmpty,
  sourceSheetId: nonEmpty,
  sourceArea: cellAreaSchema,
  location: cellAreaSchema,
  name: filledText(255),
  fieldNames: filledList(200, filledText(255)),
  rowFieldIndices: levels,
  columnFieldIndex: count.optional(),
  pageFieldIndices: listUpTo(4, count).optional(),
  /** Report filters that hide some items. */
  pageItems: listUpTo(
    4,
    z.strictObject({
      field: count,
      items: listUpTo(PIVOT_LIMITS.rowMembers, caption),
      hidden: listUpTo(PIVOT_LIMITS.rowMembers, count),
    }),
  ).optional(),
  rowItems: filledList(PIVOT_LIMITS.rowMembers, caption),
  rowLevelItems: perLevel(PIVOT_LIMITS.rowMembers, caption),
  rowLines: listUpTo(PIVOT_LIMITS.rowLines, bakedLine).optional(),
  columnItems: listUpTo(PIVOT_LIMITS.columnMembers, caption).optional(),
  columnFieldIndices: levels.optional(),
  colLevelItems: perLevel(PIVOT_LIMITS.columnMembers, caption),
  colLines: listUpTo(PIVOT_LIMITS.columnLines, bakedLine).optional(),
  filters: listUpTo(16, filterSchema(count, count, integer(1, 10_000))).optional(),
  rowHiddenItems: perLevel(PIVOT_LIMITS.rowMembers, count),
  colHiddenItems: perLevel(PIVOT_LIMITS.columnMembers, count),
  groupings: listUpTo(
    8,
    z.discriminatedUnion("kind", [byDate.extend({ fieldIndex: count }), byRange.extend({ fieldIndex: count })]),
  ).optional(),
  values: filledList(8, valueField),
});
export type WorkbookPivotAdd = z.infer<typeof workbookPivotAddSchema>;
