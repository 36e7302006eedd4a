import { canvasFont } from "../../../../pptx-runtime/paint/index.ts";
import { getOrCreate } from "../../../../shared/index.ts";

/**
 * The font size for measuring. Browsers round a font's extent to whole pixels, which makes no difference at this size.
 */
const MEASURED_PX = 1000;

const boxes = new Map<string, { ascent: number; descent: number }>();
let context: OffscreenCanvasRenderingContext2D | null = null;

document.fonts.addEventListener("loadingdone", () => {
  boxes.clear();
  baselines.clear();
});

/** Returns how far a font reaches above and below its baseline, in font sizes. */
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
 * Returns the distance in pixels between the top of a line and the browser's baseline. It is measured, because it
 * doesn't follow exactly from the font's extent, which is rounded differently on each system.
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

/** The width of a space, in font sizes. */
export function measureBlank(fontFamily: string, bold: boolean, italic: boolean): number {
  context ??= new OffscreenCanvas(1, 1).getContext("2d");
  if (!context) return 0;
  context.font = canvasFont({ fontFamily, fontSizePx: MEASURED_PX, bold, italic });
  return context.measureText(" ").width / MEASURED_PX;
}
