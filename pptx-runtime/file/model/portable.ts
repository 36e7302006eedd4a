/** What pages may load of this folder: it pulls in nothing of Node. */

export { parseCustGeom } from "./custom-geometry/custom-geometry.ts";
export { themeFill } from "./drawing/style-refs.ts";
export type { ChartModel, ChartSeriesModel } from "./records/chart.ts";
export { ACCENTS, type ThemeModel } from "./records/theme.ts";
export { connectionSitesOf } from "./shapes/connection-sites.ts";
export { resolveColorNode } from "./theme/color.ts";
export { resolveSchemeColor } from "./theme/color-map.ts";
export {
  hexToRgb,
  hslToRgb,
  linearToSrgb,
  mixColors,
  mixLight,
  rgbToHex,
  rgbToHsl,
  srgbToLinear,
} from "./theme/color-space.ts";
export { chromaOf, contrastRatio, luminance } from "./theme/contrast.ts";
export { DEFAULT_ACCENT, DEFAULT_ACCENTS } from "./theme/default-accents.ts";
export { parseTheme, resolveEaFontRef } from "./theme/theme.ts";
