/** What pages may load of this folder: it pulls in nothing of Node. */
export * from "./charts/portable.ts";
export * from "./edit/portable.ts";
export * from "./model/portable.ts";
export * from "./patch/portable.ts";
