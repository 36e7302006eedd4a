/** Lettering that is bent to a figure: stretched between two edges, or set along an arc. */

import { ANGLE_UNITS_PER_DEGREE, RADIANS_PER_DEGREE, sumOf } from "../../../shared/index.ts";
import { ADJUST_UNITS, type GlyphRun, type PxRect, type TextLayout, type TextLine } from "../../render/portable.ts";
import { unionOf } from "../bounds.ts";
import { type Context2D, deviceScale, isolated, type Size, type Surface } from "../surface.ts";
import { canvasFont } from "./font.ts";
import { paintText } from "./text.ts";

/** Where the text begins and ends at each share of the way across it, in shares of the box. */
interface Envelope {
  /** Of its columns, the top and the bottom, or of its rows, the left and the right. */
  along: "columns" | "rows";
  from(share: number): number;
  to(share: number): number;
}

type EnvelopeOf = (adjust: number) => Envelope;

/** Zero at both ends and 1 in the middle. */
const hump = (u: number) => 1 - (1 - 2 * u) ** 2;
const dome = (u: number) => Math.sqrt(Math.max(hump(u), 0));
const roof = (u: number) => 1 - Math.abs(1 - 2 * u);
/** One period, of a height that a cubic reaches whose handles lie ten thirds beyond its ends. */
const swing = (u: number) => (1 - u) * u * (1 - 2 * u) * 10;

const columns = (from: Envelope["from"], to: Envelope["to"]): Envelope => ({ along: "columns", from, to });
const top = () => 0;
const bottom = () => 1;

const ENVELOPES = new Map<string, readonly [adjust: number, EnvelopeOf]>([
  ["textPlain", [50000, () => columns(top, bottom)]],
  [
    "textStop",
    [
      25000,
      (a) =>
        columns(
          (u) => a * Math.max(1 - 3 * Math.min(u, 1 - u), 0),
          (u) => 1 - a * Math.max(1 - 3 * Math.min(u, 1 - u), 0),
        ),
    ],
  ],
  ["textTriangle", [50000, (a) => columns((u) => a * (1 - roof(u)), bottom)]],
  ["textTriangleInverted", [50000, (a) => columns(top, (u) => a + (1 - a) * roof(u))]],
  [
    "textChevron",
    [
      25000,
      (a) =>
        columns(
          (u) => a * (1 - roof(u)),
          (u) => 1 - a * roof(u),
        ),
    ],
  ],
  [
    "textChevronInverted",
    [
      75000,
      (a) =>
        columns(
          (u) => (1 - a) * roof(u),
          (u) => a + (1 - a) * roof(u),
        ),
    ],
  ],
  [
    "textWave1",
    [
      12500,
      (a) =>
        columns(
          (u) => a - a * swing(u),
          (u) => 1 - a - a * swing(u),
        ),
    ],
  ],
  [
    "textWave2",
    [
      12500,
      (a) =>
        columns(
          (u) => a + a * swing(u),
          (u) => 1 - a + a * swing(u),
        ),
    ],
  ],
  [
    "textDoubleWave1",
    [
      6250,
      (a) =>
        columns(
          (u) => a - a * swing((2 * u) % 1),
          (u) => 1 - a - a * swing((2 * u) % 1),
        ),
    ],
  ],
  [
    "textWave4",
    [
      6250,
      (a) =>
        columns(
          (u) => a + a * swing((2 * u) % 1),
          (u) => 1 - a + a * swing((2 * u) % 1),
        ),
    ],
  ],
  [
    "textInflate",
    [
      18750,
      (a) =>
        columns(
          (u) => a * (1 - hump(u)),
          (u) => 1 - a * (1 - hump(u)),
        ),
    ],
  ],
  [
    "textDeflate",
    [
      18750,
      (a) =>
        columns(
          (u) => a * hump(u),
          (u) => 1 - a * hump(u),
        ),
    ],
  ],
  ["textInflateBottom", [81250, (a) => columns(top, (u) => a + (1 - a) * hump(u))]],
  ["textInflateTop", [18750, (a) => columns((u) => a * (1 - hump(u)), bottom)]],
  ["textDeflateBottom", [50000, (a) => columns(top, (u) => 1 - (1 - a) * hump(u))]],
  ["textDeflateTop", [50000, (a) => columns((u) => a * hump(u), bottom)]],
  [
    "textSlantUp",
    [
      55556,
      (a) =>
        columns(
          (u) => a * (1 - u),
          (u) => 1 - a * u,
        ),
    ],
  ],
  [
    "textSlantDown",
    [
      44444,
      (a) =>
        columns(
          (u) => (1 - a) * u,
          (u) => a + (1 - a) * u,
        ),
    ],
  ],
  [
    "textCanUp",
    [
      85714,
      (a) =>
        columns(
          (u) => (1 - a) * (1 - dome(u)),
          (u) => 1 - (1 - a) * dome(u),
        ),
    ],
  ],
  [
    "textCanDown",
    [
      14286,
      (a) =>
        columns(
          (u) => a * dome(u),
          (u) => 1 - a * (1 - dome(u)),
        ),
    ],
  ],
  [
    "textFadeRight",
    [
      33333,
      (a) =>
        columns(
          (u) => a * u,
          (u) => 1 - a * u,
        ),
    ],
  ],
  [
    "textFadeLeft",
    [
      33333,
      (a) =>
        columns(
          (u) => a * (1 - u),
          (u) => 1 - a * (1 - u),
        ),
    ],
  ],
  ["textFadeUp", [33333, (a) => ({ along: "rows", from: (v) => a * (1 - v), to: (v) => 1 - a * (1 - v) })]],
  ["textFadeDown", [33333, (a) => ({ along: "rows", from: (v) => a * v, to: (v) => 1 - a * v })]],
]);

/** The angle at which an arc begins and how far it sweeps, in degrees clockwise from the right. */
type Arc = readonly [startDeg: number, sweepDeg: number];

const ARCS = new Map<string, readonly [adjustDeg: number, arcOf: (adjustDeg: number) => Arc]>([
  ["textArchUp", [180, (start) => [start, 2 * turn(270 - start)]]],
  ["textArchDown", [0, (end) => [180 - end, -2 * turn(90 - end)]]],
  ["textCircle", [180, (start) => [start, 360]]],
]);

function turn(deg: number): number {
  return ((deg % 360) + 360) % 360 || 360;
}

/** False without a figure that is known: such text is painted as it was laid out. */
export function paintWarpedText(surface: Surface, text: TextLayout, lines: readonly TextLine[], box: Size): boolean {
  const { warp } = text;
  if (!warp) return false;
  const envelope = ENVELOPES.get(warp.preset);
  const arc = ARCS.get(warp.preset);
  if (envelope) {
    const [fallback, envelopeOf] = envelope;
    paintStretched(surface, text, lines, envelopeOf((warp.adjust ?? fallback) / ADJUST_UNITS), box);
  } else if (arc) {
    const [fallback, arcOf] = arc;
    const adjustDeg = warp.adjust === undefined ? fallback : warp.adjust / ANGLE_UNITS_PER_DEGREE;
    for (const line of lines) paintAlong(surface, text, line, arcOf(adjustDeg), box);
  }
  return envelope !== undefined || arc !== undefined;
}

function paintStretched(
  surface: Surface,
  text: TextLayout,
  lines: readonly TextLine[],
  { along, from, to }: Envelope,
  box: Size,
): void {
  const { ctx, platform } = surface;
  const ink = inkOf(ctx, text, lines);
  if (!ink || ink.w <= 0 || ink.h <= 0 || box.w <= 0 || box.h <= 0) return;
  const density = Math.min(deviceScale(ctx), MAX_SIDE_PX / Math.max(box.w, box.h));
  const [width, height] = [Math.ceil(box.w * density), Math.ceil(box.h * density)];
  if (!(width > 0 && height > 0)) return;
  const flat = platform.createScratch(width, height);
  flat.ctx.scale(width / ink.w, height / ink.h);
  flat.ctx.translate(-ink.x, -ink.y);
  paintText({ ...surface, ctx: flat.ctx }, text, lines);

  const count = along === "columns" ? width : height;
  const thickness = (along === "columns" ? box.w : box.h) / count;
  for (let at = 0; at < count; at++) {
    const [start, end] = [from((at + 0.5) / count), to((at + 0.5) / count)];
    // A little thicker than its place, or the slide would show through between two strips.
    const [place, extent] = [at * thickness, thickness * STRIP_OVERLAP];
    if (along === "columns") {
      ctx.drawImage(flat.canvas, at, 0, 1, height, place, start * box.h, extent, (end - start) * box.h);
    } else {
      ctx.drawImage(flat.canvas, 0, at, width, 1, start * box.w, place, (end - start) * box.w, extent);
    }
  }
}

const MAX_SIDE_PX = 4096;
const STRIP_OVERLAP = 1.25;

/** What the letters cover, tighter than their lines. */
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

/** Sets the letters of a line one by one on the ellipse of the box, in the middle of the arc. */
function paintAlong(surface: Surface, text: TextLayout, line: TextLine, arc: Arc, box: Size): void {
  const { ctx } = surface;
  const letters = line.runs.flatMap((run) =>
    Array.from(run.text, (letter) => ({ run, letter, width: measured(ctx, run, letter).width })),
  );
  const length = sumOf(letters.map(({ width }) => width));
  const path = arcPoints(arc, box);
  const reach = path.at(-1)?.distance ?? 0;
  if (length <= 0 || reach <= 0) return;
  const shrink = Math.min(1, reach / length);
  let passed = (reach - length * shrink) / 2;
  const upright = { ...text, insets: { l: 0, t: 0, r: 0, b: 0 } };
  for (const { run, letter, width } of letters) {
    const middle = passed + (width * shrink) / 2;
    passed += width * shrink;
    const at = Math.max(
      path.findIndex(({ distance }) => distance >= middle),
      1,
    );
    const [before, after] = [path[at - 1], path[at]];
    if (!before || !after) continue;
    isolated(ctx, () => {
      const way = (middle - before.distance) / (after.distance - before.distance || 1);
      ctx.translate(before.x + (after.x - before.x) * way, before.y + (after.y - before.y) * way);
      ctx.rotate(Math.atan2(after.y - before.y, after.x - before.x));
      ctx.scale(shrink, shrink);
      const placed = { ...run, text: letter, x: -width / 2, baselineY: ARC_DROP * run.fontSizePx, widthPx: width };
      paintText(surface, upright, [{ ...line, runs: [placed] }]);
    });
  }
}

const ARC_STEPS = 180;
/** Letters stand across an arc rather than on it: how far below it their feet are, in font sizes. */
const ARC_DROP = 0.3;

function arcPoints([startDeg, sweepDeg]: Arc, { w, h }: Size) {
  const points: { x: number; y: number; distance: number }[] = [];
  for (let step = 0; step <= ARC_STEPS; step++) {
    const angle = (startDeg + (sweepDeg * step) / ARC_STEPS) * RADIANS_PER_DEGREE;
    const [x, y] = [(w / 2) * (1 + Math.cos(angle)), (h / 2) * (1 + Math.sin(angle))];
    const last = points.at(-1);
    points.push({ x, y, distance: last ? last.distance + Math.hypot(x - last.x, y - last.y) : 0 });
  }
  return points;
}
