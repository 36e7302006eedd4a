/** Changes column widths and row heights. The frame is resized with them, and nothing becomes smaller than 1 EMU. */

import { replaceElements, setAttr } from "../../../../ooxml/index.ts";
import { sumOf } from "../../../../shared/index.ts";
import { foldElement } from "../../document/index.ts";
import { type EmuRect, type SlideModel, type TableElement, tableById } from "../../model/index.ts";
import { patchElementXfrm } from "../../patch/index.ts";
import { type Rewrite, rewriteNth } from "../rewrite.ts";

/** Sets the width of a column. A right-to-left table is extended to the left. */
export function setTableColWidth(slide: SlideModel, tableId: string, col: number, widthEmu: number): boolean {
  const table = tableById(slide, tableId);
  const oldWidth = table?.colWidths[col];
  if (!table || oldWidth === undefined) return false;
  const width = Math.max(1, Math.round(widthEmu));
  const widths = table.colWidths.with(col, width);
  const frame = { cx: sumOf(widths), x: table.transform.offset.x - (table.rtl ? width - oldWidth : 0) };
  const resize: Rewrite = (xml) => rewriteNth(xml, "a:gridCol", col, (column) => setAttr(column, "w", width));
  if (!resizeGrid(slide, table, frame, resize)) return false;
  table.colWidths = widths;
  return true;
}

export function setTableRowHeight(slide: SlideModel, tableId: string, row: number, heightEmu: number): boolean {
  const table = tableById(slide, tableId);
  if (table?.rowHeights[row] === undefined) return false;
  const height = Math.max(1, Math.round(heightEmu));
  const heights = table.rowHeights.with(row, height);
  const resize: Rewrite = (xml) => rewriteNth(xml, "a:tr", row, (rowXml) => setAttr(rowXml, "h", height));
  if (!resizeGrid(slide, table, { cy: sumOf(heights) }, resize)) return false;
  table.rowHeights = heights;
  return true;
}

/** Scales all columns and rows in proportion. The top-left corner of the frame stays in place. */
export function resizeTable(slide: SlideModel, tableId: string, cx: number, cy: number): boolean {
  const table = tableById(slide, tableId);
  if (!table?.colWidths.length || !table.rowHeights.length) return false;
  const widths = scaleToSum(table.colWidths, Math.max(table.colWidths.length, Math.round(cx)));
  const heights = scaleToSum(table.rowHeights, Math.max(table.rowHeights.length, Math.round(cy)));
  resizeGrid(slide, table, { cx: sumOf(widths), cy: sumOf(heights) }, (xml) =>
    withSizes(withSizes(xml, "a:gridCol", "w", widths), "a:tr", "h", heights),
  );
  table.colWidths = widths;
  table.rowHeights = heights;
  return true;
}

/**
 * Scales numbers to a sum. The last one is adjusted for rounding. All are at least 1, so the result can be larger than
 * a very small target.
 */
export function scaleToSum(values: readonly number[], target: number): number[] {
  const total = sumOf(values);
  if (total <= 0) return [...values];
  const leading = values.slice(0, -1).map((value) => Math.max(1, Math.round((value * target) / total)));
  return [...leading, Math.max(1, target - sumOf(leading))];
}

function withSizes(xml: string, name: string, attribute: string, sizes: readonly number[]): string {
  return replaceElements(xml, name, (element, index) => {
    const size = sizes[index];
    return size === undefined ? element : setAttr(element, attribute, size);
  });
}

function resizeGrid(slide: SlideModel, table: TableElement, frame: Partial<EmuRect>, resize: Rewrite): boolean {
  const transform = { ...table.transform, offset: { ...table.transform.offset, ...frame } };
  const resized = foldElement(slide, table, (xml) => resize(patchElementXfrm({ type: "table", transform }, xml)));
  if (resized) table.transform = transform;
  return resized;
}
