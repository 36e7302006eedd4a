/** The ops that change the outline of a shape: a preset, its adjust values, or a freeform. */
import { z } from "zod";
import { PRESET_SHAPE_NAMES } from "../../../ooxml/drawing/portable.ts";
import {
  isShapeElement,
  setGroupChildShapeAdjustValues,
  setGroupChildShapePresetGeometry,
  setShapeAdjustValues,
  setShapeCustomGeometry,
  setShapePresetGeometry,
} from "../../file/index.ts";
import { readCustomGeometry, readText, withinFormat } from "../fields.ts";
import { elementSent, GuidedError, needs, refusal } from "../guided-error.ts";
import { defineOp, type OpRecord } from "../op.ts";
import { type ChildTarget, type ElementTarget, resolveElement, resolveElementOrChild } from "../targets.ts";

const ADJUST_VALUES = z.record(z.string(), z.number()).refine((values) => Object.keys(values).length > 0);

export const GEOMETRY_OPS = {
  setCustomGeometry: defineOp({
    scope: "slide",
    buildsOnContent: true,
    validate(op, ctx) {
      const target = resolveElement(ctx, op);
      if (!isShapeElement(target.el)) throw new GuidedError("Freeform geometry requires a shape.");
      return { ...target, geometry: readCustomGeometry(op) };
    },
    apply({ slide, el, geometry }) {
      if (!setShapeCustomGeometry(slide, el.id, geometry)) throw new GuidedError("Cannot change this shape geometry.");
      return { after: geometry };
    },
  }),

  setShapeGeometry: defineOp({
    scope: "slide",
    validate: (op, ctx) => ({
      preset: readPreset(op),
      target: resolveElementOrChild(ctx, op),
    }),
    apply({ preset, target }, _ctx, op) {
      const changed =
        "el" in target
          ? setShapePresetGeometry(target.slide, target.el.id, preset)
          : setGroupChildShapePresetGeometry(target.slide, target.group.id, target.childId, preset);
      if (!changed) throw noPreset(op, target);
      return { after: preset };
    },
  }),

  setShapeAdjust: defineOp({
    scope: "slide",
    buildsOnContent: true,
    validate(op, ctx) {
      const adjust = ADJUST_VALUES.safeParse(op.adjust).data;
      if (!adjust) throw needs(op, '"adjust": a non-empty { gdName: number } map of avLst values');
      for (const [name, value] of Object.entries(adjust)) withinFormat(op, `adjust.${name}`, value);
      return { adjust, target: resolveElementOrChild(ctx, op) };
    },
    apply({ adjust, target }, _ctx, op) {
      const changed =
        "el" in target
          ? setShapeAdjustValues(target.slide, target.el.id, adjust)
          : setGroupChildShapeAdjustValues(target.slide, target.group.id, target.childId, adjust);
      if (!changed) throw noPreset(op, target);
      return { after: adjust };
    },
  }),
};

function readPreset(op: OpRecord): string {
  const preset = readText(op, "prst", '"prst": an OOXML preset geometry name');
  if (PRESET_SHAPE_NAMES.includes(preset)) return preset;
  throw refusal(op, `prst "${preset}" is not a preset geometry name (rect, roundRect, ellipse, …)`);
}

function noPreset(op: OpRecord, target: ElementTarget | ChildTarget): GuidedError {
  return "el" in target
    ? refusal(op, `${elementSent(op)} has no preset geometry`)
    : refusal(op, `no child "${target.childId}" in group "${target.group.id}", or it has no preset geometry`);
}
