import { z } from "zod";
import {
  atFitWidth,
  cellAddress,
  chartChanges,
  editParagraphs,
  flag,
  framePx,
  label,
  lineWidthPt,
  mergeEdit,
  newChart,
  nonNegative,
  nonNegativeInteger,
  onElement,
  onSlide,
  shortText,
  structureEdit,
  tableLook,
  tableSize,
  textAnchor,
  typing,
} from "../../records/index.ts";
import { renderSlideNullable as slide, slideAndNullableSource, slideAndSource } from "../results.ts";
import { edit } from "./entry.ts";

export const TABLE_AND_CHART_EDITS = {
  addTable: edit({ ...onSlide, ...tableSize, ...framePx }, slideAndSource),
  editTableCell: edit({ ...onElement, ...cellAddress, paragraphs: editParagraphs, typing }, slide),
  tableStructure: edit({ ...onElement, ...structureEdit }, slideAndSource),
  tableMerge: edit({ ...onElement, ...mergeEdit }, slideAndSource),
  setTableColWidth: edit({ ...onElement, col: nonNegativeInteger, wPx: nonNegative, ...atFitWidth }, slide),
  setTableRowHeight: edit({ ...onElement, row: nonNegativeInteger, hPx: nonNegative, ...atFitWidth }, slide),
  setTableCellAnchor: edit({ ...onElement, ...cellAddress, anchor: textAnchor }, slide),
  editTableStyle: edit(
    {
      ...onElement,
      styleName: label.optional(),
      ...tableLook.shape,
      borderWidthPt: lineWidthPt.nullish(),
      borderPreset: z.enum(["all", "none"]).nullish(),
    },
    slideAndNullableSource,
  ),

  addChart: edit({ ...onSlide, ...newChart, ...framePx }, slideAndSource),
  /**
   * Changes a chart. `colorScheme` is a key of `getChartColorSchemes`. With `inPlace`, nothing changes if the chart
   * would have to be written anew.
   */
  editChart: edit(
    { ...onElement, ...chartChanges.shape, colorScheme: shortText.optional(), inPlace: flag.optional() },
    slideAndNullableSource,
  ),
};
