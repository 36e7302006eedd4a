/** Slides on the page's canvases: the painter with the page's pictures and fonts. */

export { decodePicture } from "./decode-picture.ts";
export { syncDocumentFonts } from "./document-fonts.ts";
export { pageSurface, requireContext } from "./page-surface.ts";
export { seeingSlides } from "./painted-pixels.ts";
export {
  isStreamed,
  type PictureSource,
  pictureOfCanvas,
  pictureOfFile,
  readPictureSource,
  sendable,
} from "./picture-source.ts";
export { prepareSlides, useDrawingRevision, watchSlides } from "./readiness.ts";
export { SlideCanvas } from "./slide-canvas.tsx";
export { renderSlidesToPng, slideToCanvas } from "./slide-to-canvas.ts";
