import { isSvgDrawable } from "../../../shared/index.ts";

export interface Size {
  readonly width: number;
  readonly height: number;
}

const DEFAULT_SIZE = { width: 640, height: 360 };
const MIN_WIDTH = 320;
const MAX_SIDE = 720;

/** The document runs no scripts and loads no files. */
export function buildSvgFrameDocument(source: string): string {
  const policy = "default-src 'none'; style-src 'unsafe-inline'; img-src data:";
  const style =
    "html,body{margin:0;overflow:hidden;background:transparent}" +
    "body>svg{display:block;width:100%;height:auto;max-width:none!important}";
  return `<!doctype html><html><head><meta charset="utf-8"><meta http-equiv="Content-Security-Policy" content="${policy}"><style>${style}</style></head><body>${source}</body></html>`;
}

/**
 * The root element, if the text is a single SVG without scripts and isn't too large to draw. Invalid XML is parsed as
 * HTML.
 */
export function parseSvgMarkup(text: string): Element | undefined {
  const markup = text.trim();
  if (
    !isSvgDrawable(markup) ||
    !/^<svg[\s>]/i.test(markup) ||
    !/<\/svg>$/i.test(markup) ||
    typeof DOMParser === "undefined"
  )
    return undefined;
  const accepted = (root: Element | null) =>
    root?.localName === "svg" && root.namespaceURI === "http://www.w3.org/2000/svg" && !root.querySelector("script")
      ? root
      : undefined;
  const parser = new DOMParser();
  return (
    accepted(parser.parseFromString(markup, "image/svg+xml").documentElement) ??
    accepted(parser.parseFromString(markup, "text/html").body.firstElementChild)
  );
}

function widened(width = 0, height = 0): Size {
  if (![width, height].every((side) => Number.isFinite(side) && side > 0)) return DEFAULT_SIZE;
  const shown = Math.max(MIN_WIDTH, Math.ceil(width));
  return { width: shown, height: Math.ceil((height * shown) / width) };
}

function sidesOf(viewBox: string | null | undefined): number[] | undefined {
  const numbers = viewBox
    ?.trim()
    .split(/[\s,]+/)
    .map(Number);
  return numbers?.length === 4 ? numbers.slice(2) : undefined;
}

export function svgFrameSize(root: Pick<Element, "getAttribute">): Size {
  const pixels = (name: string) => Number(root.getAttribute(name)?.replace(/px$/, ""));
  const { width, height } = widened(...(sidesOf(root.getAttribute("viewBox")) ?? [pixels("width"), pixels("height")]));
  const longer = Math.max(width, height, MAX_SIDE);
  return { width: Math.ceil((width * MAX_SIDE) / longer), height: Math.ceil((height * MAX_SIDE) / longer) };
}

export function diagramFrameSize(svg: string): Size {
  return widened(...(sidesOf(/viewBox=["']([^"']*)["']/.exec(svg)?.[1]) ?? []));
}
