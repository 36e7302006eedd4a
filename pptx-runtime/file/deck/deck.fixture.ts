/** Functions for the tests of this folder to read an opened deck. */
import type { OpenedPptx } from "../model/index.ts";

export function partOf({ archive }: OpenedPptx, path: string): string {
  return archive.readText(path) ?? "";
}

export function targetsOf({ archive }: OpenedPptx, path: string): string[] {
  return [...archive.readRels(path).values()].map(({ target }) => target);
}

/** The first group of each match. */
export function captures(xml: string, pattern: RegExp): string[] {
  return Array.from(xml.matchAll(pattern), (match) => match[1] ?? "");
}
