import { compact, RADIANS_PER_DEGREE } from "../../../shared/index.ts";
import type { GlowModel, ReflectionModel, ShadowModel } from "../../file/index.ts";
import type { RenderGlow, RenderReflection, RenderShadow } from "./styles.ts";
import { emuToPx, type Viewport } from "./viewport.ts";

type Scaled = Pick<Viewport, "scale">;

export function resolveShadow(shadow: ShadowModel | undefined, { scale }: Scaled): RenderShadow | undefined {
  if (!shadow) return undefined;
  const { color, dirDeg, algn } = shadow;
  const distPx = emuToPx(shadow.dist, scale);
  return compact<RenderShadow>({
    color,
    blurPx: emuToPx(shadow.blurRad, scale),
    offsetX: Math.cos(dirDeg * RADIANS_PER_DEGREE) * distPx,
    offsetY: Math.sin(dirDeg * RADIANS_PER_DEGREE) * distPx,
    distPx,
    dirDeg,
    inner: shadow.inner || undefined,
    scaleX: shadow.sx,
    scaleY: shadow.sy,
    skewXDeg: shadow.kxDeg || undefined,
    skewYDeg: shadow.kyDeg || undefined,
    algn,
  });
}

export function resolveGlow(glow: GlowModel | undefined, { scale }: Scaled): RenderGlow | undefined {
  return glow && { color: glow.color, blurPx: emuToPx(glow.radius, scale) };
}

export function resolveReflection(
  reflection: ReflectionModel | undefined,
  { scale }: Scaled,
): RenderReflection | undefined {
  if (!reflection) return undefined;
  const { blurRad, startA, endPos, dist } = reflection;
  return { blurPx: emuToPx(blurRad, scale), startAlpha: startA, endPos, distPx: emuToPx(dist, scale) };
}
