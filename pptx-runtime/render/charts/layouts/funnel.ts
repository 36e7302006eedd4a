/** A funnel: centred bars from top to bottom, whose widths are proportional to their values. */
import { mixColors } from "../../../../ooxml/drawing/portable.ts";
import { maxOf } from "../../../../shared/index.ts";
import { AXIS_TEXTS, lookIn } from "../../../file/portable.ts";
import type { ChartCanvas } from "../canvas.ts";
import { automaticColor, paletteColor } from "../defaults.ts";
import { dataLabel, drawDataLabel } from "../elements/data-labels.ts";

const FUNNEL_GAP_WIDTH_PCT = 6;

export function layOutFunnel(canvas: ChartCanvas): boolean {
  const { model, figureMargin: margin } = canvas;
  const [series] = model.series;
  const values = Array.from(series?.values ?? [], (value = 0) => value);
  const largest = maxOf(values.map(Math.abs), 0);
  if (largest === 0) return false;

  const softInk = mixColors(automaticColor(model), 0.65, "#FFFFFF");
  const style = canvas.textStyle(lookIn(AXIS_TEXTS.labels, model.catAxis), { sizePt: 9, color: softInk });
  const color = series?.color ?? paletteColor(model, 0);
  const labelsEnd = margin + canvas.widest(model.categories, style);
  const plotX = labelsEnd + style.fontSizePx;
  const plotWidth = Math.max(canvas.w - plotX - margin, 0);
  const slot = Math.max(canvas.h - 2 * margin, 0) / values.length;
  const h = slot / (1 + (model.gapWidthPct ?? FUNNEL_GAP_WIDTH_PCT) / 100);
  for (const [row, value] of values.entries()) {
    const middle = margin + (row + 0.5) * slot;
    const category = model.categories[row];
    if (category) canvas.label(category, [labelsEnd, middle - 0.6 * style.fontSizePx], style, "end");
    const w = (plotWidth * value) / largest;
    if (value > 0) canvas.node.bars.push({ x: plotX + (plotWidth - w) / 2, y: middle - h / 2, w, h, color });
    const label = dataLabel(canvas, 0, row);
    if (label) drawDataLabel(canvas, label, [plotX + plotWidth / 2, middle], "on");
  }
  return true;
}
