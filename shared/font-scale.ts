/** The five sizes of the interface, as zoom factors of a page. */
export const FONT_SIZE_SCALES = [0.85, 0.925, 1, 1.075, 1.15] as const;

/** The nearest of the sizes. Of two that are equally near, the smaller one is used. Invalid values result in 1. */
export function snapFontSizeScale(value: unknown): number {
  if (typeof value !== "number" || !Number.isFinite(value)) return 1;
  return FONT_SIZE_SCALES.reduce((kept, step) => (Math.abs(step - value) < Math.abs(kept - value) ? step : kept));
}
