/** Exports for pages, which don't depend on Node.js. */
export * from "./package/portable.ts";
export * from "./xml/index.ts";
export * from "./zip/portable.ts";
