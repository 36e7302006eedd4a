import { isSameJson, maxOf, RADIANS_PER_DEGREE } from "../../../shared/index.ts";
import {
  type GlyphRun,
  type RenderFill,
  type RenderReflection,
  type TextLayout,
  type TextLine,
  TURN_PIVOT_EM,
} from "../../render/portable.ts";
import { inflated, unionOf } from "../bounds.ts";
import { toCanvasColor } from "../colors.ts";
import { type Effects, hasEffects, paintBackEffects, paintInnerShadow, type Subject } from "../effects/effects.ts";
import { drawLayer, paintLayer } from "../effects/layer.ts";
import { rectFigure } from "../figures.ts";
import { paintFill } from "../fills/fill.ts";
import { linearGradient } from "../fills/gradient.ts";
import { type Context2D, isolated, type Surface } from "../surface.ts";
import { legibleDingbats } from "./dingbats.ts";
import { canvasFont } from "./font.ts";
import { emBox } from "./paragraphs.ts";
import { paintUnderline } from "./underline.ts";

/** The distance that letters can extend beyond their em boxes, in font sizes. */
const TEXTURE_MARGIN_EM = 0.2;
/** The look of all reflections of text, since the render tree only has a flag for them. */
export const REFLECTION: RenderReflection = { blurPx: 0.5, startAlpha: 0.45, endPos: 0.6, distPx: 0 };

/** Paints text relative to the top-left corner of the node's or the cell's box. */
export function paintText(surface: Surface, text: TextLayout, lines: readonly TextLine[] = text.lines): void {
  const { ctx } = surface;
  const { extrusion } = text;
  const all = lines.flatMap((line) => line.runs);
  if (all.length === 0) return;
  const isText = ({ dataUrl }: GlyphRun) => !dataUrl || surface.images.get(dataUrl) === null;
  const runs = all.filter(isText);
  const stretches = lines.flatMap((line) => stretchesOf(line.runs.filter(isText)));
  isolated(ctx, () => {
    enterContentArea(ctx, text);
    for (const run of runs) paintHighlight(ctx, run);
    // Each line has its own reflection, but a single layer is enough for the shadow of several.
    for (const stretch of stretches)
      if (stretch[0]?.reflection) paintEffects(surface, stretch, { reflection: REFLECTION });
    for (const stretch of stretchesOf(runs))
      paintEffects(surface, stretch, { shadow: stretch[0]?.shadow, glow: stretch[0]?.glow });
    if (extrusion) {
      const depth = runs.map((run) => ({
        ...run,
        color: extrusion.color,
        gradient: undefined,
        texture: undefined,
        outline: undefined,
      }));
      isolated(ctx, () => {
        ctx.translate(extrusion.dx, extrusion.dy);
        paintStretches(ctx, [depth]);
      });
    }
    paintLetters(surface, stretches);
    for (const stretch of stretches) {
      const shadow = stretch[0]?.shadow;
      if (shadow?.inner) paintInnerShadow(surface, shadow, subjectOf(stretch));
    }
    for (const run of all) if (run.dataUrl) paintPictureBullet(surface, run);
  });
}

function enterContentArea(ctx: Context2D, { insets, turned }: TextLayout): void {
  ctx.translate(turned?.x ?? insets.l, turned?.y ?? insets.t);
  if (turned) ctx.rotate(turned.rotationDeg * RADIANS_PER_DEGREE);
}

/** Paints a picture bullet on the baseline, as large as the run's place allows. */
function paintPictureBullet({ ctx, images }: Surface, run: GlyphRun): void {
  const picture = images.get(run.dataUrl ?? "");
  if (!picture?.width || !picture.height) return;
  const pivot = TURN_PIVOT_EM * run.fontSizePx;
  const share = Math.min(run.widthPx / picture.width, pivot / picture.height);
  const [w, h] = [share * picture.width, share * picture.height];
  isolated(ctx, () => {
    ctx.translate(run.x, run.baselineY - pivot);
    if (run.rotate90 || run.rotate270) ctx.rotate(run.rotate90 ? Math.PI / 2 : -Math.PI / 2);
    ctx.drawImage(picture, (run.widthPx - w) / 2, pivot - h, w, h);
  });
}

/**
 * Groups the runs with the same effects. A run is a single word, and the words of a group share one gradient, one
 * shadow and one glow.
 */
function stretchesOf(runs: readonly GlyphRun[]): GlyphRun[][] {
  const stretches: GlyphRun[][] = [];
  let previous: string | undefined;
  let previousTexture: RenderFill | undefined;
  for (const run of runs) {
    const { gradient, texture, shadow, glow, reflection } = run;
    const look = gradient || shadow || glow || reflection ? JSON.stringify([gradient, shadow, glow, reflection]) : "";
    if (look !== previous || !isSameTexture(texture, previousTexture)) stretches.push([]);
    stretches.at(-1)?.push(run);
    previous = look;
    previousTexture = texture;
  }
  return stretches;
}

/**
 * Compares two textures. Pictures are compared by their address, which can be too long to be serialised for each word.
 */
function isSameTexture(one: RenderFill | undefined, other: RenderFill | undefined): boolean {
  if (one === other) return true;
  if (one?.kind === "image" && other?.kind === "image") return one.dataUrl === other.dataUrl;
  return isSameJson(one, other);
}

function paintLetters(surface: Surface, stretches: readonly (readonly GlyphRun[])[]): void {
  const plain = stretches.filter(([first]) => !first?.texture);
  paintStretches(surface.ctx, plain);
  if (plain.length < stretches.length) {
    for (const stretch of stretches) if (stretch[0]?.texture) paintTextured(surface, stretch, stretch[0].texture);
  }
}

/** Paints letters that are filled with a texture, and their outlines on top. */
function paintTextured(surface: Surface, stretch: readonly GlyphRun[], texture: RenderFill): void {
  const { ctx, platform } = surface;
  const { x, y, w, h } = inflated(unionOf(stretch.map(emBox)), TEXTURE_MARGIN_EM * (stretch[0]?.fontSizePx ?? 0));
  const isMissing = texture.kind === "image" && !surface.images.get(texture.dataUrl ?? "");
  const layer = paintLayer(surface, { x, y, w, h }, (inner) => {
    paintStretches(inner.ctx, [stretch.map((run) => ({ ...run, outline: undefined }))]);
    if (isMissing) return;
    inner.ctx.globalCompositeOperation = "source-in";
    inner.ctx.translate(x, y);
    paintFill(inner, rectFigure(platform, { w, h }), texture, { w, h });
  });
  if (layer) drawLayer(ctx, layer);
  if (stretch.some(({ outline }) => outline)) {
    const bare = { color: "#00000000", underline: false, strike: undefined, strikeStyle: undefined };
    paintStretches(ctx, [stretch.map((run) => ({ ...run, ...bare }))]);
  }
}

function paintEffects(surface: Surface, stretch: readonly GlyphRun[], effects: Effects): void {
  if (hasEffects(effects)) paintBackEffects(surface, effects, subjectOf(stretch));
}

function subjectOf(stretch: readonly GlyphRun[]): Subject {
  const boxes = unionOf(stretch.map(emBox));
  const size = maxOf(
    stretch.map((run) => run.fontSizePx),
    0,
  );
  return {
    // A reflection begins slightly below the baseline of the letters.
    edges: { ...boxes, h: boxes.h - 0.18 * size },
    bounds: inflated(boxes, 0.4 * size),
    paint: (inner) => paintLetters(inner, [stretch]),
  };
}

function paintHighlight(ctx: Context2D, run: GlyphRun): void {
  if (!run.highlight) return;
  const { x, y, w, h } = emBox(run);
  const extra = 0.1 * run.fontSizePx;
  ctx.fillStyle = toCanvasColor(run.highlight);
  // The highlight covers whole pixels along the line, so that there is no visible gap between words.
  if (run.rotate90 || run.rotate270) ctx.fillRect(x - extra, Math.floor(y), w + 2 * extra, Math.ceil(h) + 1);
  else ctx.fillRect(Math.floor(x), y - extra, Math.ceil(w) + 1, h + 2 * extra);
}

/**
 * Paints groups of runs. The context's text settings are slow to change, so they are only set if they differ from the
 * last run's.
 */
function paintStretches(ctx: Context2D, stretches: readonly (readonly GlyphRun[])[]): void {
  const set = { font: "", spacing: Number.NaN };
  ctx.textAlign = "left";
  ctx.textBaseline = "alphabetic";
  ctx.lineJoin = "round";
  // With hinting, the widths of letters would differ from the measured ones, and more so in small pictures.
  ctx.textRendering = "geometricPrecision";
  for (const stretch of stretches) {
    const gradient = stretch[0]?.gradient;
    const shared = gradient && linearGradient(ctx, gradient, unionOf(stretch.map(emBox)));
    for (const run of stretch) {
      if (!run.underline && !run.strike && run.text.trim() === "") continue;
      const [font, spacing] = [canvasFont(run), (run.letterSpacingPx ?? 0) + (run.justifyExtraPx ?? 0)];
      if (font !== set.font) ctx.font = set.font = font;
      if (spacing !== set.spacing) ctx.letterSpacing = `${spacing}px`;
      set.spacing = spacing;
      ctx.fontKerning = run.kerningOff ? "none" : "normal";
      ctx.direction = run.rtl ? "rtl" : "ltr";
      ctx.fillStyle = shared ?? toCanvasColor(run.color);
      if (run.rotate90 || run.rotate270) paintTurnedRun(ctx, run);
      else paintRun(ctx, run, run.x, run.baselineY);
    }
  }
}

function paintTurnedRun(ctx: Context2D, run: GlyphRun): void {
  const pivot = TURN_PIVOT_EM * run.fontSizePx;
  isolated(ctx, () => {
    ctx.translate(run.x, run.baselineY - pivot);
    ctx.rotate(run.rotate90 ? Math.PI / 2 : -Math.PI / 2);
    if (run.gradient) ctx.fillStyle = linearGradient(ctx, run.gradient, { w: run.widthPx, h: run.fontSizePx });
    paintRun(ctx, run, 0, pivot);
  });
}

function paintRun(ctx: Context2D, run: GlyphRun, x: number, baseline: number): void {
  const { widthPx, fontSizePx: size, outline, underlineColor } = run;
  const text = legibleDingbats(ctx, run.srcFontFamily ?? run.fontFamily, run.text);
  ctx.fillText(text, x, baseline);
  if (run.underline && underlineColor) {
    isolated(ctx, () => {
      ctx.fillStyle = toCanvasColor(underlineColor);
      paintUnderline(ctx, run, x, baseline);
    });
  } else if (run.underline) paintUnderline(ctx, run, x, baseline);
  if (run.strikeStyle === "dblStrike") {
    for (const rise of [0.34, 0.22]) ctx.fillRect(x, baseline - rise * size, widthPx, size / 20);
  } else if (run.strike) ctx.fillRect(x, baseline - 0.3 * size, widthPx, size / 16);
  if (outline && outline.widthPx > 0) {
    ctx.strokeStyle = toCanvasColor(outline.color);
    ctx.lineWidth = outline.widthPx;
    ctx.strokeText(text, x, baseline);
  }
}
