/** Charts, pictures, shapes and sparklines over the grid. `connectVisuals` has them follow it, `VisualLayer` draws them. */
export { ChartDrawing } from "./charts/chart-drawing.tsx";
export { VISUAL_COMMANDS } from "./commands/handlers.ts";
export { connectVisuals } from "./connect.ts";
export { type Box, boxOfAnchor, boxOfArea, intersects, type SheetLines } from "./layer/placement.ts";
export { type Pane, readSurface, type Surface } from "./layer/surface.ts";
export { uprightBox } from "./layer/visual-frame.tsx";
export { VisualLayer } from "./layer/visual-layer.tsx";
export { refreshVisuals, visualStore } from "./layer/visual-store.ts";
export { default as objectStyles } from "./layer/visuals.module.css?inline";
export { CHART_NAMES, menuTexts, ribbonTexts } from "./messages.ts";
export { placeCellPictures } from "./pictures/cell-pictures.ts";
export type { PictureVisual } from "./pictures/workbook-media.ts";
export { SHAPE_GALLERY, ShapeGalleryIcon } from "./shapes/shape-gallery.tsx";
export { shapeTexts } from "./shapes/shape-names.ts";
export { sheetVisuals } from "./shown-visuals.ts";
export { placedSparklines, readSparkline } from "./sparklines/shown-sparklines.ts";
