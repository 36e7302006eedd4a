/** What pages may load of this folder: it pulls in nothing of Node. */

export { connectionSitesOf } from "./shapes/connection-sites.ts";
export { hexToRgb, mixColors, rgbToHex, rgbToHsl } from "./theme/color-space.ts";
export { chromaOf, contrastRatio, luminance } from "./theme/contrast.ts";
export { DEFAULT_ACCENTS } from "./theme/default-accents.ts";
