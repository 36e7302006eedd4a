/** Changes a shape's outline: a preset, its adjust values, or a freeform. */

import type { AdjustValues, CustomGeometryModel } from "../../../../ooxml/drawing/portable.ts";
import { insertAt, insertChildAfter, ownChild, removeChildren, replaceSpan, xmlTag } from "../../../../ooxml/index.ts";
import type { SlideModel } from "../../model/index.ts";
import { customGeometryXml, GEOMETRY_TAGS, presetGeometryXml } from "../../patch/index.ts";
import { rewriteFirst } from "../rewrite.ts";
import { findShapeTarget, type ShapeTarget } from "./shape-target.ts";

/** Matches the names of presets and of their adjust values. */
const PLAIN_NAME = /^[A-Za-z0-9]+$/;

/** Sets a preset. Its name isn't checked against the list of presets. */
export function setShapePresetGeometry(slide: SlideModel, elementId: string, preset: string): boolean {
  return setPreset(findShapeTarget(slide, elementId), preset);
}

export function setGroupChildShapePresetGeometry(
  slide: SlideModel,
  groupId: string,
  childId: string,
  preset: string,
): boolean {
  return setPreset(findShapeTarget(slide, childId, groupId), preset);
}

/** Sets adjust values. Missing ones get the preset's defaults. Returns false for a shape without a preset. */
export function setShapeAdjustValues(slide: SlideModel, elementId: string, adjust: AdjustValues): boolean {
  return setAdjust(findShapeTarget(slide, elementId), adjust);
}

export function setGroupChildShapeAdjustValues(
  slide: SlideModel,
  groupId: string,
  childId: string,
  adjust: AdjustValues,
): boolean {
  return setAdjust(findShapeTarget(slide, childId, groupId), adjust);
}

/** Sets a freeform. Invalid paths throw, even if there is no such shape. */
export function setShapeCustomGeometry(slide: SlideModel, elementId: string, paths: CustomGeometryModel): boolean {
  const geometry = customGeometryXml(paths);
  const target = findShapeTarget(slide, elementId);
  if (!target?.rewrite((xml) => swapGeometryFragment(xml, geometry))) return false;
  target.shape.customGeometry = { ...paths };
  delete target.shape.presetGeometry;
  delete target.shape.adjust;
  return true;
}

function setPreset(target: ShapeTarget | undefined, preset: string): boolean {
  if (!PLAIN_NAME.test(preset)) return false;
  if (!target?.rewrite((xml) => swapGeometryFragment(xml, presetGeometryXml(preset)))) return false;
  target.shape.presetGeometry = preset;
  delete target.shape.adjust;
  delete target.shape.customGeometry;
  return true;
}

function setAdjust(target: ShapeTarget | undefined, adjust: AdjustValues): boolean {
  if (!validAdjust(adjust) || !target?.rewrite((xml) => swapAvLstXml(xml, adjust))) return false;
  target.shape.adjust = { ...adjust };
  return true;
}

function validAdjust(adjust: AdjustValues): boolean {
  const guides = Object.entries(adjust);
  return guides.length > 0 && guides.every(([name, value]) => PLAIN_NAME.test(name) && Number.isFinite(value));
}

function avLstXml(adjust: AdjustValues): string {
  const guides = Object.entries(adjust).map(([name, value]) =>
    xmlTag("a:gd", { name, fmla: `val ${Math.round(value)}` }),
  );
  return xmlTag("a:avLst", {}, guides.join(""));
}

function swapAvLstXml(xml: string, adjust: AdjustValues): string | null {
  return rewriteFirst(xml, "a:prstGeom", (geometry) =>
    insertChildAfter(removeChildren(geometry, ["a:avLst"]), [], avLstXml(adjust)),
  );
}

/**
 * Replaces the geometry. Null for a shape without geometry and transform, which is a placeholder that inherits both.
 */
function swapGeometryFragment(xml: string, geometry: string): string | null {
  return rewriteFirst(xml, "p:spPr", (spPr) => {
    const existing = ownChild(spPr, GEOMETRY_TAGS);
    if (existing) return replaceSpan(spPr, existing, geometry);
    const xfrm = ownChild(spPr, ["a:xfrm"]);
    return xfrm ? insertAt(spPr, xfrm.end, geometry) : null;
  });
}
