/** Exports for pages, which don't depend on Node.js. */
export type { Floating } from "./floating.ts";
export { COUNTED_STYLE, FLOATING_MARK, LABEL_STYLE, spelledOut, TABS_MARK, type TabStop } from "./spelled-out.ts";
