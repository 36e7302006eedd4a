/** Finds the texts that an edit wrote, or whose frames it changed, and that it may have left unfit. */
import { isDeepStrictEqual } from "node:util";
import { ANGLE_UNITS_PER_DEGREE, compact, EMU_PER_PX } from "../../../../shared/index.ts";
import { turnedAbout } from "../../../analysis/index.ts";
import {
  type EmuRect,
  elementCNvPrId,
  elementDurableId,
  type GroupElement,
  isShapeElement,
  type ShapeElement,
  type SlideElement,
  type SlideModel,
} from "../../../file/index.ts";
import type { OpRecord } from "../../../ops/index.ts";
import type { PxRect, RenderBox, RenderSlide, ShapeRenderNode } from "../../../render/index.ts";
import { isShapeNode } from "../../../text-fit/portable.ts";
import { laysOutAlike } from "./layout-signature.ts";

const QUARTER_TURN = 90 * ANGLE_UNITS_PER_DEGREE;

export interface FittingText {
  readonly element: ShapeElement;
  /** The groups around the element, outermost first. */
  readonly groups: readonly GroupElement[];
  /** Whether the element existed before the edit, but the layout of its text was different. */
  readonly textChanged: boolean;
  readonly isNew: boolean;
  /** Whether the element existed before the edit, but in another size or in a group with another scale. */
  readonly isResized: boolean;
  /** The element before the edit, if it existed. */
  readonly before: ShapeElement | undefined;
}

/** Finds the drawn text of an element by its id. Its box is in the page's coordinates, even if it is in a group. */
export function textNode({ nodes }: Pick<RenderSlide, "nodes">, id: string): ShapeRenderNode | undefined {
  for (const node of nodes) {
    if (node.sourceId === id && isShapeNode(node)) return node;
    const found = node.type === "group" ? textNode({ nodes: node.children }, id) : undefined;
    if (found) return { ...found, box: { ...found.box, x: node.box.x + found.box.x, y: node.box.y + found.box.y } };
  }
  return undefined;
}

export function isPainted({ fill, stroke }: ShapeRenderNode): boolean {
  return fill.kind !== "none" || stroke !== undefined;
}

/** Tells whether a text has lines and not columns, and isn't in a nested group, which ops can't reach. */
export function isLevel({ element: { text }, groups }: FittingText): boolean {
  return !text?.vert && groups.length <= 1;
}

/** Tells whether the sides of a frame are parallel to the page's. */
export function isSquare(fitting: FittingText): boolean {
  const isTurned = ({ transform: { rot, flipH, flipV } }: GroupElement) => rot !== 0 || flipH || flipV;
  return isLevel(fitting) && fitting.element.transform.rot % QUARTER_TURN === 0 && !fitting.groups.some(isTurned);
}

export function isUpright(fitting: FittingText): boolean {
  return isSquare(fitting) && fitting.element.transform.rot === 0;
}

/** The fields of an element that are needed for an op. */
interface Placed<Element = SlideElement> {
  readonly element: Element;
  readonly groups?: readonly GroupElement[];
}

export function targetOf({ element, groups }: Placed, slide: number) {
  return compact({ slide, el: element.id, group: groups?.[0]?.id });
}

/** Builds the op that gives an element another frame, and keeps its rotation. */
export function framingOp(placed: Placed, slide: number, box: EmuRect): OpRecord {
  const rotDeg = placed.element.transform.rot / ANGLE_UNITS_PER_DEGREE;
  return { op: "setTransform", target: targetOf(placed, slide), box, rotDeg };
}

/**
 * Builds the op that moves or resizes a frame. `place` is in the direction of the text's lines. Sides that don't change
 * stay exactly the same, in a scaled group too.
 */
export function placingOp(
  shape: Placed<ShapeElement>,
  slideIndex: number,
  { scale }: RenderSlide,
  box: RenderBox,
  place: Partial<PxRect>,
): OpRecord {
  const { offset, rot } = shape.element.transform;
  // A frame without extent has no scale of its own.
  const unit = (emu: number, px: number) => (emu > 0 && px > 0 ? emu / px : EMU_PER_PX / scale);
  const [unitX, unitY] = [unit(offset.cx, box.w), unit(offset.cy, box.h)];
  const { w, h, ...own } = { ...box, ...place };
  const middle = turnedAbout({ x: own.x + w / 2, y: own.y + h / 2, w: 0, h: 0 }, box, box.rotationDeg);
  const [x, y] = rot === 0 ? [own.x, own.y] : [middle.x - w / 2, middle.y - h / 2];
  const moved = {
    x: offset.x + Math.round((x - box.x) * unitX),
    y: offset.y + Math.round((y - box.y) * unitY),
    cx: Math.round(w * unitX),
    cy: Math.round(h * unitY),
  };
  return framingOp(shape, slideIndex, moved);
}

/** Marks a key that two earlier elements share. No frame grows on such a guess. */
const AMBIGUOUS = "ambiguous";
type Previous = SlideElement | typeof AMBIGUOUS | undefined;

/** Collects a slide's texts in document order. `previous` is absent for a new slide. */
export function collectFittingTexts(slide: SlideModel, previous: SlideModel | undefined): FittingText[] {
  return textsAmong(slide.elements, previous?.elements ?? [], { groups: [], groupChanged: false, isRescaled: false });
}

/** The texts of a slide that aren't in `changed`. */
export function textsBeside({ elements }: SlideModel, changed: readonly FittingText[]): FittingText[] {
  const ids = new Set(changed.map(({ element }) => element.id));
  const textsIn = (element: SlideElement, groups: readonly GroupElement[]): FittingText[] => {
    if (element.type === "group") return element.children.flatMap((child) => textsIn(child, [...groups, element]));
    if (!isShapeElement(element) || !element.text || ids.has(element.id)) return [];
    return [{ element, groups, textChanged: false, isNew: false, isResized: false, before: element }];
  };
  return elements.flatMap((element) => textsIn(element, []));
}

interface Surrounding {
  readonly groups: readonly GroupElement[];
  readonly groupChanged: boolean;
  /** Whether one of the groups shows its children at another scale than before the edit. */
  readonly isRescaled: boolean;
}

function textsAmong(
  elements: readonly SlideElement[],
  earlier: readonly SlideElement[],
  { groups, groupChanged, isRescaled }: Surrounding,
): FittingText[] {
  const untouched = new Set(groupChanged ? [] : earlier);
  const candidates = elements.filter((element) => !untouched.has(element) && hasText(element));
  if (candidates.length === 0) return [];
  const index = indexByKeys(earlier);

  return candidates.flatMap((element) => {
    const previous = previousVersion(element, index);
    if (element.type === "group") {
      const before = previous === AMBIGUOUS ? element : previous?.type === "group" ? previous : undefined;
      const changed = groupChanged || !before || !isPlacedAlike(element, before);
      return textsAmong(element.children, before?.children ?? [], {
        groups: [...groups, element],
        groupChanged: changed,
        isRescaled: isRescaled || (before !== undefined && !isScaledAlike(element, before)),
      });
    }
    if (!isShapeElement(element)) return [];
    const before = previous !== AMBIGUOUS && isShapeElement(previous) ? previous : undefined;
    const textChanged = before !== undefined && !laysOutAlike(element.text, before.text);
    const isNewOrMoved = previous !== AMBIGUOUS && !isDeepStrictEqual(element.transform, before?.transform);
    if (!textChanged && !isNewOrMoved && !groupChanged) return [];
    const isResized = before !== undefined && (isRescaled || !isSizedAlike(element, before));
    return [{ element, groups, textChanged, isNew: previous === undefined, isResized, before }];
  });
}

function hasText(element: SlideElement): boolean {
  return element.type === "group" ? element.children.some(hasText) : isShapeElement(element) && Boolean(element.text);
}

function isSizedAlike({ transform: { offset: a } }: ShapeElement, { transform: { offset: b } }: ShapeElement): boolean {
  return a.cx === b.cx && a.cy === b.cy;
}

/** Tells whether two groups show their children at the same scale. */
function isScaledAlike(a: GroupElement, b: GroupElement): boolean {
  const scaleOf = ({ transform: { offset }, childOffset = offset }: GroupElement) => [
    offset.cx / childOffset.cx,
    offset.cy / childOffset.cy,
  ];
  return isDeepStrictEqual(scaleOf(a), scaleOf(b));
}

function isPlacedAlike(a: GroupElement, b: GroupElement): boolean {
  return isDeepStrictEqual([a.transform, a.childOffset], [b.transform, b.childOffset]);
}

/**
 * The keys by which an element is recognised, most certain first. An element's own id changes whenever its slide is
 * parsed again.
 */
function keysOf(element: SlideElement): string[] {
  return [...new Set([element.id, elementDurableId(element), elementCNvPrId(element)])].filter((key) => key !== null);
}

/** Finds the earlier version of an element, unless several could be it. */
export function earlierVersions(earlier: readonly SlideElement[]): (element: SlideElement) => SlideElement | undefined {
  const index = indexByKeys(earlier);
  return (element) => {
    const found = previousVersion(element, index);
    return found === AMBIGUOUS ? undefined : found;
  };
}

function indexByKeys(elements: readonly SlideElement[]): Map<string, Previous> {
  const index = new Map<string, Previous>();
  for (const element of elements) {
    for (const key of keysOf(element)) index.set(key, index.has(key) ? AMBIGUOUS : element);
  }
  return index;
}

function previousVersion(element: SlideElement, index: ReadonlyMap<string, Previous>): Previous {
  const found = keysOf(element).map((key) => index.get(key));
  const match = found.find((candidate) => candidate !== AMBIGUOUS && candidate?.type === element.type);
  return match ?? (found.includes(AMBIGUOUS) ? AMBIGUOUS : undefined);
}
