/** How the text of a run is painted, as opposed to how it is measured. */
import { compact } from "../../../../shared/index.ts";
import type { RunModel, ShadowModel } from "../../../pptx-engine/index.ts";
import { D2R } from "../../geometry/index.ts";
import { emuToPx, type GlyphEffects, type GlyphRun, resolveGradient } from "../../tree/index.ts";
import { hexAlpha, scaleHexAlpha } from "../hex-alpha.ts";
import type { TextMetrics, TextRunStyle } from "../metrics.ts";

export type RunLook = GlyphEffects &
  Pick<GlyphRun, "srcFontFamily" | "color" | "underline" | "strike" | "highlight" | "link">;

export const DEFAULT_TEXT_COLOR = "#000000";
/** A text gradient without an angle runs from top to bottom. */
const DEFAULT_GRADIENT_ANGLE = 5400000;

/** `scale` is the viewport's times the frame's font scale: effects shrink with their text. */
export function runLook(run: RunModel, scale: number): RunLook {
  const { outline, gradient, glow, shadow } = run;
  const color = run.color ?? DEFAULT_TEXT_COLOR;
  return compact<RunLook>({
    srcFontFamily: run.fontFamily || undefined,
    color,
    underline: run.underline ?? false,
    strike: run.strike || undefined,
    highlight: run.highlight,
    link: run.hyperlink,
    outline: outline && { color: outline.color, widthPx: emuToPx(outline.widthEmu, scale) },
    gradient: gradient && resolveGradient({ stops: gradient.stops, angle: gradient.angle ?? DEFAULT_GRADIENT_ANGLE }),
    glow: glow && { color: glow.color, blurPx: emuToPx(glow.radius, scale) },
    reflection: run.reflection || undefined,
    shadow: shadow && textShadow(shadow, color, scale),
  });
}

/** A text at the origin, for the layouts to place. */
export function glyphRun(
  text: string,
  widthPx: number,
  style: TextRunStyle,
  look: RunLook,
  metrics: TextMetrics,
): GlyphRun {
  return {
    text,
    x: 0,
    baselineY: 0,
    fontFamily: metrics.displayFamily?.(style, text) ?? style.fontFamily,
    fontSizePx: style.fontSizePx,
    bold: style.bold,
    italic: style.italic,
    widthPx,
    ascentPx: metrics.metrics(style).ascent,
    ...look,
  };
}

/** Translucent text casts a fainter shadow. */
function textShadow(shadow: ShadowModel, textColor: string, scale: number): GlyphEffects["shadow"] {
  const distance = emuToPx(shadow.dist, scale);
  return {
    color: scaleHexAlpha(shadow.color, hexAlpha(textColor)),
    blurPx: emuToPx(shadow.blurRad, scale),
    offsetX: distance * Math.cos(shadow.dirDeg * D2R),
    offsetY: distance * Math.sin(shadow.dirDeg * D2R),
  };
}
