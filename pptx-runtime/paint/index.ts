/**
 * Paints a render tree on any standard 2D context. Everything is in render pixels under the context's own transform,
 * whose state is restored afterwards.
 */
export { boundsOfPoints, inflated } from "./bounds.ts";
export { colorLuminance, toCanvasColor } from "./colors.ts";
export { paintDecodedSlide } from "./decoded-slide.ts";
export { drawLayer, paintLayer } from "./effects/layer.ts";
export { rectFigure } from "./figures.ts";
export { paintFill } from "./fills/fill.ts";
export { expandGradientStops } from "./fills/gradient-stops.ts";
export { paintHitArea } from "./nodes/hit-area.ts";
export { enterNodeFrame, isMirrored, paintNode, paintNodeContent, paintParagraph } from "./nodes/node.ts";
export type { EditedText, PaintOptions } from "./nodes/options.ts";
export { contextOf, PAGE_CANVASES } from "./page-canvas.ts";
export { collectSlideImageUrls } from "./pictures/addresses.ts";
export { paintBackground, paintSlide } from "./slide.ts";
export type { Bitmap, CanvasPlatform, Context2D, Scratch, Surface } from "./surface.ts";
export { legibleDingbats } from "./text/dingbats.ts";
export { canvasFont, cssFontFamily } from "./text/font.ts";
export { paragraphsOf, textBounds } from "./text/paragraphs.ts";
