import { clamp } from "../../../shared/index.ts";

/** The opacity of a "#RRGGBB" or "#RRGGBBAA" colour, from 0 to 1. */
export function hexAlpha(hex: string): number {
  return hex.length === 9 ? Number.parseInt(hex.slice(7), 16) / 255 : 1;
}

/** The colour with its opacity lowered by a factor. */
export function scaleHexAlpha(hex: string, factor: number): string {
  if (factor >= 1) return hex;
  const alpha = clamp(Math.round(hexAlpha(hex) * factor * 255), 0, 255);
  return hex.slice(0, 7) + alpha.toString(16).toUpperCase().padStart(2, "0");
}
