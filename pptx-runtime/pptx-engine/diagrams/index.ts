export { diagramTextColors } from "./colors.ts";
export { parseDiagramDrawing } from "./drawing.ts";
export { layoutDiagramFallback } from "./fallback-layout.ts";
export { findDescendantPic } from "./object-picture.ts";
