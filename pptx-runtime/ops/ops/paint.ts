/** The ops that fill a shape, with a colour, a gradient or an image, and draw its outline. */
import { z } from "zod";
import { compact, isRecord } from "../../../shared/index.ts";
import {
  editGroupChildStroke,
  fromDegrees,
  type ImageSource,
  type OpenedPptx,
  reparseElement,
  setElementFill,
  setElementImageFill,
  strokePatchToModel,
} from "../../file/index.ts";
import { fourSides, imageSourceOf, isFiniteNumber, isNonEmptyList, readField } from "../fields.ts";
import { elementSent, GuidedError, needs, refusal } from "../guided-error.ts";
import { defineOp, type OpContext, type OpRecord, targetOf } from "../op.ts";
import { DEGREES, FACTOR } from "../ranges.ts";
import {
  type ChildTarget,
  childOf,
  type ElementTarget,
  groupIdOf,
  resolveElementOrChild,
  targetId,
  topLevelOf,
} from "../targets.ts";
import { readBeforeFormat, rereadFormatted } from "./reread.ts";

const STOPS = z.array(z.object({ pos: z.number(), color: z.string() }));

export const GRADIENT = z.object({
  stops: STOPS.min(1),
  angle: z.number().optional(),
  radial: z.boolean().optional(),
  path: z.enum(["circle", "rect", "shape"]).optional(),
  fillTo: fourSides(FACTOR).optional(),
});

/** The editing page sends the angle in degrees, and may send no stops for a line in a single colour. */
const LINE_GRADIENT = z
  .object({ stops: STOPS, angle: z.number().optional(), angleDeg: DEGREES.optional() })
  .transform(({ stops, angle, angleDeg }) =>
    stops.length > 0 ? compact({ stops, angle: angle ?? fromDegrees(angleDeg) }) : undefined,
  );

const PRESET_DASHES = "solid dot dash lgDash dashDot lgDashDot lgDashDotDot sysDash sysDot sysDashDot sysDashDotDot";

export const STROKE = z
  .object({
    color: z.string(),
    widthEmu: z.number(),
    dash: z.enum([...PRESET_DASHES.split(" "), ""]).optional(),
    cap: z.enum(["flat", "rnd", "sq"]).optional(),
    join: z.enum(["round", "bevel", "miter"]).optional(),
    compound: z.enum(["sng", "dbl", "thickThin", "thinThick", "tri"]).optional(),
    gradient: LINE_GRADIENT.optional(),
  })
  .nullable();

const setFillOp = defineOp({
  scope: "slide",
  leavesUnread: true,
  setsColors: true,
  validate(op, ctx) {
    const target = resolveElementOrChild(ctx, op, { types: ["text", "shape"], allowPart: true });
    readBeforeFormat(ctx, target);
    return { fill: typeof op.fill === "string" ? op.fill : readField(op, "fill", GRADIENT), target };
  },
  apply({ fill, target }, ctx, op) {
    const { opened } = ctx;
    if ("el" in target) {
      const { slide, el } = target;
      const before = el.fill;
      if (!setElementFill(opened, slide, el.id, fill)) throw refusal(op, `${elementSent(op)} does not support fill`);
      return { before, after: fill };
    }
    const { slide, group, childId } = target;
    if (!childOf(target)) throw refusal(op, `no child "${childId}" in group "${group.id}"`);
    if (!setElementFill(opened, slide, childId, fill, { groupId: group.id }))
      throw refusal(op, "the child does not support fill");
    rereadFormatted(ctx, target);
    return { after: fill };
  },
});

const setStrokeOp = defineOp({
  scope: "slide",
  setsColors: true,
  validate(op, ctx) {
    if (isRecord(op.stroke) && !(isFiniteNumber(op.stroke.widthEmu) && op.stroke.widthEmu >= 0)) {
      throw refusal(
        op,
        "stroke.widthEmu is required and must be a finite non-negative number in EMU (12700 = 1pt); use stroke:null to remove the outline",
      );
    }
    return {
      stroke: readField(op, "stroke", STROKE),
      target: resolveElementOrChild(ctx, op, { types: ["text", "shape", "picture"], allowPart: true }),
    };
  },
  apply({ stroke, target }, { opened }, op) {
    if ("group" in target) {
      const { slide, group, childId } = target;
      if (!editGroupChildStroke(slide, group.id, childId, stroke))
        throw refusal(op, `no child "${childId}" in group "${group.id}", or it does not support strokes`);
      if (stroke) rereadStroke(opened, target);
      return { after: stroke };
    }
    const { el } = target;
    const before = el.stroke;
    // Without a dash in the op, a top-level element loses its preset dash, unlike a group's child.
    const dash = stroke?.dash ?? (before?.customDash ? undefined : "solid");
    if (stroke) el.stroke = strokePatchToModel(compact({ ...stroke, dash }), before);
    else delete el.stroke;
    el.dirtyStroke = true;
    if (stroke && !before && target.index >= 0) rereadStroke(opened, target);
    return { before, after: stroke };
  },
});

/**
 * Reads a line again that was switched off. Its arrowheads and join are still in the XML, and become visible with the
 * line.
 */
function rereadStroke(opened: OpenedPptx, target: ElementTarget | ChildTarget): void {
  const element = "el" in target ? target.el : childOf(target);
  const top = reparseElement(opened, target.slide, topLevelOf(target));
  const fresh = top?.type === "group" ? top.children.find(({ nvId }) => nvId === element?.nvId) : top;
  if (element && fresh && "stroke" in fresh) Object.assign(element, { stroke: fresh.stroke });
}

const setImageFillOp = defineOp({
  scope: "slide",
  validate(op, ctx) {
    const source = imageSourceOf(op.source);
    if (!source) throw needs(op, '"source": {bytes, ext} or {mediaPath} of an already-landed image');
    return { source, target: resolveElementOrChild(ctx, op) };
  },
  apply: ({ source, target }, { opened }, op) => ({ after: { mediaPath: fillWithImage(op, opened, target, source) } }),
});

const setImageFillBatchOp = defineOp({
  scope: "slide",
  validate(op, ctx) {
    const source = imageSourceOf(op.source);
    if (!source || !("bytes" in source)) throw needs(op, "source {bytes, ext}");
    if (!isNonEmptyList(op.targets)) throw needs(op, "one or more targets");
    return { source, targets: op.targets.map((target) => resolveListed(ctx, op, target)) };
  },
  apply({ source, targets }, { opened }, op) {
    let mediaPath: string | undefined;
    for (const target of targets) mediaPath = fillWithImage(op, opened, target, mediaPath ? { mediaPath } : source);
    return { after: { mediaPath, changed: targets.map(targetId) } };
  },
});

function resolveListed(ctx: OpContext, op: OpRecord, listed: unknown): ElementTarget | ChildTarget {
  if (!isRecord(listed)) throw new GuidedError(`op "${op.op}" contains an invalid target.`);
  const { slide, part } = targetOf(op);
  return resolveElementOrChild(ctx, { op: op.op, target: { slide, part, el: listed.sourceId }, group: listed.groupId });
}

/** Fills a shape with an image. Returns the path of the image's part. */
function fillWithImage(
  op: OpRecord,
  opened: OpenedPptx,
  target: ElementTarget | ChildTarget,
  source: ImageSource,
): string {
  const options = { groupId: groupIdOf(target), tile: op.tile === true };
  const mediaPath = setElementImageFill(opened, target.slide, targetId(target), source, options);
  if (!mediaPath) throw refusal(op, `${elementSent(op)} does not support a picture fill`);
  return mediaPath;
}

export const PAINT_OPS = {
  setFill: setFillOp,
  setStroke: setStrokeOp,
  setImageFill: setImageFillOp,
  setImageFillBatch: setImageFillBatchOp,
};
