/**
 * Reads presentations into a document model, edits them by changing parts of their XML, and saves everything else byte
 * for byte.
 */
export * from "./charts/index.ts";
export * from "./deck/index.ts";
export * from "./diagrams/index.ts";
export * from "./document/index.ts";
export * from "./edit/index.ts";
export * from "./model/index.ts";
export * from "./package/index.ts";
export * from "./patch/index.ts";
export * from "./slides/index.ts";
export * from "./xml/index.ts";
