import { basename } from "node:path";

/** A file's name as a page may see it: without its folder, and without what could pass for one. */
export function displayName(path: string, fallback: string): string {
  const name = basename(path).replace(/[\p{Cc}\\/]/gu, "_");
  return name.trim().slice(0, 255) || fallback;
}
