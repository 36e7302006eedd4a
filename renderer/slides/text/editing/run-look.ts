/** Makes the browser draw each run like the slide does. Lengths are in points, which `--pt` converts to pixels. */
import { cssFontFamily, expandGradientStops, toCanvasColor } from "../../../../pptx-runtime/paint/index.ts";
import { RAISED_TEXT_SCALE, TURN_PIVOT_EM } from "../../../../pptx-runtime/render/portable.ts";
import { RADIANS_PER_DEGREE } from "../../../../shared/index.ts";
import type { RunLook } from "../model/paragraphs.ts";
import { measureFontBox } from "./font-box.ts";

/** A font size in CSS. Text that is shrunk to fit its frame has whole points. */
export function cssSize(points: number): string {
  return `calc(round(${points} * var(--font-scale), var(--size-step)) * var(--pt))`;
}

/** A length in CSS that shrinks together with the text. */
function cssLength(points: number): string {
  return `calc(${points} * var(--font-scale) * var(--pt))`;
}

export function cssFamilies({ latinFace, wideFace }: RunLook): string {
  return cssFontFamily(`${latinFace},${wideFace}`);
}

export function runCss(look: RunLook): string {
  const { fontSize, baseline, highlight, letterSpacing, cap, effects } = look;
  const lines = [look.underline && "underline", look.strike && "line-through"].filter(Boolean).join(" ");
  const background = [
    effects?.gradient && `${cssGradient(effects.gradient, look)} text`,
    highlight && toCanvasColor(highlight),
  ].filter(Boolean);
  return [
    `font-family: ${cssFamilies(look)}`,
    `font-size: calc(${cssSize(fontSize)} * ${baseline ? RAISED_TEXT_SCALE : 1})`,
    `color: ${toCanvasColor(look.color)}`,
    `font-kerning: ${look.kerning ? "normal" : "none"}`,
    look.bold && "font-weight: bold",
    look.italic && "font-style: italic",
    lines && `text-decoration-line: ${lines}`,
    baseline && `position: relative; inset-block-start: calc(${cssSize(fontSize)} * ${-baseline / 100})`,
    background.length > 0 && `background: ${background.join(", ")}`,
    letterSpacing && `--spacing: ${cssLength(letterSpacing)}; letter-spacing: var(--spacing)`,
    cap === "all" && "text-transform: uppercase",
    cap === "small" && "font-variant-caps: small-caps",
    effects && effectsCss(effects),
  ]
    .filter(Boolean)
    .join("; ");
}

type LetterEffects = NonNullable<RunLook["effects"]>;

/**
 * Returns the styles for the letters' effects. Letters that are hollow or have a gradient keep their `color`, which the
 * caret and copied text use.
 */
function effectsCss({ isHollow, outline, gradient, glow, shadow }: LetterEffects): string {
  const halos = [
    // A single shadow is fainter than the slide's glow.
    ...(glow ? Array.from({ length: 3 }, () => ({ color: glow.color, x: 0, y: 0, sigma: glow.blurPx / 2 })) : []),
    ...(shadow && !shadow.inner
      ? [{ color: shadow.color, x: shadow.offsetX, y: shadow.offsetY, sigma: 0.4 * shadow.blurPx }]
      : []),
  ].map(({ color, x, y, sigma }) => (radii: number) => {
    return `${cssLength(x)} ${cssLength(y)} ${cssLength(radii * sigma)} ${toCanvasColor(color)}`;
  });
  return [
    (isHollow || gradient) && "-webkit-text-fill-color: transparent",
    gradient && "box-decoration-break: clone",
    // A caret in the letters' colour could be invisible, for example with white letters on a white slide.
    outline && `-webkit-text-stroke: ${cssLength(outline.widthPx)} ${toCanvasColor(outline.color)}`,
    outline && `caret-color: ${toCanvasColor(outline.color)}`,
    // A `text-shadow` would cover the text's gradient.
    halos.length > 0 &&
      (gradient
        ? `filter: ${halos.map((halo) => `drop-shadow(${halo(1)})`).join(" ")}`
        : `text-shadow: ${halos.map((halo) => halo(2)).join(", ")}`),
  ]
    .filter(Boolean)
    .join("; ");
}

/**
 * Returns a gradient that covers the em boxes of the letters. By default, the browser would stretch it over the whole
 * extent of the font.
 */
function cssGradient({ stops, angleDeg }: NonNullable<LetterEffects["gradient"]>, look: RunLook): string {
  const { ascent, descent } = measureFontBox(look.latinFace, look.bold, look.italic);
  const down = Math.sin(angleDeg * RADIANS_PER_DEGREE);
  const shift = ((ascent - descent) / 2 - (TURN_PIVOT_EM - 0.5)) * down;
  const excess = (ascent + descent - 1) * Math.abs(down);
  const placed = expandGradientStops(stops).map(
    ({ pos, color }) => `${color} calc(50% + ${shift}em + ${pos - 0.5} * (100% - ${excess}em))`,
  );
  return `linear-gradient(${angleDeg + 90}deg, ${placed.join(", ")})`;
}
