/** Exports for pages, which don't depend on Node.js. */
export { PackageError } from "./errors.ts";
export { listZip } from "./zip-directory.ts";
export type { ListedEntry } from "./zip-format.ts";
export { inflateEntry } from "./zip-stream.ts";
