import type { Point } from "../../../geometry/index.ts";
import { type ChartCanvas, LABEL_MIDDLE } from "../../canvas.ts";
import { axisLabelStyle } from "../../elements/axes.ts";
import { DATA_LABEL_SCALE, INSIDE_LABEL_COLOR, outsideLabelColor, valueLabel } from "../../elements/data-labels.ts";

/** How far below its anchor a label has its top, in font sizes. */
const PLACES = { inside: -LABEL_MIDDLE, aboveColumn: -1.15, belowColumn: 0.15, abovePoint: -1.3 } as const;

/** Labels a column or a point of a line or area, if its series has labels. */
export function drawPointLabel(
  canvas: ChartCanvas,
  seriesIndex: number,
  category: number,
  [x, y]: Point,
  place: keyof typeof PLACES,
): void {
  const { model } = canvas;
  const text = valueLabel(model, seriesIndex, category);
  if (text === undefined) return;
  const { dataLabelPt, dataLabelBold: bold, valAxis } = model;
  const fontSizePx =
    dataLabelPt === undefined ? DATA_LABEL_SCALE * axisLabelStyle(canvas, valAxis).fontSizePx : canvas.pt(dataLabelPt);
  const color = place === "inside" ? INSIDE_LABEL_COLOR : outsideLabelColor(model, bold);
  canvas.label(text, [x, y + PLACES[place] * fontSizePx], { fontSizePx, color, bold }, "middle");
}
