/** The small turns of phrase that all texts for agents share. */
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

export function clip(text: string, limit: number): string {
  return text.length > limit ? `${text.slice(0, limit)}…` : text;
}

/** Joins the parts that apply; one that doesn't is false, absent or empty. */
export function joinPresent(separator: string, parts: readonly (string | false | undefined)[]): string {
  return parts.filter(Boolean).join(separator);
}
