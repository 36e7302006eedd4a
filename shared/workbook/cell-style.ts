import { z } from "zod";
import {
  count,
  filledText,
  fontFlags,
  hexColorSchema,
  integer,
  nonEmpty,
  optionalFlag,
  optionalText,
} from "./values.ts";

export const borderEdgeSchema = z.strictObject({ style: nonEmpty, color: optionalText });
export type BorderEdge = z.infer<typeof borderEdgeSchema>;

const tint = z.number().min(-1).max(1).optional();

/** A format with its colours resolved. */
export const cellStyleSchema = z.strictObject({
  fontFamily: optionalText,
  fontSize: z.number().positive().optional(),
  ...fontFlags,
  wrapText: z.boolean(),
  shrinkToFit: optionalFlag,
  fontColor: optionalText,
  fillColor: optionalText,
  fontColorTheme: count.optional(),
  fillColorTheme: count.optional(),
  fontColorTint: tint,
  fillColorTint: tint,
  fontScheme: z.enum(["major", "minor"]).optional(),
  horizontalAlignment: optionalText,
  verticalAlignment: optionalText,
  indent: count.optional(),
  textRotation: integer(1, 255).optional(),
  numberFormat: optionalText,
  borderTop: borderEdgeSchema.optional(),
  borderBottom: borderEdgeSchema.optional(),
  borderLeft: borderEdgeSchema.optional(),
  borderRight: borderEdgeSchema.optional(),
  borderDiagonal: borderEdgeSchema.optional(),
  diagonalUp: z.boolean(),
  diagonalDown: z.boolean(),
  /** The cell can be changed even if its sheet is protected. */
  unlocked: optionalFlag,
  /** The cell's formula is hidden while its sheet is protected. */
  hidesFormula: optionalFlag,
});
export type CellStyle = z.infer<typeof cellStyleSchema>;

/** The style of cells without a format. */
export const PLAIN_STYLE: CellStyle = {
  bold: false,
  italic: false,
  underline: false,
  strikethrough: false,
  wrapText: false,
  diagonalUp: false,
  diagonalDown: false,
};

export const EDITABLE_BORDER_STYLES = [
  "thin",
  "medium",
  "thick",
  "dashed",
  "dotted",
  "double",
  "hair",
  "dashDot",
  "dashDotDot",
  "mediumDashed",
  "mediumDashDot",
  "mediumDashDotDot",
  "slantDashDot",
] as const;

const editedEdge = z
  .strictObject({ style: z.enum(EDITABLE_BORDER_STYLES), color: hexColorSchema.optional() })
  .nullable();

/** A change of a format. Properties that are missing stay as they are, and null removes a property. */
export const workbookStyleEditSchema = z
  .strictObject({
    ...fontFlags,
    underlineStyle: z.enum(["single", "double"]),
    fontFamily: filledText(128),
    fontSize: z.number().positive().max(409),
    fontColor: hexColorSchema.nullable(),
    fillColor: hexColorSchema.nullable(),
    horizontalAlignment: z.enum(["left", "center", "right", "justify", "distributed"]).nullable(),
    verticalAlignment: z.enum(["top", "center", "bottom"]),
    wrapText: z.boolean(),
    shrinkToFit: z.boolean(),
    textRotation: z.union([integer(0, 180), z.literal(255)]),
    indent: integer(0, 250),
    protectionLocked: z.boolean(),
    protectionHidden: z.boolean(),
    numberFormat: filledText(255),
    borderTop: editedEdge,
    borderBottom: editedEdge,
    borderLeft: editedEdge,
    borderRight: editedEdge,
    borderDiagonal: editedEdge,
    diagonalUp: z.boolean(),
    diagonalDown: z.boolean(),
  })
  .partial();
export type WorkbookStyleEdit = z.infer<typeof workbookStyleEditSchema>;
