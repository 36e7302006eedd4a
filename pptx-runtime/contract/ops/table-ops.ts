import { z } from "zod";
import { MIB } from "../../../shared/index.ts";
import { emuRect } from "../records/geometry.ts";
import {
  boundedString,
  color,
  flag,
  list,
  nonNegative,
  nonNegativeInteger,
  positive,
  record,
} from "../records/scalars.ts";
import { cellAddress, mergeEdit, structureEdit, tableLook, tableSize } from "../records/tables.ts";
import { editParagraphs, newParagraphs, textAnchor } from "../records/text.ts";
import { elementOp, slideOp } from "./op-record.ts";

const region = record({ fill: color, text: color, bold: flag.optional() });

/** The look of a table: a preset, or a style with fixed colours. */
const styling = record({
  // biome-ignore format: a list of names
  styleName: z.enum([
    "none", "lightGrid", "zebraBlue", "zebraGray", "headerDarkBlue", "headerOrange", "noBorder", "fullBorder",
  ]),
  style: record({
    header: region,
    band: color.nullish(),
    body: record({ fill: color, text: color }).partial().optional(),
    firstCol: region.optional(),
    totalRow: region.optional(),
    border: record({
      color,
      width: positive.optional(),
      mode: z.enum(["horizontal", "all", "outer", "none"]),
    }).optional(),
  }),
}).partial();

const styleEdit = record({
  ...tableLook.shape,
  tblPrXml: boundedString(4 * MIB),
  textColor: color,
  bold: flag,
  borderWidthEmu: nonNegative.nullable(),
  borderPreset: z.enum(["all", "outer", "none"]).nullable(),
  clearDirectFormatting: flag,
}).partial();

const gridSizes = list(positive, 10_000).optional();

export const TABLE_OPS = [
  slideOp("addTable", {
    ...tableSize,
    offset: emuRect,
    cells: list(list(newParagraphs, 10_000), 10_000).optional(),
    ...styling.shape,
    colWidths: gridSizes,
    rowHeights: gridSizes,
  }),
  elementOp("setTableCell", { ...cellAddress, paragraphs: editParagraphs }),
  elementOp("tableMerge", mergeEdit),
  elementOp("tableStructure", structureEdit),
  elementOp("setTableRowHeight", { row: nonNegativeInteger, hEmu: nonNegative }),
  elementOp("setTableCellAnchor", { ...cellAddress, anchor: textAnchor }),
  elementOp("setTableColWidth", { col: nonNegativeInteger, wEmu: nonNegative }),
  elementOp("setTableStyle", { ...styling.shape, edit: styleEdit.optional() }),
] as const;
