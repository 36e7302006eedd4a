/** Glow, shadow and reflection of a run that is written from the model. */

import { xmlTag } from "../../../../ooxml/index.ts";
import type { GlowModel, RunModel, ShadowModel } from "../../model/index.ts";
import { srgbClrXml } from "../paint/color.ts";
import { fromDegrees, fromFraction, whole } from "../units.ts";

function effectLength(emu: number): number {
  return Math.max(0, whole(emu));
}

function glowXml({ radius, color }: GlowModel): string {
  return xmlTag("a:glow", { rad: effectLength(radius) }, srgbClrXml(color));
}

function shadowXml(shadow: ShadowModel): string {
  const { blurRad, dist, dirDeg, sx, sy, kxDeg, kyDeg } = shadow;
  const color = srgbClrXml(shadow.color);
  const cast = {
    blurRad: blurRad ? effectLength(blurRad) : undefined,
    dist: dist ? effectLength(dist) : undefined,
    dir: fromDegrees(((dirDeg % 360) + 360) % 360),
  };
  if (shadow.inner) return xmlTag("a:innerShdw", cast, color);
  const perspective = {
    sx: sx === 1 ? undefined : fromFraction(sx),
    sy: sy === 1 ? undefined : fromFraction(sy),
    kx: fromDegrees(kxDeg || undefined),
    ky: fromDegrees(kyDeg || undefined),
    algn: shadow.algn || undefined,
  };
  return xmlTag("a:outerShdw", { ...cast, ...perspective, rotWithShape: 0 }, color);
}

export function runEffectLstXml({ glow, shadow, reflection }: RunModel): string {
  const effects =
    (glow ? glowXml(glow) : "") + (shadow ? shadowXml(shadow) : "") + (reflection ? "<a:reflection/>" : "");
  return effects && xmlTag("a:effectLst", {}, effects);
}
