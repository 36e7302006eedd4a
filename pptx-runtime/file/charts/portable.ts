/** The part of this folder that pages may load. It imports nothing of Node. */
export { parseChartXml, readChartSpace } from "./parse/classic-chart.ts";
export { PIE_KINDS, showsShares } from "./write/new-chart.ts";
