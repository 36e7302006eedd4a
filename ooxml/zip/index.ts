/** Reads and writes ZIP archives. Reading has limits for malicious files. */
export { bufferView, chunksOf, sha256InTurns } from "./bytes.ts";
export { PackageError } from "./errors.ts";
export { listZip } from "./zip-directory.ts";
export type { ListedEntry } from "./zip-format.ts";
export { contentOf, contentOfSync, readZip, readZipSync } from "./zip-read.ts";
export { writeZip, writeZipInChunks, writeZipSync, type ZipEntry } from "./zip-write.ts";
