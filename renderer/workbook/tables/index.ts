/** Tables, and the cells that a command on data means. */
export { makePlainRange, openTableDialog } from "./commands.tsx";
export { dataAreaOf, hasHeaderRow, loadForCommand, rangeOf } from "./data-range.ts";
export { tableAt } from "./data-region.ts";
