/** A table with a chart's values, below the plot. It has a column for each category, and a row for each series. */
import { fmtDataLabel } from "../../../../../ooxml/charts/portable.ts";
import { maxOf } from "../../../../../shared/index.ts";
import type { ChartDataTable } from "../../../../file/index.ts";
import type { ChartCanvas, LabelStyle } from "../../canvas.ts";
import { AXIS_COLOR } from "../../defaults.ts";
import { drawKey, keyWidth, type LegendEntry, seriesEntries } from "../../elements/legend.ts";
import { shortened, wrapToWidth } from "../../elements/wrap.ts";
import { slotCount } from "../../series-values.ts";
import type { CategoryPlot } from "./plot.ts";

/** The height of a row, in font sizes. */
const ROW_HEIGHT = 1.4;
const LINE_HEIGHT = 1.2;
const PADDING = 0.4;
const MAX_HEADER_LINES = 3;
/** The maximum width of the series' names, relative to the chart's width. */
const MAX_NAME_ROOM = 0.3;

/** The width of the column with the series' names, to the left of the plot. */
export function seriesNameRoom(canvas: ChartCanvas, table: ChartDataTable): number {
  const style = canvas.textStyle(table);
  const entries = seriesEntries(canvas.model);
  const names = canvas.widest(
    entries.map(({ text }) => text),
    style,
  );
  return Math.min(names, MAX_NAME_ROOM * canvas.w) + keyRoom(entries, table, style) + 2 * PADDING * style.fontSizePx;
}

function keyRoom(entries: readonly LegendEntry[], { keys }: ChartDataTable, style: LabelStyle): number {
  const widths = entries.map((entry) => keyWidth(entry, style));
  return keys ? maxOf(widths, 0) : 0;
}

export function dataTableHeight(canvas: ChartCanvas, table: ChartDataTable, plotWidth: number): number {
  const style = canvas.textStyle(table);
  const headers = headerLines(canvas, style, plotWidth / slotCount(canvas.model));
  return headerHeight(headers, style) + canvas.model.series.length * ROW_HEIGHT * style.fontSizePx;
}

function headerLines(canvas: ChartCanvas, style: LabelStyle, slotWidth: number): (readonly string[])[] {
  const room = slotWidth - PADDING * style.fontSizePx;
  const measure = (text: string) => canvas.measure(text, style);
  return canvas.model.categories.map((text) =>
    shortened(wrapToWidth(text, room, measure), MAX_HEADER_LINES, room, measure),
  );
}

function headerHeight(headers: readonly (readonly string[])[], { fontSizePx }: LabelStyle): number {
  const lineCounts = headers.map(({ length }) => length);
  return (LINE_HEIGHT * maxOf(lineCounts, 1) + ROW_HEIGHT - LINE_HEIGHT) * fontSizePx;
}

export function drawDataTable(canvas: ChartCanvas, table: ChartDataTable, plot: CategoryPlot): void {
  const { series } = canvas.model;
  const { rect, slots, slotWidth, xOf } = plot;
  const style = canvas.textStyle(table);
  const size = style.fontSizePx;
  const headers = headerLines(canvas, style, slotWidth);
  const top = rect.y + rect.h;
  const firstRow = top + headerHeight(headers, style);
  const rowTop = (row: number) => firstRow + row * ROW_HEIGHT * size;
  const [left, right, bottom] = [rect.x - seriesNameRoom(canvas, table), rect.x + rect.w, rowTop(series.length)];

  for (const [category, lines] of headers.entries()) {
    for (const [index, line] of lines.entries()) {
      const middle = top + ((ROW_HEIGHT - LINE_HEIGHT) / 2 + LINE_HEIGHT * (index + 0.5)) * size;
      canvas.labelBeside(line, [xOf(category), middle], style, "middle");
    }
  }
  const entries = seriesEntries(canvas.model);
  const lead = keyRoom(entries, table, style);
  for (const [row, { values, numFmt }] of series.entries()) {
    const middle = rowTop(row + 0.5);
    const entry = entries[row];
    if (entry && table.keys) drawKey(canvas, entry, [left + PADDING * size, middle], size);
    if (entry) canvas.labelBeside(entry.text, [left + PADDING * size + lead, middle], style);
    for (const [category, value] of values.slice(0, slots).entries()) {
      if (value !== undefined)
        canvas.labelBeside(fmtDataLabel(value, numFmt), [xOf(category), middle], style, "middle");
    }
  }

  const stroke = { color: table.lineColor ?? AXIS_COLOR };
  const across = (y: number, from: number) => canvas.gridLine([from, y], [right, y], stroke);
  const down = (x: number, from: number) => canvas.gridLine([x, from], [x, bottom], stroke);
  if (table.rowLines) for (let row = 0; row < series.length; row++) across(rowTop(row), left);
  if (table.columnLines) for (let slot = 0; slot < slots; slot++) down(rect.x + slot * slotWidth, top);
  if (!table.outline) return;
  across(bottom, left);
  down(left, firstRow);
  down(right, top);
}
