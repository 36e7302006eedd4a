/** Exports for pages, which don't depend on Node.js. */
export type { Floating } from "./floating.ts";
export { COUNTED_STYLE, FLOATING_MARK, spelledOut, TABS_MARK } from "./spelled-out.ts";
export type { TabStop } from "./tab-stops.ts";
export { LABEL_STYLE } from "./written-labels.ts";
