/** Rows and columns that fold. */
export { groupSelected, setFolded, setOutlineLevels, ungroupSelected } from "./fold.ts";
export { OutlineGutter } from "./outline-gutter.tsx";
