import type { XmlElement } from "../../../../ooxml/index.ts";
import { clamp, compact } from "../../../../shared/index.ts";
import { type ColumnSpan, FORMULA_MAX_COLUMN, FORMULA_MAX_ROW } from "../../../../shared/workbook/index.ts";
import type { SheetXml } from "../../package/index.ts";
import { atLeast, finite, positive } from "../attributes.ts";
import { colorOf, type Palette } from "../formats/colors.ts";
import type { SheetFeatures } from "./features.ts";

export function outlineLevelOf(level = 0): number | undefined {
  return level > 0 ? Math.min(level, 7) : undefined;
}

function columnSpan(column: XmlElement): ColumnSpan {
  const index = (name: string) => clamp((column.int(name) ?? 1) - 1, 0, FORMULA_MAX_COLUMN);
  return compact({
    startColumn: index("min"),
    endColumn: Math.max(index("min"), index("max")),
    width: atLeast(0, finite(column.attr("width"))),
    fits: column.flag("bestFit") || undefined,
    hidden: column.flag("hidden") ?? false,
    outlineLevel: outlineLevelOf(column.int("outlineLevel")),
    collapsed: column.flag("collapsed") || undefined,
    styleIndex: atLeast(1, column.int("style")),
  });
}

function freezeOf(pane: XmlElement | undefined) {
  if (!pane?.attr("state")?.startsWith("frozen")) return null;
  const frozenColumns = clamp(pane.int("xSplit") ?? 0, 0, FORMULA_MAX_COLUMN);
  const frozenRows = clamp(pane.int("ySplit") ?? 0, 0, FORMULA_MAX_ROW);
  return frozenColumns + frozenRows > 0 ? { frozenColumns, frozenRows } : null;
}

/** Reads the layout of a sheet: its rows, columns, frozen panes and the like. */
export function readLayout(sheet: XmlElement, palette: Palette) {
  const view = sheet.at("sheetViews", "sheetView");
  const format = sheet.child("sheetFormatPr");
  const zoom = clamp(view?.int("zoomScale") || 100, 10, 400);
  const outline = sheet.at("sheetPr", "outlinePr");
  return {
    columnWidths: sheet.all("cols").flatMap((list) => list.all("col").map(columnSpan)),
    defaultRowHeight: positive(finite(format?.attr("defaultRowHeight"))) ?? null,
    defaultRowHeightFixed: format?.flag("customHeight") || undefined,
    defaultColumnWidth: atLeast(0, finite(format?.attr("defaultColWidth"))) ?? null,
    freeze: freezeOf(view?.child("pane")),
    tabColor: colorOf(sheet.at("sheetPr", "tabColor"), palette) ?? null,
    showGridLines: view?.flag("showGridLines") ?? true,
    showFormulas: view?.flag("showFormulas"),
    showRowColHeaders: view?.flag("showRowColHeaders"),
    rightToLeft: view?.flag("rightToLeft"),
    summaryAbove: outline?.flag("summaryBelow") === false || undefined,
    summaryLeft: outline?.flag("summaryRight") === false || undefined,
    zoomScale: zoom === 100 ? undefined : zoom,
  };
}

/** The numbers of rows and columns. Merged cells and links also count if their cells aren't stored. */
export function readCounts({ bytes, rows, extent }: SheetXml, { merges, links }: SheetFeatures) {
  let [lastRow, lastColumn] = [rows.at(-1)?.row ?? 0, Math.max(0, extent.lastColumn)];
  for (const { startRow, startColumn } of [...merges, ...links.map(({ area }) => area)]) {
    lastRow = Math.max(lastRow, startRow);
    lastColumn = Math.max(lastColumn, startColumn);
  }
  return {
    rowCount: lastRow + 1,
    columnCount: lastColumn + 1,
    sourceXmlBytes: bytes.length,
    storedCellCount: extent.storedCells,
    valueCellCount: extent.valueCells,
    valueRowCount: Math.max(0, extent.bottom - extent.top + 1),
    valueColumnCount: Math.max(0, extent.right - extent.left + 1),
  };
}
