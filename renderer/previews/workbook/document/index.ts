/** Workbooks as one HTML document. The preview's worker loads this when it meets one with drawings. */
export { workbookToHtml } from "./workbook-to-html.tsx";
