/** Shapes and sparklines of a sheet, drawn alike by the editor, on paper and in previews. */
export { paragraphStyle, runStyle, ShapeDrawing, type ShapeParagraph, type TextLook } from "./shape-drawing.tsx";
export { shapeOutlinePath } from "./shape-outline.ts";
export { Sparkline, sparklineBars, sparklineStretches } from "./sparkline.tsx";
