/** Charts: inserting them, and their kind, data, elements and colours. */
export { CHART_ENTRIES, CHART_TAB } from "./chart-tab.ts";
export { insertChart } from "./chart-type.tsx";
export { editChartData } from "./data/commands.tsx";
