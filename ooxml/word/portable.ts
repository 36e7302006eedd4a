/** What pages may load of this folder: it pulls in nothing of Node. */
export type { Floating } from "./floating.ts";
export { COUNTED_STYLE, FLOATING_MARK, LABEL_STYLE, spelledOut, TABS_MARK, type TabStop } from "./spelled-out.ts";
