/** Files made of what was said, and the mark that answers carry in them. */
export { readAiMark, withAiMark } from "./ai-mark.ts";
export { ExportMenu } from "./export-menu.tsx";
export { saveDocument } from "./save-document.ts";
