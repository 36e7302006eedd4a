/** Changes the shadow, glow, reflection and soft edge of a shape or a picture. */

import {
  findStartTag,
  getAttr,
  insertChildBefore,
  ownChild,
  ownChildren,
  replaceSpan,
  rootSpan,
  sliceSpan,
  xmlTag,
} from "../../../../ooxml/index.ts";
import { clamp, compact } from "../../../../shared/index.ts";
import { foldElement } from "../../document/index.ts";
import {
  elementById,
  type GlowModel,
  isShapeOrPicture,
  type ReflectionModel,
  type ShadowModel,
  type SlideModel,
} from "../../model/index.ts";
import { fromDegrees, fromFraction, srgbClrXml } from "../../patch/index.ts";
import { rewriteFirst } from "../rewrite.ts";

/** The changes to effects. Missing ones stay as they are, and null removes one. */
export interface EffectsPatch {
  readonly shadow?: ShadowModel | null;
  readonly glow?: GlowModel | null;
  readonly reflection?: ReflectionModel | null;
  /** The radius in EMU. */
  readonly softEdge?: number | null;
}

const EFFECT_ORDER = [
  "a:blur",
  "a:fillOverlay",
  "a:glow",
  "a:innerShdw",
  "a:outerShdw",
  "a:prstShdw",
  "a:reflection",
  "a:softEdge",
];
const AFTER_EFFECTS = ["a:scene3d", "a:sp3d", "a:extLst"];

/** Changes the effects. An invalid colour throws before anything changes. Effects that aren't in the model are kept. */
export function setElementEffects(slide: SlideModel, elementId: string, patch: EffectsPatch): boolean {
  const element = elementById(slide, elementId);
  if (!isShapeOrPicture(element)) return false;
  const effects = normalEffects(patch);
  const write = (xml: string) => {
    const themed = usesThemeEffects(xml) ? { shadow: element.shadow, glow: element.glow } : undefined;
    return rewriteFirst(xml, "p:spPr", (spPr) => patchEffects(spPr, effects, themed));
  };
  if (!foldElement(slide, element, write)) return false;
  for (const name of ["shadow", "glow", "reflection", "softEdge"] as const) {
    if (effects[name] === null) delete element[name];
    else if (effects[name] !== undefined) Object.assign(element, { [name]: effects[name] });
  }
  return true;
}

function wholeLength(emu: number): number {
  return Math.max(0, Math.round(emu));
}

/** The effects as they are written and stored in the model: limited to valid values, and without defaults. */
function normalEffects({ shadow, glow, reflection, softEdge }: EffectsPatch): EffectsPatch {
  return {
    shadow: shadow && normalShadow(shadow),
    glow: glow && { color: glow.color, radius: wholeLength(glow.radius) },
    reflection: reflection && {
      blurRad: wholeLength(reflection.blurRad),
      startA: clamp(reflection.startA, 0, 1),
      endPos: clamp(reflection.endPos, 0, 1),
      dist: wholeLength(reflection.dist),
    },
    softEdge: softEdge && wholeLength(softEdge),
  };
}

function normalShadow({ color, blurRad, dist, dirDeg, inner, sx, sy, kxDeg, kyDeg, algn }: ShadowModel): ShadowModel {
  const common = {
    color,
    blurRad: wholeLength(blurRad),
    dist: wholeLength(dist),
    dirDeg: ((dirDeg % 360) + 360) % 360,
  };
  if (inner) return { ...common, inner: true };
  return compact({
    ...common,
    sx: sx === 1 ? undefined : sx,
    sy: sy === 1 ? undefined : sy,
    kxDeg: kxDeg || undefined,
    kyDeg: kyDeg || undefined,
    algn: algn || undefined,
  });
}

function usesThemeEffects(xml: string): boolean {
  const reference = findStartTag(xml, "a:effectRef");
  return reference !== undefined && Number(getAttr(xml, "idx", reference.start)) > 0;
}

/**
 * Changes the list of effects. An element's own list replaces all effects of the theme. So a new list includes the
 * visible ones (`themed`), and an empty list must be kept, since the theme's effects would be visible again without it.
 */
function patchEffects(spPr: string, effects: EffectsPatch, themed: EffectsPatch | undefined): string | null {
  if (rootSpan(spPr)?.selfClosing) return null;
  const existing = ownChild(spPr, ["a:effectLst"]);
  const oldList = existing ? sliceSpan(spPr, existing) : effectLstXml("", normalEffects(themed ?? {}));
  const list = effectLstXml(oldList, effects) || (themed ? "<a:effectLst/>" : "");
  // The schema doesn't allow both a list and a graph of effects.
  const replaced = existing ?? (list ? ownChild(spPr, ["a:effectDag"]) : undefined);
  return replaced ? replaceSpan(spPr, replaced, list) : insertChildBefore(spPr, AFTER_EFFECTS, list);
}

/** The XML of a shape's effects. Empty if none remains. */
function effectLstXml(oldList: string, { shadow, glow, reflection, softEdge }: EffectsPatch): string {
  const entries = new Map(ownChildren(oldList).map((span) => [span.name, sliceSpan(oldList, span)]));
  if (shadow !== undefined) {
    entries.set("a:innerShdw", shadow?.inner ? shadowXml(shadow) : "");
    entries.set("a:outerShdw", shadow && !shadow.inner ? shadowXml(shadow) : "");
  }
  if (glow !== undefined)
    entries.set("a:glow", glow ? xmlTag("a:glow", { rad: glow.radius }, srgbClrXml(glow.color)) : "");
  if (reflection !== undefined) entries.set("a:reflection", reflection ? reflectionXml(reflection) : "");
  if (softEdge !== undefined)
    entries.set("a:softEdge", softEdge === null ? "" : xmlTag("a:softEdge", { rad: softEdge }));
  const names = new Set([...EFFECT_ORDER, ...entries.keys()]);
  const content = Array.from(names, (name) => entries.get(name) ?? "").join("");
  return content && xmlTag("a:effectLst", {}, content);
}

function shadowXml({ color, blurRad, dist, dirDeg, inner, sx, sy, kxDeg, kyDeg, algn }: ShadowModel): string {
  const common = { blurRad: blurRad || undefined, dist: dist || undefined, dir: fromDegrees(dirDeg) };
  if (inner) return xmlTag("a:innerShdw", common, srgbClrXml(color));
  const distortion = { sx: fromFraction(sx), sy: fromFraction(sy), kx: fromDegrees(kxDeg), ky: fromDegrees(kyDeg) };
  return xmlTag("a:outerShdw", { ...common, ...distortion, algn, rotWithShape: 0 }, srgbClrXml(color));
}

function reflectionXml({ blurRad, startA, endPos, dist }: ReflectionModel): string {
  return xmlTag("a:reflection", {
    blurRad: blurRad || undefined,
    stA: fromFraction(startA),
    endA: 300,
    endPos: fromFraction(endPos),
    dist: dist || undefined,
    dir: fromDegrees(90),
    sy: fromFraction(-1),
    algn: "bl",
    rotWithShape: 0,
  });
}
