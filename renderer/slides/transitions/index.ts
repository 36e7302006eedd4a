/** How one slide gives way to the next. */
export type { Passage, Side } from "./painter.ts";
export { TRANSITIONS_TAB } from "./ribbon.tsx";
export { TransitionView } from "./transition-view.tsx";
