/** An outline as people edit it, and as it is sent. */
import type { StrokeStyle } from "../../../pptx-runtime/contract/index.ts";
import type { RenderStroke } from "../../../pptx-runtime/render/portable.ts";
import { compact } from "../../../shared/index.ts";
import { opaque, transparencyOf, withTransparency } from "./transparency.ts";

export type LineStyle = StrokeStyle & { transparencyPct: number };
/** A change of an outline. A `gradient` that is named without a value removes the old one. */
export type LinePatch = Partial<LineStyle>;

const CAPS = { butt: "flat", round: "rnd", square: "sq" } as const;

export function lineStyleOf(stroke: RenderStroke | undefined): LineStyle {
  if (!stroke) return { color: "#000000", transparencyPct: 0, widthPt: 1 };
  const { color, widthPt, cap, join, compound, gradient } = stroke;
  // A custom dash has no name. It stays until another dash is chosen.
  const dash = stroke.dashPreset ?? (stroke.dash ? undefined : "solid");
  const paint = { color: opaque(color), transparencyPct: transparencyOf(color), gradient };
  return compact({ ...paint, widthPt, dash, cap: cap && CAPS[cap], join, compound });
}

export function lineRecord(stroke: RenderStroke | undefined, patch: LinePatch): StrokeStyle {
  const { color, transparencyPct, ...rest } = { ...lineStyleOf(stroke), ...patch };
  return compact({ ...rest, color: withTransparency(color, transparencyPct) });
}
