/** How one slide gives way to the next. */
export { type Passage, pictureOf, type Side } from "./painter.ts";
export { TRANSITIONS_TAB } from "./ribbon.tsx";
export { transitionFilm } from "./transition-view.tsx";
