/** Matches the addresses of ECharts itself, but not its extensions, its maps or a page's own "echarts-setup.js". */
const CHART_LIBRARY = /(^|\/)echarts(@[^/]*|(\.(common|simple|min))*\.js)([?#]|$)/i;

/** Tells whether a script is the library ECharts, of which the program has a copy. */
export function isChartLibrary(address: string): boolean {
  return CHART_LIBRARY.test(address);
}
