/** Converts between an outline in the model and the request that writes it. */
import { compact } from "../../../shared/index.ts";
import { LINE_CAPS, type StrokeModel, solid } from "../model/index.ts";
import type { StrokePatch } from "../patch/index.ts";

const XML_CAPS = { flat: "flat", round: "rnd", square: "sq" } as const;

/**
 * Converts an outline for writing. Null, which removes the outline, if it is neither solid nor a gradient. All
 * gradients become linear.
 */
export function modelStrokeToPatch({
  fill,
  width,
  dash,
  customDash,
  cap,
  join,
  compound,
}: StrokeModel): StrokePatch | null {
  // The default values are included, so that an earlier dash or compound line is removed from the XML.
  const line = compact({
    widthEmu: width,
    dash: customDash ? undefined : (dash ?? "solid"),
    compound: compound ?? ("sng" as const),
    cap: cap && XML_CAPS[cap],
    join,
  });
  if (fill.type === "solid") return { color: fill.color, ...line };
  if (fill.type !== "gradient") return null;
  const gradient = { stops: fill.stops, angle: fill.angle ?? 0 };
  return { color: fill.stops[0]?.color ?? "#000000", ...line, gradient };
}

/**
 * Applies a patch to an outline. As in the XML, fields that the patch leaves out stay as in `previous`, including the
 * arrowheads.
 */
export function strokePatchToModel(patch: StrokePatch, previous?: StrokeModel): StrokeModel {
  const { color, widthEmu, gradient, cap } = patch;
  const { dash = previous?.dash, join = previous?.join, compound = previous?.compound } = patch;
  return compact<StrokeModel>({
    ...previous,
    fill: gradient
      ? { type: "gradient", stops: [...gradient.stops], angle: Math.round(gradient.angle ?? 0) }
      : solid(color),
    width: widthEmu,
    dash: dash === "solid" || dash === "" ? undefined : dash,
    customDash: patch.dash === undefined ? previous?.customDash : undefined,
    cap: cap ? LINE_CAPS.get(cap) : previous?.cap,
    join,
    compound: compound === "sng" ? undefined : compound,
  });
}
