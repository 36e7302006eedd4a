/** What pages may load of this folder: it pulls in nothing of Node. */
export * from "./package/portable.ts";
export * from "./xml/index.ts";
export * from "./zip/portable.ts";
