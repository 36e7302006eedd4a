/**
 * Converts between pixels of the canvas, which agents use, and the EMU and points in the file. `factor` is the number
 * of EMU in a pixel.
 */
import { EMU_PER_PT, isRecord, mapValues, roundTo } from "../../../shared/index.ts";

export const GEOMETRY_PX_ERROR = "geometry is px; there is no emu on this surface";

export function pxToEmu(px: number, factor: number): number {
  return roundTo(px * factor, 0);
}

export function emuToPx(emu: number, factor: number): number {
  return roundTo(emu / factor, 1);
}

export function pxToPt(px: number, factor: number): number {
  return roundTo((px * factor) / EMU_PER_PT, 2);
}

export function ptToPx(pt: number, factor: number): number {
  return roundTo((pt * EMU_PER_PT) / factor, 1);
}

/** The font size in points for a rendered size in pixels, without rounding. */
export function renderedPt(px: number, scale: number): number {
  return (px * 72) / (96 * scale);
}

export function looksLikeEmu(value: number, extentPx: number): boolean {
  return Math.abs(value) > 2 * extentPx;
}

export function geometryLooksLikeEmuError(width: number, height: number): string {
  return `geometry is px (canvas ${width}×${height}); this value looks like EMU`;
}

/** A copy of a slide state with its font sizes in pixels. */
export function stateFontsToPx(state: unknown, factor: number): unknown {
  return convertFields(state, (value, key) =>
    key === "fontSize" && typeof value === "number" ? ptToPx(value, factor) : undefined,
  );
}

/** A copy of a slide state with its boxes, outline widths and table grids in pixels. */
export function stateGeometryToPx(state: unknown, factor: number): unknown {
  const toPx = (value: unknown) => (typeof value === "number" ? emuToPx(value, factor) : value);
  return convertFields(state, (value, key) => {
    if (key === "colWidths" || key === "rowHeights") return Array.isArray(value) ? value.map(toPx) : value;
    if (!isRecord(value)) return undefined;
    if (key === "offset") return mapValues(value, toPx);
    return key === "stroke" && typeof value.width === "number" ? { ...value, width: toPx(value.width) } : undefined;
  });
}

/** If `convert` returns undefined for a field, its content is converted. */
function convertFields(value: unknown, convert: (field: unknown, key: string) => unknown): unknown {
  if (Array.isArray(value)) return value.map((item) => convertFields(item, convert));
  if (!isRecord(value)) return value;
  return mapValues(value, (field, key) => convert(field, key) ?? convertFields(field, convert));
}
