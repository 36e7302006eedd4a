/** The rulers count centimetres, outwards from the slide's centre. */
import { emuToPx, type RenderSlide } from "../../../../pptx-runtime/render/portable.ts";
import { defineMessages } from "../../../ui-kit/index.ts";

const t = defineMessages({ length: ["{n} 厘米", "{n} cm"] });

const EMU_PER_CM = 360_000;
const STEPS = [1, 2, 5, 10, 20];
const GRID_STEP_CM = 2;

export function centimetrePx({ scale }: RenderSlide): number {
  return emuToPx(EMU_PER_CM, scale);
}

export function gridStepPx(slide: RenderSlide): number {
  return GRID_STEP_CM * centimetrePx(slide);
}

export function formatOffset(offsetPx: number, slide: RenderSlide): string {
  return t.length({ n: Math.abs(offsetPx / centimetrePx(slide)).toFixed(2) });
}

interface Ruler {
  readonly rulerLen: number;
  /** The place on the ruler where the slide begins. */
  readonly origin: number;
  /** The slide's length in its own pixels. `unit` is in these too. */
  readonly slideLen: number;
  readonly unit: number;
  readonly zoom: number;
  readonly minLabelPx?: number;
}

export function rulerTicks({ rulerLen, origin, slideLen, unit, zoom, minLabelPx = 28 }: Ruler) {
  const ticks: { pos: number; label: string | null }[] = [];
  const unitPx = unit * zoom;
  if (!(unitPx > 0 && rulerLen > 0)) return ticks;
  const step = (STEPS.find((candidate) => unitPx * candidate >= minLabelPx) ?? Math.max(...STEPS)) / 2;
  const zero = origin + (slideLen / 2) * zoom;
  for (let k = Math.ceil(-zero / (unitPx * step)); zero + k * step * unitPx <= rulerLen; k++) {
    ticks.push({ pos: zero + k * step * unitPx, label: k % 2 === 0 ? String(Math.abs(k * step)) : null });
  }
  return ticks;
}
