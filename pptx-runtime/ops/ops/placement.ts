/**
 * The ops that move, resize, rotate and flip elements. Connectors that are attached to a top-level element follow it.
 */
import { ANGLE_UNITS_PER_DEGREE, compact, isOneOf, isRecord, ownGrowth } from "../../../shared/index.ts";
import {
  type ConnectionEnd,
  connectorTransform,
  type ElementTransform,
  type EmuRect,
  editGroupChildTransform,
  elementSpid,
  followSides,
  fromDegrees,
  type GroupElement,
  groupChildSpace,
  isShapeElement,
  resizeTable,
  type SlideElement,
  type SlideModel,
  setElementConnection,
  updateConnectorsForMoved,
} from "../../file/index.ts";
import { emuRect, isFiniteNumber, isNonEmptyList, readField, withinFormat } from "../fields.ts";
import { needs, refusal } from "../guided-error.ts";
import { defineOp, type OpRecord } from "../op.ts";
import { DEGREES } from "../ranges.ts";
import {
  type ChildTarget,
  childOf,
  type ElementTarget,
  findElementByRef,
  hoistTargetGroup,
  resolveElement,
  resolveElementOrChild,
  resolveGroup,
  resolveGroupChildId,
  resolveSlide,
} from "../targets.ts";

/** Gives a top-level element a new frame, and lets its connectors follow. */
function placeElement({ slide, el }: ElementTarget, frame: Partial<ElementTransform>): void {
  el.transform = { ...el.transform, ...frame };
  el.dirtyTransform = true;
  updateConnectorsForMoved(slide, [el.id]);
}

/** Moves an element, which keeps its rotation. `box` is in the slide's coordinates, even for a group's child. */
export function moveOnSlide(op: OpRecord, target: ElementTarget | ChildTarget, box: EmuRect): void {
  if ("el" in target) {
    placeElement(target, { offset: box });
    return;
  }
  const rotDeg = (childOf(target)?.transform.rot ?? 0) / ANGLE_UNITS_PER_DEGREE;
  placeChild(op, target, inChildSpace(target.group, box, rotDeg), rotDeg);
}

const setTransformOp = defineOp({
  scope: "slide",
  validate(op, ctx) {
    const absolute = hoistTargetGroup(op) && op.absBox !== undefined;
    return {
      absolute,
      box: emuRect(op, absolute ? "absBox" : "box"),
      // The frame is replaced as a whole, so an op without a rotation removes it.
      rotDeg: isFiniteNumber(op.rotDeg) ? readField(op, "rotDeg", DEGREES) : 0,
      target: resolveElementOrChild(ctx, op, { allowPart: true }),
    };
  },
  apply({ absolute, box, rotDeg, target }, _ctx, op) {
    const after = { ...box, rotDeg };
    if ("group" in target) {
      if (absolute && !childOf(target)) throw refusal(op, `no child "${target.childId}" in group "${target.group.id}"`);
      placeChild(op, target, absolute ? inChildSpace(target.group, box, rotDeg) : box, rotDeg);
      return { after };
    }
    const { slide, el } = target;
    const before = { ...el.transform.offset, rot: el.transform.rot };
    const gridResized = op.resizeTableGrid === true && resizeTable(slide, el.id, box.cx, box.cy);
    const { cx, cy } = gridResized ? el.transform.offset : box;
    placeElement(target, { offset: { ...box, cx, cy }, rot: fromDegrees(rotDeg) });
    return { before, after };
  },
});

function placeChild(op: OpRecord, { slide, group, childId }: ChildTarget, box: EmuRect, rotDeg: number): void {
  if (!editGroupChildTransform(slide, group.id, childId, box, rotDeg))
    throw refusal(op, `the child slice for "${childId}" could not be located inside group "${group.id}"`);
}

/**
 * Converts a box to the coordinates of a group, without its rotation. If the group has no extent along an axis, that
 * axis isn't scaled.
 */
function inChildSpace(group: GroupElement, box: EmuRect, rotDeg: number): EmuRect {
  const { offset } = group.transform;
  const space = groupChildSpace(group);
  const [scaleX, scaleY] = [space.scaleX || 1, space.scaleY || 1];
  const [growthW, growthH] = ownGrowth(rotDeg, scaleX, scaleY);
  const [cx, cy] = [box.cx / growthW, box.cy / growthH];
  return {
    x: Math.round((box.x + box.cx / 2 - offset.x) / scaleX - cx / 2) + space.x,
    y: Math.round((box.y + box.cy / 2 - offset.y) / scaleY - cy / 2) + space.y,
    cx: Math.round(cx),
    cy: Math.round(cy),
  };
}

const LOOSE_NOTICE =
  'The line was placed, but not attached: it is a shape. Only a line that is added with kind "line", "lineArrow", "lineBent" or "lineCurved" can be attached.';

const setConnectorEndpointsOp = defineOp({
  scope: "slide",
  validate(op, ctx) {
    const { slide, el } = resolveElement(ctx, op);
    return {
      slide,
      el,
      p1: point(op, "p1"),
      p2: point(op, "p2"),
      start: glue(op, "start", slide),
      end: glue(op, "end", slide),
    };
  },
  apply({ slide, el, p1, p2, start, end }) {
    const before = { ...el.transform.offset };
    el.transform = connectorTransform(p1, p2);
    el.dirtyTransform = true;
    // A line that is drawn as a shape can't be attached to anything, and only gets the new frame.
    const isLoose = (start !== undefined || end !== undefined) && !setElementConnection(slide, el.id, { start, end });
    if (isShapeElement(el)) followSides(slide, el);
    return compact({ before, after: { p1, p2 }, notice: isLoose && (start || end) ? LOOSE_NOTICE : undefined });
  },
});

function point(op: OpRecord, field: string): { x: number; y: number } {
  const value = op[field];
  if (isRecord(value) && isFiniteNumber(value.x) && isFiniteNumber(value.y))
    return { x: withinFormat(op, `${field}.x`, value.x), y: withinFormat(op, `${field}.y`, value.y) };
  throw needs(op, `"${field}": an EMU point {x, y}`);
}

/** The connection of a line's end. Undefined to keep it, and null to remove it. */
function glue(op: OpRecord, field: string, slide: SlideModel): ConnectionEnd | null | undefined {
  const value = op[field];
  if (value === undefined || value === null) return value;
  const { targetId, idx }: Record<string, unknown> = isRecord(value) ? value : {};
  const shape = typeof targetId === "string" && findElementByRef(slide, targetId);
  if (!shape || !isFiniteNumber(idx) || !Number.isSafeInteger(idx) || idx < 0)
    throw refusal(op, `${field} must reference an existing shape and non-negative connection index`);
  const id = elementSpid(shape);
  return id === null ? null : { id, idx: withinFormat(op, `${field}.idx`, idx) };
}

const flipElementsOp = defineOp({
  scope: "slide",
  validate(op, ctx) {
    const page = resolveSlide(ctx, op);
    if (!isNonEmptyList(op.els)) throw needs(op, '"els": a non-empty element id array');
    if (!isOneOf(op.axis, ["h", "v"])) throw needs(op, '"axis": "h" or "v"');
    const group = hoistTargetGroup(op) ? resolveGroup(op, page) : undefined;
    const find = (ref: string) =>
      group ? childOf({ ...page, group, childId: resolveGroupChildId(group, ref) }) : findElementByRef(page.slide, ref);
    const elements = new Set<SlideElement>(op.els.flatMap((ref) => find(String(ref)) ?? []));
    if (elements.size === 0) throw refusal(op, `none of [${op.els.join(", ")}] are flippable on slide ${page.index}`);
    return { page, group, elements, flag: op.axis === "h" ? ("flipH" as const) : ("flipV" as const) };
  },
  apply({ page, group, elements, flag }, _ctx, op) {
    for (const el of elements) {
      // An element is flipped and rotated about its centre, so its box doesn't change.
      el.transform = { ...el.transform, [flag]: !el.transform[flag] };
      const { offset, rot } = el.transform;
      if (group) placeChild(op, { ...page, group, childId: el.id }, offset, rot / ANGLE_UNITS_PER_DEGREE);
      else el.dirtyTransform = true;
    }
    const ids = Array.from(elements, ({ id }) => id);
    if (!group) updateConnectorsForMoved(page.slide, ids);
    return { after: { flipped: ids.length } };
  },
});

export const PLACEMENT_OPS = {
  setTransform: setTransformOp,
  setConnectorEndpoints: setConnectorEndpointsOp,
  flipElements: flipElementsOp,
};
