/** The Design tab: themes, the slides' size and their backgrounds. */
export { formatBackground } from "./background.ts";
export { BackgroundPane } from "./background-pane.tsx";
export { DESIGN_TAB, THEME_GROUPS } from "./ribbon.tsx";
export { followThemeInUse } from "./theme-in-use.ts";
