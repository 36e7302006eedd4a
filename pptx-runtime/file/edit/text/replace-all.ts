/** Finds and replaces text in the shapes, tables and groups of a deck's slides. */
import { escapeRegExp } from "../../../../shared/index.ts";
import {
  type DeckModel,
  isShapeElement,
  type SlideElement,
  type SlideModel,
  type TextBodyModel,
} from "../../model/index.ts";
import { patchTextElementXml } from "../../patch/index.ts";
import { patchGroupChildText } from "../groups/children.ts";
import { editCellTexts } from "../tables/cells.ts";

export interface ReplaceOptions {
  readonly matchCase?: boolean;
  readonly firstOnly?: boolean;
  /** Limits the replacement to this slide. */
  readonly slideIndex?: number;
  /** Limits the replacement to this top-level element. */
  readonly elementId?: string;
  /** Called for each top-level element in which something was replaced. */
  readonly onReplaced?: (slide: SlideModel, element: SlideElement) => void;
}

/** Replaces text in a model. Returns whether a run has changed. */
type Replace = (text: TextBodyModel | undefined) => boolean;

/**
 * Replaces a text in the whole deck. Each run is searched separately, so a phrase with different formats isn't found.
 * Fields aren't changed.
 */
export function replaceAllInDeck(
  deck: DeckModel,
  find: string,
  replacement: string,
  { matchCase, firstOnly, slideIndex, elementId, onReplaced }: ReplaceOptions = {},
): { count: number; changedSlides: number[] } {
  if (find === "") return { count: 0, changedSlides: [] };
  const pattern = new RegExp(escapeRegExp(find), matchCase ? "g" : "gi");
  const budget = firstOnly ? 1 : Number.POSITIVE_INFINITY;
  let count = 0;
  const replaceMatch = (match: string) => {
    if (count >= budget) return match;
    count++;
    return replacement;
  };
  const replace: Replace = (text) => {
    const before = count;
    for (const run of text?.paragraphs.flatMap(({ runs }) => runs) ?? []) {
      const replaced = run.field ? run.text : run.text.replace(pattern, replaceMatch);
      if (replaced !== run.text) run.text = replaced;
    }
    return count > before;
  };

  const changedSlides: number[] = [];
  for (const [index, slide] of deck.slides.entries()) {
    if (slideIndex !== undefined && index !== slideIndex) continue;
    const before = count;
    for (const element of slide.elements) {
      const earlier = count;
      if (count < budget && (elementId ?? element.id) === element.id) replaceInElement(slide, element, replace);
      if (count > earlier) onReplaced?.(slide, element);
    }
    if (count > before) changedSlides.push(index);
  }
  return { count, changedSlides };
}

/** Replaces a text in an element. In a group, only the direct children are searched. */
function replaceInElement(slide: SlideModel, element: SlideElement, replace: Replace): void {
  if (element.type === "table") {
    editCellTexts(slide, element, (text, cell) => (replace(text) ? patchTextElementXml({ text }, cell) : null));
  } else if (element.type === "group") {
    const changed = element.children
      .filter(isShapeElement)
      .filter((child) => child.nvId !== undefined && replace(child.text));
    if (changed.length > 0) patchGroupChildText(slide, element.id, ...changed);
  } else if (isShapeElement(element) && replace(element.text)) {
    element.dirty = true;
  }
}
