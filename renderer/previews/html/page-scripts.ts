/** What the preview adds to a page. */

const CHART_PAGE = /echarts|chart-(box|container|demo|full)|chartDemo/i;
/** The library itself: its extensions, maps and a page's own "echarts-setup.js" stay. */
const CHART_LIBRARY = /(^|\/)echarts(@[^/]*|(\.(common|simple|min))*\.js)([?#]|$)/i;

/** The panel's width changes far more often than a window's, for which the page was written. */
const RESIZE_CHARTS = `addEventListener("resize", () => {
  for (const box of document.querySelectorAll("[_echarts_instance_]")) echarts.getInstanceByDom(box)?.resize();
});`;

/** The frame only jumps to its own anchors. Else it names the link, and the preview decides. */
const REPORT_LINKS = `addEventListener("click", (event) => {
  const href = event.target.closest?.("a[href], area[href]")?.getAttribute("href");
  if (!href || event.defaultPrevented || /^\\s*javascript:/i.test(href)) return;
  event.preventDefault();
  if (href.trim().startsWith("#")) return location.replace(new URL(href, location.href));
  parent.postMessage({ followLink: URL.canParse(href, document.baseURI) ? new URL(href, document.baseURI).href : href }, "*");
});`;

const REPORT_REFUSALS = `addEventListener("securitypolicyviolation", ({ blockedURI }) => {
  if (/^(https?|wss?):/i.test(blockedURI)) parent.postMessage({ refusedAddress: blockedURI }, "*");
});`;

export const scriptUrl = (source: string) => `data:text/javascript;charset=utf-8,${encodeURIComponent(source)}`;

function prependScripts(page: Document, ...sources: string[]): void {
  page.head.prepend(
    ...sources.map((source) => Object.assign(page.createElement("script"), { src: scriptUrl(source) })),
  );
}

/** The frame tells the preview where its links lead, and what it wanted of the web. */
export function injectReporters(page: Document): void {
  prependScripts(page, REPORT_LINKS, REPORT_REFUSALS);
}

/** Charts are drawn without the network, by the library that we carry. */
export async function injectChartRuntime(page: Document, text: string): Promise<void> {
  if (!CHART_PAGE.test(text)) return;
  const { default: runtime } = await import("echarts/dist/echarts.min.js?raw");
  for (const script of page.querySelectorAll("script[src]")) {
    if (CHART_LIBRARY.test(script.getAttribute("src") ?? "")) script.remove();
  }
  prependScripts(page, runtime, RESIZE_CHARTS);
}
