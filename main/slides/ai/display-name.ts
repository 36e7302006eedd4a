import { basename } from "node:path";

/** A file's name for pages: without its folder, and without anything that looks like a path. */
export function displayName(path: string, fallback: string): string {
  const name = basename(path).replace(/[\p{Cc}\\/]/gu, "_");
  return name.trim().slice(0, 255) || fallback;
}
