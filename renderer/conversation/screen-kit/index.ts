/** The building blocks of screens: lists and cards, menus, times, and what is shown while something loads. */
export { AboutChip } from "./about-chip.tsx";
export { Card, CardGrid } from "./card-grid.tsx";
export { ListScreen, RowActions } from "./list-screen.tsx";
export { default as menus } from "./menus.module.css";
export { MoreOptions } from "./more-options.tsx";
export { NotLoaded } from "./not-loaded.tsx";
export { PageLoadingFallback, PlainScreen } from "./plain-screen.tsx";
export { SearchField } from "./search-field.tsx";
export { formatListTime, formatMoment, TimeStamp } from "./time-stamp.tsx";
export { keepInView, useHighlight } from "./use-highlight.ts";
