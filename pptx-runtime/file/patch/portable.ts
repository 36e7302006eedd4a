/** What pages may load of this folder: it pulls in nothing of Node. */
export { isCjkFontFamily } from "./text/font-families.ts";
