/** What pages may load of this folder: it pulls in nothing of Node. */
export { parseChartXml, readChartSpace } from "./parse/classic-chart.ts";
