/** Reads the effects and the 3D scene of an element's properties. An effect without a valid colour is ignored. */

import {
  type ColorContext,
  degreesAttr,
  fractionAttr,
  resolveColor,
  statedAttr,
} from "../../../../ooxml/drawing/portable.ts";
import type { XmlElement } from "../../../../ooxml/index.ts";
import { compact } from "../../../../shared/index.ts";
import type { GlowModel, ReflectionModel, Rotation3D, Scene3DModel, ShadowModel } from "../records/effects.ts";

export function parseGlow(spPr: XmlElement | undefined, ctx: ColorContext): GlowModel | undefined {
  const glow = spPr?.child("a:effectLst")?.child("a:glow");
  const color = resolveColor(glow, ctx);
  return glow && color ? { color, radius: glow.int("rad") ?? 0 } : undefined;
}

export function parseReflection(spPr: XmlElement | undefined): ReflectionModel | undefined {
  const reflection = spPr?.child("a:effectLst")?.child("a:reflection");
  if (!reflection?.hasContent) return undefined;
  return {
    blurRad: reflection.int("blurRad") ?? 0,
    startA: fractionAttr(reflection, "stA") ?? 1,
    endPos: fractionAttr(reflection, "endPos") ?? 1,
    dist: reflection.int("dist") ?? 0,
  };
}

/** Matches the preset shadows of old presentations that are an undistorted copy of the shape. */
const DROP_SHADOW = /^shdw(1|2|5|6|9|10|13|14|17|18)$/;

/** Reads the outer shadow, or else the inner one, or else a preset. */
export function parseShadow(spPr: XmlElement | undefined, ctx: ColorContext): ShadowModel | undefined {
  const effects = spPr?.child("a:effectLst");
  const preset = effects?.child("a:prstShdw");
  const shadow =
    effects?.child("a:outerShdw") ??
    effects?.child("a:innerShdw") ??
    (DROP_SHADOW.test(preset?.attr("prst") ?? "") ? preset : undefined);
  const plain = parsePlainShadow(shadow, ctx);
  if (!shadow || !plain) return undefined;
  const scale = (name: string) => (shadow.attr(name) === undefined ? undefined : (fractionAttr(shadow, name) ?? 1));
  return compact({
    ...plain,
    inner: shadow.name === "a:innerShdw" || undefined,
    sx: scale("sx"),
    sy: scale("sy"),
    kxDeg: degreesAttr(shadow, "kx") || undefined,
    kyDeg: degreesAttr(shadow, "ky") || undefined,
    algn: shadow.attr("algn"),
  });
}

/** The colour, blur, distance and direction of a shadow element. */
export function parsePlainShadow(shadow: XmlElement | undefined, ctx: ColorContext): ShadowModel | undefined {
  const color = resolveColor(shadow, ctx);
  if (!shadow || !color) return undefined;
  return {
    color,
    blurRad: shadow.int("blurRad") ?? 0,
    dist: shadow.int("dist") ?? 0,
    dirDeg: degreesAttr(shadow, "dir"),
  };
}

/** Reads a 3D scene. There is only one if a camera preset is named, whatever `a:sp3d` contains. */
export function parseScene3D(spPr: XmlElement | undefined, ctx: ColorContext): Scene3DModel | undefined {
  const scene = spPr?.child("a:scene3d");
  const camera = scene?.child("a:camera");
  const cameraPreset = camera?.attr("prst");
  if (!cameraPreset) return undefined;
  const light = scene?.child("a:lightRig");
  const body = spPr?.child("a:sp3d");
  return compact({
    cameraPreset,
    cameraRot: parseRotation(camera?.child("a:rot")),
    lightRig: light?.attr("rig") || undefined,
    lightDir: light?.attr("dir") || undefined,
    lightRot: parseRotation(light?.child("a:rot")),
    extrusionEmu: statedAttr(body, "extrusionH"),
    zEmu: statedAttr(body, "z"),
    extrusionColor: resolveColor(body?.child("a:extrusionClr"), ctx),
    material: body?.attr("prstMaterial") || undefined,
  });
}

function parseRotation(rot: XmlElement | undefined): Rotation3D | undefined {
  if (!rot?.hasContent) return undefined;
  return { lat: rot.int("lat") ?? 0, lon: rot.int("lon") ?? 0, rev: rot.int("rev") ?? 0 };
}
