/** Converts pictures and drawings to PNGs for exported documents. */
import { readChartOption } from "../fences/chart-option.ts";
import { drawDiagram } from "../fences/diagram.ts";
import { diagramFrameSize, parseSvgMarkup, type Size, svgFrameSize } from "../fences/svg-frame.ts";

/** A picture with the size in which it is displayed. */
export interface PaperPicture extends Size {
  readonly dataUrl: string;
}

/** The width of the text on a page, in CSS pixels. */
const TEXT_WIDTH = 640;
const MAX_HEIGHT = 900;
const CHART_HEIGHT = 300;
/** The number of pixels for each CSS pixel, which is high enough for printing. */
const DENSITY = 2.5;

const svgAddress = (svg: string) => `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`;

/** Undefined if the picture can't be loaded, for example because its site doesn't allow that. */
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
    // Drawings can be rendered at any resolution, but for a photo more than its own pixels is useless.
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
    // Quotation marks would end the attribute into which the library writes the font.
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

/** Adds a size to an SVG, since one without would have an undefined size as a picture. */
function withSize(root: Element, { width, height }: Size): string {
  root.setAttribute("width", String(width));
  root.setAttribute("height", String(height));
  return new XMLSerializer().serializeToString(root);
}

/** The functions for drawings by the languages of their fences. */
export const DRAWERS: ReadonlyMap<string, (source: string) => Promise<PaperPicture | undefined>> = new Map([
  ["echarts", drawChart],
  ["svg", drawSvg],
  ["mermaid", drawMermaid],
]);
