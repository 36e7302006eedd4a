/** Properties of sheets that are saved as a whole, instead of as single changes. */
import { z } from "zod";
import { parsePrintTitleSpans } from "./print-title-spans.ts";
import {
  cellAreaSchema,
  columnIndex,
  FORMULA_MAX_COLUMN,
  FORMULA_MAX_ROW,
  filledText,
  integer,
  listUpTo,
  nonEmpty,
  rowIndex,
  textUpTo,
} from "./values.ts";

/** The maximum number of rules. Copying cells splits rules up, and a sheet with too many could no longer be saved. */
const MAX_RULES = 100_000;

/** The maximum length of a validation's own list, with the commas. Other programs report a longer one as damaged. */
export const MAX_LISTED_ITEMS = 255;

/**
 * The rule itself isn't specified here, since it is the record of the view's grid. A rule without ranges keeps its
 * position in the file.
 */
const placedRule = z.strictObject({
  ranges: listUpTo(MAX_RULES, cellAreaSchema),
  rule: z.record(z.string(), z.unknown()),
});

export const workbookCfStateSchema = z.strictObject({
  sheetId: nonEmpty,
  rules: listUpTo(MAX_RULES, placedRule.extend({ stopIfTrue: z.boolean() })),
});
export type WorkbookCfState = z.infer<typeof workbookCfStateSchema>;

export const workbookDvStateSchema = z.strictObject({ sheetId: nonEmpty, rules: listUpTo(MAX_RULES, placedRule) });
export type WorkbookDvState = z.infer<typeof workbookDvStateSchema>;

export const headerFooterPartsSchema = z
  .strictObject({ left: textUpTo(255), center: textUpTo(255), right: textUpTo(255) })
  .partial();
export type HeaderFooterParts = z.infer<typeof headerFooterPartsSchema>;

function arePrintTitles(text: string): boolean {
  try {
    parsePrintTitleSpans(text);
    return true;
  } catch {
    return false;
  }
}

export const printTitleSpansSchema = z
  .string()
  .max(255, { abort: true })
  .refine(arePrintTitles, "Invalid print titles (rows, columns, or both).");

/** Margins in inches. */
export const PAGE_MARGINS = {
  normal: { left: 0.7, right: 0.7, top: 0.75, bottom: 0.75, header: 0.3, footer: 0.3 },
  wide: { left: 1, right: 1, top: 1, bottom: 1, header: 0.5, footer: 0.5 },
  narrow: { left: 0.25, right: 0.25, top: 0.75, bottom: 0.75, header: 0.3, footer: 0.3 },
} as const;

export const sheetPageSetupSchema = z
  .strictObject({
    orientation: z.enum(["portrait", "landscape"]),
    paperSize: integer(1, 118),
    scale: integer(10, 400),
    fitToWidth: integer(0, 1000),
    fitToHeight: integer(0, 1000),
    fitToPage: z.boolean(),
    margins: z.enum(["normal", "wide", "narrow"]),
    printGridlines: z.boolean(),
    printHeadings: z.boolean(),
    showGridlines: z.boolean(),
    zoomScale: integer(10, 400),
    showFormulas: z.boolean(),
    showHeadings: z.boolean(),
    rightToLeft: z.boolean(),
    printArea: filledText(255).nullable(),
    printTitles: printTitleSpansSchema.nullable(),
    frozenRows: rowIndex,
    frozenColumns: columnIndex,
    header: headerFooterPartsSchema.nullable(),
    footer: headerFooterPartsSchema.nullable(),
    rowBreaks: listUpTo(1023, integer(1, FORMULA_MAX_ROW)),
    colBreaks: listUpTo(1023, integer(1, FORMULA_MAX_COLUMN)),
  })
  .partial();
export type SheetPageSetup = z.infer<typeof sheetPageSetupSchema>;

export const workbookPageSetupStateSchema = sheetPageSetupSchema
  .extend({ sheetId: nonEmpty })
  .refine((state) => Object.keys(state).length > 1, "A page-setup state needs at least one setting.");
export type WorkbookPageSetupState = z.infer<typeof workbookPageSetupStateSchema>;
