/** Finds the frames that follow their text and that an edit may have outgrown. */
import { isDeepStrictEqual } from "node:util";
import {
  elementCNvPrId,
  elementDurableId,
  type GroupElement,
  isShapeElement,
  type ShapeElement,
  type SlideElement,
  type SlideModel,
} from "../../../file/index.ts";
import { laysOutAlike } from "./layout-signature.ts";

export interface ResizeFrame {
  readonly element: ShapeElement;
  /** The ids of the groups around it, outermost first. */
  readonly groups: readonly string[];
  /** It was there before, with text that was laid out otherwise. */
  readonly textChanged: boolean;
}

/** Two earlier elements answer to the same id. Nothing is grown on such a guess. */
const AMBIGUOUS = "ambiguous";
type Previous = SlideElement | typeof AMBIGUOUS | undefined;

/** In document order. `previous` is absent for a new slide. */
export function collectResizeFrames(slide: SlideModel, previous: SlideModel | undefined): ResizeFrame[] {
  return framesAmong(slide.elements, previous?.elements ?? [], [], false);
}

function framesAmong(
  elements: readonly SlideElement[],
  earlier: readonly SlideElement[],
  groups: readonly string[],
  groupChanged: boolean,
): ResizeFrame[] {
  const untouched = new Set(groupChanged ? [] : earlier);
  const candidates = elements.filter((element) => !untouched.has(element) && mayResize(element));
  if (candidates.length === 0) return [];
  const index = indexByKeys(earlier);

  return candidates.flatMap((element) => {
    const previous = previousVersion(element, index);
    if (element.type === "group") {
      const before = previous === AMBIGUOUS ? element : previous?.type === "group" ? previous : undefined;
      const changed = groupChanged || !before || !isPlacedAlike(element, before);
      return framesAmong(element.children, before?.children ?? [], [...groups, element.id], changed);
    }
    if (!isShapeElement(element)) return [];
    const before = previous !== AMBIGUOUS && isShapeElement(previous) ? previous : undefined;
    const textChanged = before !== undefined && !laysOutAlike(element.text, before.text);
    const isNewOrMoved = previous !== AMBIGUOUS && !isDeepStrictEqual(element.transform, before?.transform);
    return textChanged || isNewOrMoved || groupChanged ? [{ element, groups, textChanged }] : [];
  });
}

function mayResize(element: SlideElement): boolean {
  if (element.type === "group") return element.children.some(mayResize);
  return isShapeElement(element) && element.text?.autofit === "resize";
}

function isPlacedAlike(a: GroupElement, b: GroupElement): boolean {
  return isDeepStrictEqual([a.transform, a.childOffset], [b.transform, b.childOffset]);
}

/** Most certain first: an element's own id lasts only until its slide is read again. */
function keysOf(element: SlideElement): string[] {
  return [...new Set([element.id, elementDurableId(element), elementCNvPrId(element)])].filter((key) => key !== null);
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
