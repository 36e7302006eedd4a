/** Charts laid out as flat lists of lines, shapes and labels. */
export { buildChartNode } from "./chart-node.ts";
export { fmtDataLabel } from "./number-format.ts";
