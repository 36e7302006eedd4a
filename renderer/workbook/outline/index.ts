/** Groups of rows and columns that can be collapsed. */
export { groupSelected, outlinedLines, setFolded, setOutlineLevels, ungroupSelected } from "./fold.ts";
export { OutlineGutter } from "./outline-gutter.tsx";
