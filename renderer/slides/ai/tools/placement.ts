export interface PlacementBox {
  readonly xPx: number;
  readonly yPx: number;
  readonly wPx: number;
  readonly hPx: number;
}

/** The box that a model has given. Undefined if it has left it to us. */
export function givenBox(
  { widthPx, heightPx }: { readonly widthPx: number; readonly heightPx: number },
  { xPx, yPx, wPx, hPx }: { readonly [Side in keyof PlacementBox]?: number | undefined },
): PlacementBox | undefined {
  if ([xPx, yPx, wPx, hPx].every((side) => side === undefined)) return undefined;
  const isWhole = xPx !== undefined && yPx !== undefined && wPx !== undefined && hPx !== undefined;
  const isOnSlide =
    isWhole && xPx >= 0 && yPx >= 0 && wPx > 0 && hPx > 0 && xPx + wPx <= widthPx && yPx + hPx <= heightPx;
  if (isOnSlide) return { xPx, yPx, wPx, hPx };
  throw new Error(`xPx, yPx, wPx and hPx must all be given, and lie on the ${widthPx}×${heightPx} slide.`);
}
