/** Shadow, glow, reflection and soft edges of the selected shapes and pictures. */
import type { Effects } from "../../../pptx-runtime/contract/index.ts";
import { compact, EMU_PER_PT } from "../../../shared/index.ts";
import { api } from "../editor/index.ts";
import { pxToEmu } from "./lengths.ts";
import { type ShadowPreset, shadowFromPreset } from "./shadows.ts";
import { editTargets, type Formattable, isFormattable, isPicture, withOwnPlace } from "./targets.ts";

const DEFAULT_GLOW = { color: "#4472C466", radius: 8 * EMU_PER_PT };
const DEFAULT_REFLECTION = { blurRad: EMU_PER_PT / 2, startA: 0.5, endPos: 0.35, dist: 0 };

/** The effects of an element, in the form in which they are sent. */
export function effectsOf(node: Formattable): Effects {
  const { shadow, glow, reflection } = node;
  return compact({
    shadow:
      shadow &&
      compact({
        color: shadow.color,
        blurRad: pxToEmu(shadow.blurPx),
        dist: pxToEmu(shadow.distPx),
        dirDeg: shadow.dirDeg,
        inner: shadow.inner,
        sx: shadow.scaleX,
        sy: shadow.scaleY,
        kxDeg: shadow.skewXDeg,
        kyDeg: shadow.skewYDeg,
        algn: shadow.algn,
      }),
    glow: glow && { color: glow.color, radius: pxToEmu(glow.blurPx) },
    reflection: reflection && {
      blurRad: pxToEmu(reflection.blurPx),
      startA: reflection.startAlpha,
      endPos: reflection.endPos,
      dist: pxToEmu(reflection.distPx),
    },
    softEdge: isPicture(node) && node.softEdgePx ? pxToEmu(node.softEdgePx) : undefined,
  });
}

/** Changes the effects of the selected elements. Those that `change` doesn't name stay as they are. */
export function changeEffects(change: (before: Effects) => Effects): Promise<void> {
  return editTargets(
    isFormattable,
    withOwnPlace((address, node) => api.setEffects({ ...address, effects: change(effectsOf(node)) })),
  );
}

export function applyShadowPreset(preset: ShadowPreset | undefined): Promise<void> {
  return changeEffects(({ shadow }) => ({ shadow: preset ? shadowFromPreset(preset, shadow?.color) : null }));
}

export function setGlowRadius(points: number): Promise<void> {
  const radius = points * EMU_PER_PT;
  return changeEffects(({ glow }) => ({ glow: radius > 0 ? { ...(glow ?? DEFAULT_GLOW), radius } : null }));
}

/** Sets how much of the element's height is mirrored. The share is `endPos` in the file. */
export function setReflectionSize(endPos: number): Promise<void> {
  return changeEffects(({ reflection }) => ({
    reflection: endPos > 0 ? { ...(reflection ?? DEFAULT_REFLECTION), endPos } : null,
  }));
}

export function setSoftEdge(points: number): Promise<void> {
  const effects = { softEdge: points * EMU_PER_PT || null };
  return editTargets(isPicture, (address) => api.setEffects({ ...address, effects }));
}

export function setPictureTransparency(percent: number): Promise<void> {
  return editTargets(isPicture, (address) => api.editPictureOpacity({ ...address, opacity: 1 - percent / 100 }));
}
