/** How pages name ECharts itself: its extensions, maps and a page's own "echarts-setup.js" are something else. */
const CHART_LIBRARY = /(^|\/)echarts(@[^/]*|(\.(common|simple|min))*\.js)([?#]|$)/i;

/** Whether a script's address means the library, of which we carry a copy. */
export function isChartLibrary(address: string): boolean {
  return CHART_LIBRARY.test(address);
}
