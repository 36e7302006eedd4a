/** What pages may load of this folder: it pulls in nothing of Node. */
export { PackageError } from "./errors.ts";
export { listZip } from "./zip-directory.ts";
export type { ListedEntry } from "./zip-format.ts";
export { inflateEntry } from "./zip-stream.ts";
