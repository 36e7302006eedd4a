/** Drawings in office files: themes and their colours, and the outlines of shapes, preset or drawn by hand. */
export { type CustomGeometryModel, parseCustGeom } from "./custom-geometry/custom-geometry.ts";
export { connectorBezier, connectorPoints, isConnectorPreset } from "./preset-geometry/connectors.ts";
export { PathB } from "./preset-geometry/path-builder.ts";
export { ADJUST_UNITS, type AdjustValues, ellipsePoint, type Point } from "./preset-geometry/preset-frame.ts";
export { PRESET_SHAPE_NAMES } from "./preset-geometry/preset-names.ts";
export { pathGeometry, presetOutline } from "./preset-geometry/preset-outline.ts";
export { type PresetPaths, presetPath } from "./preset-geometry/preset-path.ts";
export { presetPolygon } from "./preset-geometry/preset-polygon.ts";
export { splineBezier } from "./preset-geometry/spline.ts";
export { presetTextMargins } from "./preset-geometry/text-margins.ts";
export { degreesAttr, fractionAttr, scaledAttr, statedAttr } from "./scaled-attributes.ts";
export { fractionSides, SIDE_NAMES, type Sides } from "./sides.ts";
export {
  COLOR_ELEMENTS,
  type ColorContext,
  resolveColor,
  resolveColorElement,
  resolveColorNode,
} from "./theme/color.ts";
export {
  DEFAULT_CLR_MAP_XML,
  parseChartClrMap,
  parseClrMap,
  resolveSchemeColor,
  schemeSlot,
  slideTextColor,
} from "./theme/color-map.ts";
export {
  channelToHex,
  colorDistance,
  type Hsl,
  hexToRgb,
  hslOf,
  hslToRgb,
  linearToSrgb,
  mixColors,
  mixLight,
  type Rgb,
  rgbToHex,
  rgbToHsl,
  srgbToLinear,
} from "./theme/color-space.ts";
export { blackOrWhiteOn, chromaOf, contrastRatio, isVivid, luminance } from "./theme/contrast.ts";
export { DEFAULT_ACCENT, DEFAULT_ACCENTS } from "./theme/default-accents.ts";
export { collectExplicitColors, hueDist } from "./theme/explicit-colors.ts";
export { withPlainRgb } from "./theme/plain-rgb.ts";
export { PRESET_COLORS } from "./theme/preset-colors.ts";
export { fontsOf, parseTheme, resolveEaFontRef, resolveFontRef } from "./theme/theme.ts";
export {
  accentLinks,
  linkThemeColors,
  OFFERED_SLOTS,
  type ThemeLinks,
  tableThemeLinks,
  themeLinks,
} from "./theme/theme-links.ts";
export {
  ACCENTS,
  type ColorMap,
  type FontScriptHint,
  SCHEME_COLOR_NAMES,
  type SchemeColorName,
  type ThemeFonts,
  type ThemeModel,
} from "./theme/theme-model.ts";
