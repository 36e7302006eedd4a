/** Paints text that is bent to a figure: stretched between two edges, or along a path. */

import { ADJUST_UNITS } from "../../../ooxml/drawing/portable.ts";
import { ANGLE_UNITS_PER_DEGREE, clamp, sumOf } from "../../../shared/index.ts";
import type { GlyphRun, PxRect, TextLayout, TextLine } from "../../render/portable.ts";
import { boundsOfPoints, inflated, unionOf } from "../bounds.ts";
import { hasEffects, paintBackEffects, paintInnerShadow, type Subject } from "../effects/effects.ts";
import { drawLayer, paintLayer } from "../effects/layer.ts";
import { type Bitmap, type Context2D, deviceScale, isolated, type Size, type Surface } from "../surface.ts";
import { canvasFont } from "./font.ts";
import { paintText, REFLECTION } from "./text.ts";
import { ENVELOPES, type Envelope, PATHS, type Path, RIBBONS, type Ribbon } from "./warp-figures.ts";

/** Paints bent text. Returns false for an unknown figure, whose text is then painted normally. */
export function paintWarpedText(surface: Surface, text: TextLayout, lines: readonly TextLine[], box: Size): boolean {
  const { preset = "" } = text.warp ?? {};
  if (![ENVELOPES, RIBBONS, PATHS].some((figures) => figures.has(preset))) return false;
  const first = lines.flatMap(({ runs }) => runs)[0];
  const { shadow, glow, reflection } = first ?? {};
  const effects = { shadow, glow, reflection: reflection && REFLECTION };
  if (!hasEffects(effects)) {
    paintFigure(surface, text, lines, box);
    return true;
  }
  // The effects are applied to the bent letters. Otherwise, they would be bent as well.
  const plain = { shadow: undefined, glow: undefined, reflection: undefined };
  const bare = lines.map((line) => ({ ...line, runs: line.runs.map((run) => ({ ...run, ...plain })) }));
  const edges = { ...box, x: 0, y: 0 };
  const subject: Subject = {
    edges,
    bounds: inflated(edges, first?.fontSizePx ?? 0),
    paint: (inner) => paintFigure(inner, text, bare, box),
  };
  paintBackEffects(surface, effects, subject);
  paintFigure(surface, text, bare, box);
  if (shadow?.inner) paintInnerShadow(surface, shadow, subject);
  return true;
}

function paintFigure(surface: Surface, text: TextLayout, lines: readonly TextLine[], box: Size): void {
  const { warp } = text;
  if (!warp) return;
  const envelope = ENVELOPES.get(warp.preset);
  const ribbon = RIBBONS.get(warp.preset);
  const path = PATHS.get(warp.preset);
  if (envelope) {
    const [fallback, envelopeOf] = envelope;
    paintStretched(surface, text, lines, envelopeOf((warp.adjust ?? fallback) / ADJUST_UNITS), box);
  } else if (ribbon) {
    const inner = warp.adjust2 === undefined ? ribbon.inner : clamp(warp.adjust2 / ADJUST_UNITS, 0, 0.99);
    const ribbons = ribbon.ribbonsOf(warp.adjust ?? ribbon.adjust, inner ?? 0.5);
    shareOut(lines, ribbons, (own, taken) => paintRibbon(surface, text, own, taken, box));
  } else if (path) {
    const [fallback, pathsOf] = path;
    const paths = pathsOf(warp.adjust === undefined ? fallback : warp.adjust / ANGLE_UNITS_PER_DEGREE);
    shareOut(lines, paths, (own, taken) => {
      const [first] = own;
      for (const line of own) paintAlong(surface, text, line, pathPoints(taken, box, line.top - (first?.top ?? 0)));
    });
  }
}

/** Distributes lines to places: one for each, and all remaining ones for the last. */
function shareOut<T>(lines: readonly TextLine[], places: readonly T[], paint: (own: TextLine[], place: T) => void) {
  for (const [at, place] of places.entries()) {
    const own = lines.slice(at, at === places.length - 1 ? undefined : at + 1);
    if (own.length > 0) paint(own, place);
  }
}

function paintStretched(
  surface: Surface,
  text: TextLayout,
  lines: readonly TextLine[],
  { along, from, to }: Envelope,
  box: Size,
): void {
  const { ctx } = surface;
  const flat = flatText(surface, text, lines, box);
  if (!flat) return;
  const { width, height } = flat;
  const count = along === "columns" ? width : height;
  const thickness = (along === "columns" ? box.w : box.h) / count;
  for (let at = 0; at < count; at++) {
    const [start, end] = [from((at + 0.5) / count), to((at + 0.5) / count)];
    // Each strip is slightly thicker than its place. Otherwise, the slide would be visible between two of them.
    const [place, extent] = [at * thickness, thickness * STRIP_OVERLAP];
    if (along === "columns") {
      ctx.drawImage(flat, at, 0, 1, height, place, start * box.h, extent, (end - start) * box.h);
    } else {
      ctx.drawImage(flat, 0, at, width, 1, start * box.w, place, (end - start) * box.w, extent);
    }
  }
}

/** Paints only the letters, stretched to `size`. */
function flatText(surface: Surface, text: TextLayout, lines: readonly TextLine[], size: Size): Bitmap | undefined {
  const { ctx, platform } = surface;
  const ink = inkOf(ctx, text, lines);
  if (!ink || ink.w <= 0 || ink.h <= 0 || size.w <= 0 || size.h <= 0) return undefined;
  const density = Math.min(deviceScale(ctx), MAX_SIDE_PX / Math.max(size.w, size.h));
  const [width, height] = [Math.ceil(size.w * density), Math.ceil(size.h * density)];
  if (!(width > 0 && height > 0)) return undefined;
  const flat = platform.createScratch(width, height);
  flat.ctx.scale(width / ink.w, height / ink.h);
  flat.ctx.translate(-ink.x, -ink.y);
  paintText({ ...surface, ctx: flat.ctx }, text, lines);
  return flat.canvas;
}

/**
 * Stretches each column of the letters from the upper edge to the lower one, as wide as it has to be at the longer
 * edge. The second half has a layer of its own, since a ring passes in front of its first half there.
 */
function paintRibbon(surface: Surface, text: TextLayout, lines: readonly TextLine[], edges: Ribbon, box: Size): void {
  const [upper, lower] = [pathPoints(edges[0], box), pathPoints(edges[1], box)];
  const [start, end] = [upper.points[0], lower.points[0]];
  if (!start || !end) return;
  const size = { w: Math.max(upper.length, lower.length), h: Math.hypot(end.x - start.x, end.y - start.y) };
  const flat = flatText(surface, text, lines, size);
  if (!flat) return;
  const longer = edges[upper.length >= lower.length ? 0 : 1];
  const bounds = inflated(boundsOfPoints([...upper.points, ...lower.points].flatMap(({ x, y }) => [x, y])), 1);
  const middle = Math.ceil(flat.width / 2);
  for (const [first, last] of [
    [0, middle],
    [middle, flat.width],
  ] as const) {
    const layer = paintLayer(surface, bounds, ({ ctx }) => {
      for (let at = first; at < last; at++) paintColumn(ctx, flat, at, edges, longer, box);
    });
    if (layer) drawLayer(surface.ctx, layer);
  }
}

/**
 * Paints a column together with the next one, which is then painted over in its own place. Otherwise, there would be a
 * gap between two slanted columns.
 */
function paintColumn(ctx: Context2D, flat: Bitmap, at: number, [upper, lower]: Ribbon, longer: Path, { w, h }: Size) {
  const { width, height } = flat;
  const [top, bottom] = [upper(at / width), lower(at / width)];
  const [here, there] = [longer(at / width), longer((at + 1) / width)];
  isolated(ctx, () => {
    const across = [(there.x - here.x) * w, (there.y - here.y) * h] as const;
    const down = [((bottom.x - top.x) * w) / height, ((bottom.y - top.y) * h) / height] as const;
    ctx.transform(...across, ...down, top.x * w, top.y * h);
    ctx.globalCompositeOperation = "destination-out";
    ctx.fillRect(0, 0, 2, height);
    ctx.globalCompositeOperation = "lighter";
    ctx.drawImage(flat, at, 0, 2, height, 0, 0, 2, height);
  });
}

const MAX_SIDE_PX = 4096;
const STRIP_OVERLAP = 1.25;

/** The area that the letters cover, which is smaller than their lines. */
function inkOf(ctx: Context2D, { insets }: TextLayout, lines: readonly TextLine[]): PxRect | undefined {
  const boxes = lines
    .flatMap(({ runs }) => runs)
    .filter(({ text }) => text.trim())
    .map((run): PxRect => {
      const ink = measured(ctx, run, run.text);
      const [left, above] = [ink.actualBoundingBoxLeft, ink.actualBoundingBoxAscent];
      const [w, h] = [left + ink.actualBoundingBoxRight, above + ink.actualBoundingBoxDescent];
      return { x: insets.l + run.x - left, y: insets.t + run.baselineY - above, w, h };
    });
  return boxes.length > 0 ? unionOf(boxes) : undefined;
}

function measured(ctx: Context2D, run: GlyphRun, text: string): TextMetrics {
  let metrics: TextMetrics | undefined;
  isolated(ctx, () => {
    ctx.textAlign = "left";
    ctx.textBaseline = "alphabetic";
    ctx.font = canvasFont(run);
    ctx.letterSpacing = `${run.letterSpacingPx ?? 0}px`;
    metrics = ctx.measureText(text);
  });
  return metrics ?? ctx.measureText(text);
}

/** Sets the letters of a line one by one along the middle of the path. */
function paintAlong(surface: Surface, text: TextLayout, line: TextLine, path: PathPoints): void {
  const { ctx } = surface;
  const letters = line.runs.flatMap((run) =>
    Array.from(run.text, (letter) => ({ run, letter, width: measured(ctx, run, letter).width })),
  );
  const length = sumOf(letters.map(({ width }) => width));
  const { points, length: reach } = path;
  if (length <= 0 || reach <= 0) return;
  const shrink = Math.min(1, reach / length);
  let passed = (reach - length * shrink) / 2;
  const upright = { ...text, insets: { l: 0, t: 0, r: 0, b: 0 } };
  for (const { run, letter, width } of letters) {
    const middle = passed + (width * shrink) / 2;
    passed += width * shrink;
    const at = Math.max(
      points.findIndex(({ distance }) => distance >= middle),
      1,
    );
    const [before, after] = [points[at - 1], points[at]];
    if (!before || !after) continue;
    isolated(ctx, () => {
      const share = (middle - before.distance) / (after.distance - before.distance || 1);
      ctx.translate(before.x + (after.x - before.x) * share, before.y + (after.y - before.y) * share);
      ctx.rotate(Math.atan2(after.y - before.y, after.x - before.x));
      ctx.scale(shrink, shrink);
      const placed = { ...run, text: letter, x: -width / 2, baselineY: PATH_DROP * run.fontSizePx, widthPx: width };
      paintText(surface, upright, [{ ...line, runs: [placed] }]);
    });
  }
}

type PathPoints = ReturnType<typeof pathPoints>;

const PATH_STEPS = 180;
/** The distance between the path and the baseline below it, in font sizes, so that letters are centred on the path. */
const PATH_DROP = 0.3;

/**
 * Points on a path with their distance from its start. With `below`, they are that far below the path, where the
 * letters' baseline is.
 */
function pathPoints(path: Path, { w, h }: Size, below = 0) {
  const points: { x: number; y: number; distance: number }[] = [];
  let length = 0;
  for (let step = 0; step <= PATH_STEPS; step++) {
    const [here, before, after] = [
      path(step / PATH_STEPS),
      path((step - 0.5) / PATH_STEPS),
      path((step + 0.5) / PATH_STEPS),
    ];
    const [dx, dy] = [w * (after.x - before.x), h * (after.y - before.y)];
    const aside = below / (Math.hypot(dx, dy) || 1);
    const [x, y] = [w * here.x - aside * dy, h * here.y + aside * dx];
    const last = points.at(-1);
    if (last) length += Math.hypot(x - last.x, y - last.y);
    points.push({ x, y, distance: length });
  }
  return { points, length };
}
