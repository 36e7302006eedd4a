/** Slides editors in the main window, beside the conversation. See README.md. */
export { PptxSurfaces } from "./pptx-surfaces.ts";
