export interface PlacementBox {
  readonly xPx: number;
  readonly yPx: number;
  readonly wPx: number;
  readonly hPx: number;
}

const isLength = (value: unknown): value is number => Number.isFinite(value);

/** The middle of the slide when no side is given. Nothing for a box that is incomplete, or not wholly on the slide. */
export function resolvePlacementBox(
  { widthPx, heightPx }: { readonly widthPx: number; readonly heightPx: number },
  { xPx, yPx, wPx, hPx }: Partial<Record<keyof PlacementBox, unknown>>,
): PlacementBox | undefined {
  if ([xPx, yPx, wPx, hPx].every((value) => value === undefined)) {
    return { xPx: widthPx * 0.2, yPx: heightPx * 0.2, wPx: widthPx * 0.6, hPx: heightPx * 0.6 };
  }
  if (!isLength(xPx) || !isLength(yPx) || !isLength(wPx) || !isLength(hPx)) return undefined;
  const fits = xPx >= 0 && yPx >= 0 && wPx > 0 && hPx > 0 && xPx + wPx <= widthPx && yPx + hPx <= heightPx;
  return fits ? { xPx, yPx, wPx, hPx } : undefined;
}
