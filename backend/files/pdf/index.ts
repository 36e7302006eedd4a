/**
 * Reads PDFs for models: their text in reading order, and their pages as images. Only `document.worker.ts` loads this
 * folder.
 */
export { shownPages } from "./pictures.ts";
export { pdfText } from "./text.ts";
