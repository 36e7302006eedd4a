export { buildChartNode } from "./chart-node.ts";
