/**
 * The lighter (up to 100) and darker variants of a theme colour, beginning with the colour itself. `lightness` is that
 * of HSL from 0 to 1. Colours near white only have darker variants, and colours near black only lighter ones.
 */
export function themeTints(lightness: number): readonly number[] {
  if (lightness === 0) return [0, 50, 35, 25, 15, 5];
  if (lightness === 1) return [0, -5, -15, -25, -35, -50];
  if (lightness < 0.2) return [0, 90, 75, 50, 25, 10];
  if (lightness > 0.8) return [0, -10, -25, -50, -75, -90];
  return [0, 80, 60, 40, -25, -50];
}
