/** What pages may load of this folder: it pulls in nothing of Node. */
export { edgesOf, outlineRings } from "./rings.ts";
