/**
 * Calculates the exact bounds of glyphs. With these, layout checks distinguish texts that collide from frames that only
 * overlap.
 */
import type { GlyphRun, InkBox, TextLine } from "../../tree/index.ts";
import { isBlank } from "../characters.ts";
import type { InkBounds, TextMetrics } from "../metrics.ts";

/** Adds the exact bounds to each run of plain glyphs. The lines must be at their final position. */
export function addInkBounds(lines: readonly TextLine[], metrics: TextMetrics): void {
  if (!metrics.runInkBounds) return;
  for (const { runs } of lines) {
    for (const run of runs) {
      const bounds = hasPlainGlyphs(run) && !isBlank(run.text) && inkBounds(run, metrics);
      if (!bounds || !isValidInkBounds(bounds)) continue;
      const y = run.baselineY + bounds.baselineDeltaPx;
      run.ink = { x0: run.x + bounds.x0, y0: y + bounds.y0, x1: run.x + bounds.x1, y1: y + bounds.y1 };
      run.inkEpsilonPx = bounds.epsilonPx;
    }
  }
}

/** Whether a run only consists of upright glyphs at their normal distances. */
export function hasPlainGlyphs(run: GlyphRun): boolean {
  const decorated = run.dataUrl || run.underline || run.strike || run.highlight;
  const hasEffect = run.outline || run.shadow || run.glow || run.reflection;
  const rearranged = run.rtl || run.letterSpacingPx || run.justifyExtraPx || run.rotate90 || run.rotate270;
  return !(decorated || hasEffect || rearranged);
}

export function isFiniteInk(ink: InkBox | undefined): ink is InkBox {
  if (!ink) return false;
  return [ink.x0, ink.y0, ink.x1, ink.y1].every(Number.isFinite) && ink.x1 >= ink.x0 && ink.y1 >= ink.y0;
}

function isValidInkBounds(bounds: InkBounds): boolean {
  const { baselineDeltaPx, epsilonPx } = bounds;
  return isFiniteInk(bounds) && Number.isFinite(baselineDeltaPx) && Number.isFinite(epsilonPx) && epsilonPx >= 0;
}

function inkBounds(run: GlyphRun, metrics: TextMetrics): InkBounds | undefined {
  const { text, fontFamily, fontSizePx, bold, italic, kerningOff } = run;
  try {
    return metrics.runInkBounds?.(text, { fontFamily, fontSizePx, bold, italic, kerning: !kerningOff });
  } catch {
    return undefined;
  }
}
