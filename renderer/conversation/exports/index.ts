/** Saves messages as files, with the note that answers were written by AI. */
export { readAiMark, withAiMark } from "./ai-mark.ts";
export { ExportMenu } from "./export-menu.tsx";
export { saveDocument } from "./save-document.ts";
