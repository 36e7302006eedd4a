/** Converts between "#RRGGBBAA", as in the document, and a separate colour and transparency, as people see them. */
import { hexAlpha } from "../../../pptx-runtime/render/portable.ts";

export function opaque(color: string): string {
  return color.slice(0, 7);
}

/** A colour's transparency in per cent. */
export function transparencyOf(color: string): number {
  return Math.round(100 - hexAlpha(color) * 100);
}

export function withTransparency(color: string, percent: number): string {
  const alpha = Math.round(((100 - percent) / 100) * 255);
  return alpha >= 255 ? opaque(color) : opaque(color) + Math.max(0, alpha).toString(16).padStart(2, "0");
}

/** Another colour with the transparency of the one before. */
export function recolored(before: string | undefined, color: string): string {
  return opaque(color) + (before?.slice(7) ?? "");
}
