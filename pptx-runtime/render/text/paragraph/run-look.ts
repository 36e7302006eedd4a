/** The appearance of a run's text, without its measures. */
import { ANGLE_UNITS_PER_DEGREE, compact } from "../../../../shared/index.ts";
import type { RunModel } from "../../../file/index.ts";
import {
  emuToPx,
  type GlyphEffects,
  type GlyphRun,
  hexAlpha,
  type MediaResolver,
  type RenderShadow,
  resolveFill,
  resolveGlow,
  resolveGradient,
  resolveShadow,
  scaleHexAlpha,
} from "../../tree/index.ts";
import type { TextMetrics, TextRunStyle } from "../metrics.ts";

export type RunLook = GlyphEffects &
  Pick<
    GlyphRun,
    | "srcFontFamily"
    | "color"
    | "underline"
    | "underlineStyle"
    | "underlineColor"
    | "strike"
    | "strikeStyle"
    | "smallCapital"
    | "highlight"
    | "link"
    | "isField"
    | "dataUrl"
  >;

/** The text colour on a page without a theme. Text from a slide has that slide's colour. */
export const DEFAULT_TEXT_COLOR = "#000000";
const TRANSPARENT = "#00000000";
/** A text gradient without an angle runs from top to bottom. */
const DEFAULT_GRADIENT_ANGLE = 90 * ANGLE_UNITS_PER_DEGREE;

/**
 * The appearance of a run. `scale` is the viewport's scale times the frame's font scale, since effects shrink with
 * their text.
 */
export function runLook(run: RunModel, scale: number, media?: MediaResolver): RunLook {
  const { outline, gradient, texture, glow, shadow } = run;
  const color = run.hollow ? TRANSPARENT : (run.color ?? DEFAULT_TEXT_COLOR);
  return compact<RunLook>({
    srcFontFamily: run.fontFamily || undefined,
    color,
    underline: run.underline ?? false,
    underlineStyle: run.underline && run.underlineStyle !== "sng" ? run.underlineStyle : undefined,
    underlineColor: run.underline ? run.underlineColor : undefined,
    strike: run.strike || undefined,
    strikeStyle: run.strike && run.strikeStyle !== "sngStrike" ? run.strikeStyle : undefined,
    highlight: run.highlight,
    link: run.hyperlink,
    isField: run.field !== undefined || undefined,
    outline: outline && { color: outline.color, widthPx: emuToPx(outline.widthEmu, scale) },
    gradient: gradient && resolveGradient({ stops: gradient.stops, angle: gradient.angle ?? DEFAULT_GRADIENT_ANGLE }),
    texture: texture && resolveFill(texture, { scale }, media),
    glow: resolveGlow(glow, { scale }),
    reflection: run.reflection || undefined,
    shadow: textShadow(resolveShadow(shadow, { scale }), color),
  });
}

/** Creates a run at the origin. The layouts then place it. */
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

/** The shadow of a text, which is fainter if the text is translucent. */
function textShadow(shadow: RenderShadow | undefined, textColor: string): GlyphEffects["shadow"] {
  if (!shadow) return undefined;
  const { color, blurPx, offsetX, offsetY, inner } = shadow;
  return compact({ color: scaleHexAlpha(color, hexAlpha(textColor)), blurPx, offsetX, offsetY, inner });
}
