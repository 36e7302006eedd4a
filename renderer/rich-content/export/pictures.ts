/** Pictures and drawings as PNGs that a document carries with it. */
import { readChartOption } from "../fences/chart-option.ts";
import { drawDiagram } from "../fences/diagram.ts";
import { diagramFrameSize, parseSvgMarkup, type Size, svgFrameSize } from "../fences/svg-frame.ts";

/** Its size is that at which it is shown. */
export interface PaperPicture extends Size {
  readonly dataUrl: string;
}

/** The width of a page's text, in CSS pixels. */
const TEXT_WIDTH = 640;
const MAX_HEIGHT = 900;
const CHART_HEIGHT = 300;
/** Pixels for each CSS pixel, so that print stays sharp. */
const DENSITY = 2.5;

const svgAddress = (svg: string) => `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`;

/** Nothing when it can't be had: another site may not allow its pictures to be read. */
export async function loadPicture(address: string, stated?: Size): Promise<PaperPicture | undefined> {
  try {
    const image = Object.assign(new Image(), { crossOrigin: "anonymous", referrerPolicy: "no-referrer", src: address });
    await image.decode();
    const natural = stated ?? {
      width: image.naturalWidth || TEXT_WIDTH,
      height: image.naturalHeight || MAX_HEIGHT / 2,
    };
    const scale = Math.min(1, TEXT_WIDTH / natural.width, MAX_HEIGHT / natural.height);
    const shown = (side: number) => Math.max(1, Math.round(side * scale));
    const [width, height] = [shown(natural.width), shown(natural.height)];
    // A drawing has no pixels of its own; a photograph gains nothing from more than it has.
    const density = stated ? DENSITY : Math.min(DENSITY, 1 / scale);
    const canvas = document.createElement("canvas");
    canvas.width = Math.round(width * density);
    canvas.height = Math.round(height * density);
    canvas.getContext("2d")?.drawImage(image, 0, 0, canvas.width, canvas.height);
    return { dataUrl: canvas.toDataURL("image/png"), width, height };
  } catch {
    return undefined;
  }
}

async function drawChart(source: string): Promise<PaperPicture | undefined> {
  const option = readChartOption(source);
  if (!option) return undefined;
  const { init } = await import("echarts");
  const size = { width: TEXT_WIDTH, height: CHART_HEIGHT };
  const chart = init(null, undefined, { renderer: "svg", ssr: true, ...size });
  try {
    // Quotation marks would end the attribute in which the library writes the name.
    const fontFamily = getComputedStyle(document.body).fontFamily.replaceAll('"', "");
    chart.setOption({ textStyle: { fontFamily }, ...option, animation: false });
    return await loadPicture(svgAddress(chart.renderToSVGString()), size);
  } catch {
    return undefined;
  } finally {
    chart.dispose();
  }
}

async function drawSvg(source: string): Promise<PaperPicture | undefined> {
  const root = parseSvgMarkup(source);
  return root && loadPicture(svgAddress(withSize(root, svgFrameSize(root))), svgFrameSize(root));
}

async function drawMermaid(source: string): Promise<PaperPicture | undefined> {
  const svg = await drawDiagram(source);
  const root = svg && parseSvgMarkup(svg);
  return root ? loadPicture(svgAddress(withSize(root, diagramFrameSize(svg))), diagramFrameSize(svg)) : undefined;
}

/** As a picture of its own, an SVG without a size would be of any. */
function withSize(root: Element, { width, height }: Size): string {
  root.setAttribute("width", String(width));
  root.setAttribute("height", String(height));
  return new XMLSerializer().serializeToString(root);
}

/** By the language of the fence that holds them. */
export const DRAWERS: ReadonlyMap<string, (source: string) => Promise<PaperPicture | undefined>> = new Map([
  ["echarts", drawChart],
  ["svg", drawSvg],
  ["mermaid", drawMermaid],
]);
