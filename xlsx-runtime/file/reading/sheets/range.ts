import { xmlBoolean } from "../../../../ooxml/portable.ts";
import { compact } from "../../../../shared/index.ts";
import {
  areasTouch,
  type CellArea,
  cellKey,
  MAX_RANGE_CELLS,
  type WorkbookCellRecord,
  type WorkbookRangeResult,
  type WorkbookRowRecord,
} from "../../../../shared/workbook/index.ts";
import { type RowSpan, rowPosition, type SheetXml, TagCursor, type XmlBytes } from "../../package/index.ts";
import { atLeast, finite } from "../attributes.ts";
import { type CellContext, cellsOfRow } from "./cells.ts";
import type { SheetFeatures } from "./features.ts";
import { FormulaResolver, type FormulaSheet, type MasterFinder } from "./formulas.ts";
import { outlineLevelOf } from "./layout.ts";

export interface ReadableSheet extends FormulaSheet {
  readonly xml: SheetXml;
  readonly features: SheetFeatures;
  readonly masterOf: MasterFinder;
}

/**
 * Reads the cells of a window, with the merged cells and links in it, and all rules of the sheet, which the view needs
 * only once.
 */
export function readRange(
  sheet: ReadableSheet,
  context: CellContext,
  range: CellArea,
  compactFormulas: boolean,
): WorkbookRangeResult {
  const { xml, features, masterOf } = sheet;
  const resolver = new FormulaResolver(masterOf, compactFormulas, sheet);
  const cells: WorkbookCellRecord[] = [];
  const rows: WorkbookRowRecord[] = [];
  let truncated = false;
  for (const span of xml.rows.slice(rowPosition(xml, range.startRow), rowPosition(xml, range.endRow + 1))) {
    const layout = rowRecord(xml.bytes, span);
    if (layout && rows.at(-1)?.row !== span.row) rows.push(layout);
    for (const cell of cellsOfRow(xml.bytes, span, range.startColumn, range.endColumn, context)) {
      // The result can only exceed the limit if the file repeats cells.
      if (cells.length === MAX_RANGE_CELLS) truncated = true;
      else cells.push(resolver.resolve(cell));
    }
  }
  const touches = (area: CellArea) => areasTouch(area, range);
  return {
    cells,
    ...(compactFormulas && { sharedGroups: truncated ? [] : resolver.groups() }),
    ...(truncated && { truncated }),
    rows,
    merges: features.merges.filter(touches).slice(0, MAX_RANGE_CELLS),
    hyperlinks: linksWithin(features.links, range),
    conditionalRules: features.conditionalRules.slice(0, MAX_RANGE_CELLS),
    dataValidations: features.dataValidations.slice(0, MAX_RANGE_CELLS),
    ...features.sheetWide,
    indexedThroughRow: xml.rows.at(-1)?.row ?? null,
    indexingComplete: true,
  };
}

/** The height and format of a row. Undefined if it has none of its own. */
export function rowRecord(bytes: XmlBytes, { row, start, end }: RowSpan): WorkbookRowRecord | undefined {
  const tag = new TagCursor(bytes, start, end);
  tag.next();
  const flag = (name: string) => xmlBoolean(tag.attr(name)) || undefined;
  const height = atLeast(0, finite(tag.attr("ht")));
  const hidden = flag("hidden") ?? false;
  const outlineLevel = outlineLevelOf(tag.count("outlineLevel"));
  const collapsed = flag("collapsed");
  const styleIndex = flag("customFormat") && atLeast(1, tag.count("s"));
  if (height === undefined && !hidden && !outlineLevel && !collapsed && !styleIndex) return undefined;
  return compact({ row, height, customHeight: flag("customHeight"), hidden, outlineLevel, collapsed, styleIndex });
}

/** Returns a link for each cell, as the view needs it. In the file, a link can belong to an area. */
function linksWithin(links: SheetFeatures["links"], range: CellArea): WorkbookRangeResult["hyperlinks"] {
  const found = new Map<number, WorkbookRangeResult["hyperlinks"][number]>();
  // Limits the work for files in which all links belong to the same cells.
  let room = 10 * MAX_RANGE_CELLS;
  for (const { area, target } of links) {
    if (room < 0) break;
    if (!areasTouch(area, range)) continue;
    const lastColumn = Math.min(area.endColumn, range.endColumn);
    for (let row = Math.max(area.startRow, range.startRow); row <= Math.min(area.endRow, range.endRow); row++) {
      for (let column = Math.max(area.startColumn, range.startColumn); column <= lastColumn; column++, room--) {
        found.set(cellKey(row, column), { row, column, target });
      }
    }
  }
  return [...found.values()];
}
