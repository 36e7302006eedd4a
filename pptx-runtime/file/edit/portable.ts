/** What pages may load of this folder: it pulls in nothing of Node. */
export { applyParagraphFormat, DEEPEST_LEVEL } from "./text/paragraph-format.ts";
