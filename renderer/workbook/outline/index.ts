/** Rows and columns that fold. */
export { OUTLINE_COMMANDS } from "./commands.ts";
export { setFolded, setOutlineLevels } from "./fold.ts";
export { OutlineGutter } from "./outline-gutter.tsx";
