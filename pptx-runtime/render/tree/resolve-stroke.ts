import { compact, EMU_PER_PT } from "../../../shared/index.ts";
import type { StrokeModel } from "../../file/index.ts";
import { resolveGradient } from "./resolve-fill.ts";
import type { RenderStroke } from "./styles.ts";
import { emuToPx, type Viewport } from "./viewport.ts";

/** The minimum width of a line. A thinner one would hardly be visible. */
const MIN_WIDTH_PX = 0.75;
const FALLBACK_COLOR = "#000000";
const CAPS = { flat: "butt", round: "round", square: "square" } as const;

/** The lengths of dashes and gaps in turn, in line widths. */
const DASH_PATTERNS = new Map<string | undefined, readonly number[]>([
  ["dot", [1, 3]],
  ["sysDot", [1, 1]],
  ["dash", [4, 3]],
  ["sysDash", [3, 1]],
  ["lgDash", [8, 3]],
  ["dashDot", [4, 3, 1, 3]],
  ["lgDashDot", [8, 3, 1, 3]],
  ["lgDashDotDot", [8, 3, 1, 3, 1, 3]],
  ["sysDashDot", [3, 1, 1, 1]],
  ["sysDashDotDot", [3, 1, 1, 1, 1, 1]],
]);
/** The minimum length of a dash, since canvases may not draw one of zero length. */
const MIN_DASH = 0.01;

/** The dashes of a preset for a line of this width. Undefined for a solid line or an unknown name. */
export function dashPreset(name: string | undefined, unitPx: number, hasCaps = false): number[] | undefined {
  const pattern = DASH_PATTERNS.get(name);
  return pattern && dashList(pattern, unitPx, hasCaps);
}

/** Converts a dash pattern. In the file, caps are a part of a dash's length, but a canvas adds them. */
function dashList(pattern: readonly number[], unitPx: number, hasCaps: boolean): number[] {
  const cap = (at: number) => (hasCaps ? (at % 2 === 0 ? -1 : 1) : 0);
  return pattern.map((units, at) => Math.max(units + cap(at), at % 2 === 0 ? MIN_DASH : 0) * unitPx);
}

export function resolveStroke(stroke: StrokeModel | undefined, { scale }: Viewport): RenderStroke | undefined {
  if (!stroke || stroke.fill.type === "none") return undefined;
  const { fill, dash, customDash, cap, join, compound } = stroke;
  const gradient = fill.type === "gradient" && fill.stops.length > 0 ? resolveGradient(fill) : undefined;
  const width = stroke.width || EMU_PER_PT;
  const widthPx = Math.max(emuToPx(width, scale), MIN_WIDTH_PX);
  const hasCaps = cap !== undefined && cap !== "flat";
  return compact<RenderStroke>({
    color: fill.type === "solid" ? fill.color : (gradient?.stops[0]?.color ?? FALLBACK_COLOR),
    widthPx,
    widthPt: width / EMU_PER_PT,
    dash: customDash ? dashList(customDash, widthPx, hasCaps) : dashPreset(dash, widthPx, hasCaps),
    dashPreset: dash && dash !== "solid" ? dash : undefined,
    cap: cap && CAPS[cap],
    join,
    compound,
    gradient,
  });
}
