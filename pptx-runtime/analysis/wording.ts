/** Phrases that are used in many texts for agents. */
import type { PxRect } from "../render/index.ts";

export function pageRef(index: number): string {
  return `P${index + 1} (index ${index})`;
}

export function percent(fraction: number): string {
  return `${Math.round(fraction * 100)}%`;
}

export function sizeInPx({ w, h }: Pick<PxRect, "w" | "h">): string {
  return `${Math.round(w)}×${Math.round(h)}px`;
}

/** Joins all parts that are neither false, undefined nor empty. */
export function joinPresent(separator: string, parts: readonly (string | false | undefined)[]): string {
  return parts.filter(Boolean).join(separator);
}
