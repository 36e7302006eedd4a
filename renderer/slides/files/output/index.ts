/** Exports slides as a PDF file or as pictures, and prints them. */
export { exportImages, exportPdf } from "./exports.ts";
export { print } from "./print.tsx";
