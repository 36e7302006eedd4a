/** Draws the shapes and sparklines of a sheet for the editor, for printing and for previews. */
export { paragraphStyle, runStyle, ShapeDrawing, type ShapeParagraph, type TextLook } from "./shape-drawing.tsx";
export { shapeOutlinePath } from "./shape-outline.ts";
export { Sparkline, sparklineBars, sparklineStretches } from "./sparkline.tsx";
