import { sumOf } from "../../../shared/index.ts";
import type { RenderFill } from "../../pptx-render/portable.ts";
import { luma } from "../colors.ts";
import { rectFigure } from "../figures.ts";
import type { Surface } from "../surface.ts";
import { paintFill, solid } from "./fill.ts";

const SAMPLE = { w: 8, h: 8 };

/** How light a stack of fills looks on white paper, from 0 to 1: for choosing a colour that can be read on it. */
export function fillLuminance(source: Omit<Surface, "ctx">, ...fills: RenderFill[]): number {
  const { ctx } = source.platform.createScratch(SAMPLE.w, SAMPLE.h, true);
  const area = rectFigure(source.platform, SAMPLE);
  for (const fill of [solid("#FFFFFF"), ...fills]) paintFill({ ...source, ctx }, area, fill, SAMPLE);
  const { data } = ctx.getImageData(0, 0, SAMPLE.w, SAMPLE.h);
  const lumas = Array.from({ length: data.length / 4 }, (_, pixel) =>
    luma(data[4 * pixel] ?? 0, data[4 * pixel + 1] ?? 0, data[4 * pixel + 2] ?? 0),
  );
  return sumOf(lumas) / lumas.length;
}
