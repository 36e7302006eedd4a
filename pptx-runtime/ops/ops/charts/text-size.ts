/** The size of a new chart's text. */
import { EMU_PER_PX } from "../../../../shared/index.ts";
import type { EmuRect } from "../../../file/index.ts";

const SMALL_CHART_EMU = 336 * EMU_PER_PX;

/** The size in points. It is readable from the back of a room, unless the chart is too small for that. */
export function chartTextSizeFor({ cx, cy }: Pick<EmuRect, "cx" | "cy">): number {
  return Math.min(cx, cy * 1.5) < SMALL_CHART_EMU ? 12 : 14;
}
