/** Creates a printable document from pictures of slides. It refers only to these pictures. */
import { roundTo } from "../../../shared/index.ts";
import { type PrintLayout, type PrintOrientation, printPageCount, SLIDES_PER_PAGE } from "./layouts.ts";

export interface PrintDocumentOptions {
  /** The addresses of the slides' pictures, in print order. */
  readonly srcs: readonly string[];
  /** A slide's width divided by its height. */
  readonly ratio: number;
  readonly layout: PrintLayout;
  /** The orientation of the paper. A page with a single slide always has the slide's proportions. */
  readonly orientation?: PrintOrientation;
  /** The notes by their positions in `srcs`. */
  readonly notes?: readonly string[];
  /** Whether full-page slides have a thin border. */
  readonly frame?: boolean;
  /** Shows the sheets on the screen, with a shadow and their numbers. */
  readonly preview?: boolean;
}

const A4_INCHES = { short: 8.27, long: 11.69 };
const FULL_PAGE_HEIGHT_INCHES = 7.5;
const BORDER = "border:1px solid #bbb";

/**
 * The lines for notes, which are enough for a whole page. They are elements, since some lines of a repeated gradient
 * are missing in a PDF.
 */
const RULED_AREA = `<div class="lines">${"<hr>".repeat(40)}</div>`;

/** The styles of the preview. The page sets the zoom in `--scale`, and the gaps and numbers keep their size. */
const PREVIEW_RULES = `html,body{background:transparent}
.page{position:relative;margin:0 auto calc(16px/var(--scale,1));background:#fff;box-shadow:0 2px 12px rgba(0,0,0,.25)}
.number{position:absolute;bottom:3%;left:50%;transform:translateX(-50%);zoom:calc(1/var(--scale,1));padding:2px 10px;border-radius:999px;
font-size:12px;color:#fff;background:rgba(0,0,0,.55)}`;

export function buildPrintDocumentHtml(options: PrintDocumentOptions): string {
  const [width, height] = pageInches(options);
  const total = printPageCount(options.srcs.length, options.layout);
  const pages = Array.from({ length: total }, (_, page) => {
    const number = options.preview ? `<div class="number">${page + 1} / ${total}</div>` : "";
    return `<div class="page">${pageContent(options, page)}${number}</div>`;
  });
  return `<!DOCTYPE html>
<html><head><meta charset="utf-8"><style>
@page{size:${width}in ${height}in;margin:0}
*{box-sizing:border-box}
html,body{margin:0}
body{font-family:-apple-system, 'Segoe UI', sans-serif;print-color-adjust:exact}
img{display:block}
.page{width:${width}in;height:${height}in;overflow:hidden;break-after:page}
.page:last-of-type{break-after:auto}
${layoutRules(options)}
${options.preview ? PREVIEW_RULES : ""}
</style></head><body>${pages.join("\n")}</body></html>`;
}

function pageInches({ layout, ratio, orientation }: PrintDocumentOptions): [width: number, height: number] {
  if (layout === "full") return [roundTo(ratio * FULL_PAGE_HEIGHT_INCHES, 3), FULL_PAGE_HEIGHT_INCHES];
  return orientation === "landscape" ? [A4_INCHES.long, A4_INCHES.short] : [A4_INCHES.short, A4_INCHES.long];
}

function layoutRules({ layout, ratio, orientation, frame }: PrintDocumentOptions): string {
  const landscape = orientation === "landscape";
  // The styles of a handout. A slide has its part of the cell's width, unless it would be higher than the cell.
  // Therefore, the border has exactly the picture's size.
  const handout = (grid: string, widthShare: number) => `.page{display:grid;${grid};gap:.24in;padding:.4in}
.cell{display:flex;align-items:center;justify-content:center;container-type:size}
img{flex:none;width:min(${widthShare}cqw,100cqh*${ratio});aspect-ratio:${ratio};${BORDER}}`;
  const stacked = "grid-auto-rows:1fr";
  switch (layout) {
    case "full":
      return `img{width:100%;height:100%${frame ? `;${BORDER}` : ""}}`;
    case "notes":
      return `.page{display:flex;flex-direction:column;padding:.5in}
img{flex:none;${landscape ? "height:55%;align-self:center" : "width:100%"};aspect-ratio:${ratio};${BORDER}}
.note{margin-top:.3in;font-size:11pt;line-height:1.5;white-space:pre-wrap;overflow-wrap:anywhere}`;
    case "handout2":
      return handout(landscape ? "grid-auto-flow:column;grid-auto-columns:1fr" : stacked, 100);
    case "handout3":
      return `${handout(stacked, 55)}
.lines{flex:1;align-self:stretch;margin-left:.2in;overflow:hidden}
hr{margin:.28in 0 0;border:0;border-top:1px solid #ccc}`;
    case "handout6":
      return handout(`grid-template:repeat(${landscape ? 2 : 3},1fr)/repeat(${landscape ? 3 : 2},1fr)`, 100);
  }
}

function pageContent({ srcs, layout, notes }: PrintDocumentOptions, page: number): string {
  const perPage = SLIDES_PER_PAGE[layout];
  const images = srcs.slice(page * perPage, (page + 1) * perPage).map((src) => `<img src="${src}" alt="">`);
  if (layout === "full") return images.join("");
  if (layout === "notes") return `${images.join("")}<div class="note">${noteHtml(notes?.[page] ?? "")}</div>`;
  const lines = layout === "handout3" ? RULED_AREA : "";
  return images.map((image) => `<div class="cell">${image}${lines}</div>`).join("");
}

function noteHtml(text: string): string {
  return text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;").replaceAll("\n", "<br>");
}
