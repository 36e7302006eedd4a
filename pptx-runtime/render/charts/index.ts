/** Charts laid out as flat lists of lines, shapes and labels. */
export { buildChartNode } from "./chart-node.ts";
export { pointColor } from "./defaults.ts";
export { chartLabelColor } from "./elements/data-labels.ts";
export { rangeWithZero } from "./series-values.ts";
export { axisScale, fractionOf } from "./ticks.ts";
