/** Exports for pages, which don't depend on Node.js. */
export type { Floating } from "./floating.ts";
export { COUNTED_STYLE, FLOATING_MARK, preparedParts, TABS_MARK } from "./prepared-parts.ts";
export type { TabStop } from "./tab-stops.ts";
export { LABEL_STYLE } from "./written-labels.ts";
