/** What pages may load of this folder: it pulls in nothing of Node. */
export { extensionOf, relsPathFor, resolveTarget } from "./part-paths.ts";
