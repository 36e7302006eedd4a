import { clamp, minOf } from "../../../../shared/index.ts";
import type { ChartCanvas } from "../canvas.ts";
import { shade } from "../colors.ts";

/** Adds a light top and a dark side to the bars of a 3D chart. */
export function extrudeBars(canvas: ChartCanvas): void {
  const { bars } = canvas.node;
  const thicknesses = bars.map(({ w, h }) => (canvas.model.barDir === "bar" ? h : w));
  const d = clamp(0.35 * minOf(thicknesses, Infinity), 3, 14);
  for (const { x, y, w, h, color } of bars) {
    const [right, bottom] = [x + w, y + h];
    const top = `M ${x} ${y} L ${right} ${y} L ${right + d} ${y - d} L ${x + d} ${y - d} Z`;
    const side = `M ${right} ${y} L ${right + d} ${y - d} L ${right + d} ${bottom - d} L ${right} ${bottom} Z`;
    canvas.path({ d: top, fill: shade(color, 1.18) });
    canvas.path({ d: side, fill: shade(color, 0.78) });
  }
}
