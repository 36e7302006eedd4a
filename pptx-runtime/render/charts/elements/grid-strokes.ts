/** The strokes of gridlines and of the plot's border. */
import type { ChartAxisModel } from "../../../file/index.ts";
import type { ChartCanvas, GridStroke } from "../canvas.ts";
import { dashArray, majorGridColor, minorGridColor } from "../defaults.ts";

/** The default width of gridlines. */
const THIN_LINE_EMU = 9525;

export function strokeWidth(canvas: ChartCanvas, widthEmu: number | undefined): number | undefined {
  return widthEmu === undefined ? undefined : Math.max(canvas.emu(widthEmu), 0.75);
}

export function majorGridStroke(canvas: ChartCanvas, axis: ChartAxisModel | undefined): GridStroke | undefined {
  const color = majorGridColor(axis, canvas.model);
  if (!color) return undefined;
  const widthPx = strokeWidth(canvas, axis?.gridWidthEmu ?? THIN_LINE_EMU);
  return { color, widthPx, dash: axis?.gridDash && dashArray(axis.gridDashVal, widthPx ?? 1) };
}

export function minorGridStroke(canvas: ChartCanvas, axis: ChartAxisModel | undefined): GridStroke | undefined {
  const color = minorGridColor(axis, canvas.model);
  return color ? { color, widthPx: strokeWidth(canvas, axis?.minorGridWidthEmu ?? THIN_LINE_EMU) } : undefined;
}
