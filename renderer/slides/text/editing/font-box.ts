import { canvasFont } from "../../../../pptx-runtime/paint/index.ts";
import { getOrCreate } from "../../../../shared/index.ts";

/** The font size for measuring. The browser rounds a font's extent to whole pixels, which does no harm at this size. */
const MEASURED_PX = 1000;

const boxes = new Map<string, { ascent: number; descent: number }>();
let context: OffscreenCanvasRenderingContext2D | null = null;

document.fonts.addEventListener("loadingdone", () => {
  boxes.clear();
  baselines.clear();
});

/** How far a family reaches above and below its baseline, in font sizes. */
export function measureFontBox(fontFamily: string, bold: boolean, italic: boolean) {
  const font = canvasFont({ fontFamily, fontSizePx: MEASURED_PX, bold, italic });
  context ??= new OffscreenCanvas(1, 1).getContext("2d");
  const ctx = context;
  if (!ctx) return { ascent: 0, descent: 0 };
  return getOrCreate(boxes, font, () => {
    ctx.font = font;
    const { fontBoundingBoxAscent, fontBoundingBoxDescent } = ctx.measureText("Hg");
    return { ascent: fontBoundingBoxAscent / MEASURED_PX, descent: fontBoundingBoxDescent / MEASURED_PX };
  });
}

const baselines = new Map<string, number>();

/**
 * How far below the top of a line of this height the browser sets text, in pixels. That does not quite follow from the
 * font's extent, which each system rounds in its own way.
 */
export function measureBaseline(fontFamily: string, fontSizePx: number, heightPx: number): number {
  const font = canvasFont({ fontFamily, fontSizePx, bold: false, italic: false });
  return getOrCreate(baselines, `${heightPx} ${font}`, () => {
    const [line, text] = [document.createElement("div"), document.createElement("span")];
    line.style.cssText = `position: fixed; visibility: hidden; text-rendering: geometricPrecision; font: ${font}; line-height: ${heightPx}px`;
    text.style.display = "inline-block";
    line.append(text);
    document.body.append(line);
    const baseline = text.getBoundingClientRect().bottom - line.getBoundingClientRect().top;
    line.remove();
    return baseline;
  });
}

/** The width of a blank, in font sizes. */
export function measureBlank(fontFamily: string, bold: boolean, italic: boolean): number {
  context ??= new OffscreenCanvas(1, 1).getContext("2d");
  if (!context) return 0;
  context.font = canvasFont({ fontFamily, fontSizePx: MEASURED_PX, bold, italic });
  return context.measureText(" ").width / MEASURED_PX;
}
