/** Writes gradient fills, either new ones or as changes to an existing one. */

import type { Sides } from "../../../../ooxml/drawing/portable.ts";
import { getAttr, insertChildAfter, ownChild, rewriteChildren, xmlTag } from "../../../../ooxml/index.ts";
import { clamp } from "../../../../shared/index.ts";
import type { GradientPath, GradientStop } from "../../model/index.ts";
import { fromDegrees, fromFraction, whole } from "../units.ts";
import { srgbClrXml } from "./color.ts";

export interface GradientPatch {
  /** The stops, which are written in this order. `pos` is from 0 to 1. */
  readonly stops: readonly GradientStop[];
  /** The direction of a linear gradient in 60000ths of a degree. */
  readonly angle?: number;
  readonly path?: GradientPath;
  /** The same as a "circle" path, except that an existing gradient keeps its path. */
  readonly radial?: boolean;
  /** The focus of a path gradient, as distances from each side. By default, it is in the centre. */
  readonly fillTo?: Sides;
}

const CENTRE = { l: 0.5, t: 0.5, r: 0.5, b: 0.5 };
const SHADES = ["a:lin", "a:path"];

/** The XML of the stops. The format requires at least two, so a single one is written twice. */
export function gsLstXml(stops: readonly GradientStop[]): string {
  const stopsXml = (stops.length === 1 ? [...stops, ...stops] : stops).map(({ pos, color }) =>
    xmlTag("a:gs", { pos: fromFraction(clamp(pos, 0, 1)) }, srgbClrXml(color)),
  );
  return `<a:gsLst>${stopsXml.join("")}</a:gsLst>`;
}

const FULL_TURN = fromDegrees(360);

/** The XML of a linear gradient's direction. The format only allows angles from 0 to below a full turn. */
export function linearShadeXml(angle = 0, scaled = "1"): string {
  return xmlTag("a:lin", { ang: ((whole(angle) % FULL_TURN) + FULL_TURN) % FULL_TURN, scaled });
}

export function gradPathKind(patch: GradientPatch): GradientPath | undefined {
  return patch.path ?? (patch.radial ? "circle" : undefined);
}

function gradPathXml(path: GradientPath, { l, t, r, b }: Sides = CENTRE): string {
  const edges = { l: fromFraction(l), t: fromFraction(t), r: fromFraction(r), b: fromFraction(b) };
  return xmlTag("a:path", { path }, xmlTag("a:fillToRect", edges));
}

function shadeXml(patch: GradientPatch): string {
  const kind = gradPathKind(patch);
  return kind ? gradPathXml(kind, patch.fillTo) : linearShadeXml(patch.angle);
}

export function gradFillXml(patch: GradientPatch): string {
  return xmlTag("a:gradFill", { rotWithShape: 1 }, gsLstXml(patch.stops) + shadeXml(patch));
}

/** Changes the direction of a gradient. If it was of another kind, the old one is removed. */
function patchShade(shade: string, patch: GradientPatch): string {
  const isPath = shade.startsWith("<a:path");
  if (!gradPathKind(patch)) return isPath ? "" : linearShadeXml(patch.angle, getAttr(shade, "scaled"));
  if (!isPath) return "";
  const unchanged = !patch.fillTo && (!patch.path || patch.path === getAttr(shade, "path"));
  return unchanged ? shade : shadeXml(patch);
}

/**
 * Changes the stops and the direction. The attributes, the tile rectangle and the extensions of the gradient are kept.
 */
export function patchGradFillXml(gradFill: string, patch: GradientPatch): string {
  if (!ownChild(gradFill, ["a:gsLst"])) return gradFillXml(patch);
  const withStops = rewriteChildren(gradFill, ["a:gsLst"], () => gsLstXml(patch.stops));
  const patched = rewriteChildren(withStops, SHADES, (shade) => patchShade(shade, patch));
  return ownChild(patched, SHADES) ? patched : insertChildAfter(patched, ["a:gsLst"], shadeXml(patch));
}
