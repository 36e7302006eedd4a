/**
 * Converts workbooks to an HTML document. The worker of the preview loads this module only for workbooks with drawings.
 */
export { workbookToHtml } from "./workbook-to-html.tsx";
