/** The chart's title: centred lines at the top of the frame. */
import { compact } from "../../../../shared/index.ts";
import type { ChartModel, ChartPlace } from "../../../file/index.ts";
import { CHART_TEXTS, lookIn } from "../../../file/portable.ts";
import { type ChartCanvas, LABEL_MIDDLE, type LabelStyle } from "../canvas.ts";
import { wrapToWidth } from "./wrap.ts";

interface ChartTitle {
  lines: string[];
  style: LabelStyle;
  /** The height that the title takes from the chart. Zero if it overlays the plot. */
  band: number;
  place?: ChartPlace;
}

const DEFAULT_TITLE_PT = 18;
const TOP_GAP = 0.3;
const LINE_HEIGHT = 1.4;
const BOX_MARGIN = 0.4;

export function measureTitle(canvas: ChartCanvas): ChartTitle | undefined {
  const { model } = canvas;
  if (!model.title) return undefined;
  const style = canvas.textStyle(
    { sizePt: automaticSizePt(model), ...lookIn(CHART_TEXTS.title, model) },
    { bold: true },
  );
  const maxWidth = Math.max(canvas.w - 16, 40);
  const measure = (text: string) => canvas.measure(text, style);
  const lines = (model.titleLines ?? [model.title]).flatMap((line) => wrapToWidth(line, maxWidth, measure));
  const band = titleFloats(model) ? 0 : (TOP_GAP + LINE_HEIGHT * lines.length) * style.fontSizePx;
  return compact<ChartTitle>({ lines, style, band, place: model.titlePlace });
}

/** A title is a fifth larger than the text size that the chart states for everything. */
function automaticSizePt({ defaultTextPt }: ChartModel): number {
  return defaultTextPt === undefined ? DEFAULT_TITLE_PT : 1.2 * defaultTextPt;
}

export function drawTitle(canvas: ChartCanvas, { lines, style, place }: ChartTitle): void {
  const width = canvas.widest(lines, style);
  const size = { w: width, h: LINE_HEIGHT * lines.length * style.fontSizePx };
  const [left, top] = canvas.placed(place, [Math.max((canvas.w - width) / 2, 4), TOP_GAP * style.fontSizePx], size);
  const { titleBox } = canvas.model;
  if (titleBox) {
    const margin = BOX_MARGIN * style.fontSizePx;
    const y = top + LABEL_MIDDLE * style.fontSizePx - (LINE_HEIGHT * style.fontSizePx) / 2;
    canvas.textBox({ x: left - margin, y, w: width + 2 * margin, h: size.h }, titleBox);
  }
  for (const [index, line] of lines.entries()) {
    const x = left + (width - canvas.measure(line, style)) / 2;
    canvas.label(line, [x, top + index * LINE_HEIGHT * style.fontSizePx], style);
  }
}

/**
 * Whether the title overlays the plot. A manual plot layout is in fractions of the whole frame, and leaves room for the
 * title itself.
 */
function titleFloats({ titleOverlay, plotLayout }: ChartModel): boolean {
  return titleOverlay ?? plotLayout !== undefined;
}
