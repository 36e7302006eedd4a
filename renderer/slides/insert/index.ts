/** The Insert tab, with the icons and slide zooms that only it offers. */
export { INSERT_TAB } from "./insert-tab.tsx";
