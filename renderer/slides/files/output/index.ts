/** Slides leave the program: as a PDF file, as pictures, on paper. */
export { exportImages, exportPdf } from "./exports.ts";
export { print } from "./print.tsx";
