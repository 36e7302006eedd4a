/** Gradients as the pane edits them. */
import type { Fill } from "../../../pptx-runtime/contract/index.ts";
import type { RenderFill } from "../../../pptx-runtime/render/portable.ts";
import { compact, maxOf } from "../../../shared/index.ts";
import { recolored } from "./transparency.ts";

export type Stop = { readonly pos: number; readonly color: string };
export type GradientKind = "linear" | "circle" | "rect" | "shape";

export interface Gradient {
  readonly kind: GradientKind;
  readonly stops: readonly Stop[];
  readonly angleDeg: number;
  readonly center?: { x: number; y: number } | undefined;
}

export const DEFAULT_FILL_COLOR = "#C43E1C";
const MIDDLE = { x: 0.5, y: 0.5 };

export function mainColor(fill: RenderFill): string | undefined {
  if (fill.kind === "solid") return fill.color;
  if (fill.kind === "gradient") return fill.stops[0]?.color;
  return fill.kind === "pattern" ? fill.fg : undefined;
}

export function gradientFrom(color: string): Gradient {
  const end = recolored(color, color.toUpperCase().startsWith("#FFFFFF") ? "#A6A6A6" : "#FFFFFF");
  const stops = [
    { pos: 0, color },
    { pos: 1, color: end },
  ];
  return { kind: "linear", stops, angleDeg: 90 };
}

/** The fill's own gradient, or one that starts from its colour. */
export function gradientOf(fill: RenderFill): Gradient {
  if (fill.kind !== "gradient") return gradientFrom(mainColor(fill) ?? DEFAULT_FILL_COLOR);
  const { stops, angleDeg, center } = fill;
  return { kind: fill.path ?? (fill.radial ? "circle" : "linear"), stops, angleDeg, center };
}

export function sortedStops(stops: readonly Stop[]): Stop[] {
  return stops.toSorted((one, other) => one.pos - other.pos);
}

export function asFill({ kind, stops, angleDeg, center = MIDDLE }: Gradient): Fill {
  const [from = DEFAULT_FILL_COLOR, to = from] = [stops[0]?.color, stops.at(-1)?.color];
  const spread = kind === "linear" ? { angleDeg } : { path: kind, center };
  return { gradient: compact({ from, to, stops: sortedStops(stops), ...spread }) };
}

/** The same angle in whole degrees, from 0 to 359. */
export function normalAngle(degrees: number): number {
  return ((Math.round(degrees) % 360) + 360) % 360;
}

function mixed(from: string, to: string): string {
  const channel = (color: string, at: number) => Number.parseInt(color.slice(at, at + 2) || "ff", 16);
  const digits = [1, 3, 5, 7].map((at) => Math.round((channel(from, at) + channel(to, at)) / 2).toString(16));
  return `#${digits.map((pair) => pair.padStart(2, "0")).join("")}`.toUpperCase().replace(/FF$/, "");
}

/** The next stop to add. It lies in the middle of the widest gap, and has the colour that is there already. */
export function stopToAdd(stops: readonly Stop[]): Stop {
  const sorted = sortedStops(stops);
  const gaps = sorted.flatMap((from, at) => sorted.slice(at + 1, at + 2).map((to) => ({ from, to })));
  const widths = gaps.map(({ from, to }) => to.pos - from.pos);
  const gap = gaps[widths.indexOf(maxOf(widths, 0))];
  if (!gap) return { pos: 1, color: sorted[0]?.color ?? DEFAULT_FILL_COLOR };
  return { pos: (gap.from.pos + gap.to.pos) / 2, color: mixed(gap.from.color, gap.to.color) };
}
