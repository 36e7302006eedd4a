/** Handles links in texts. They are part of the text model, and the text writer adds them to the XML. */
import { isShapeElement, type OpenedPptx, type ParagraphModel, type SlideElement } from "../../model/index.ts";
import type { ElementLink } from "./element-links.ts";
import { addLinkRelationship, decodeRunLink, resolveLink } from "./link-target.ts";

export interface RunLink extends ElementLink {
  paraIndex: number;
  runIndex: number;
}

/** Adds relationships for the new links of runs. Returns whether there were any. Links to missing slides get none. */
export function ensureRunLinkRels(
  opened: OpenedPptx,
  slideIndex: number,
  paragraphs: readonly ParagraphModel[],
): boolean {
  const slide = opened.deck.slides[slideIndex];
  if (!slide) return false;
  let added = false;
  for (const run of paragraphs.flatMap(({ runs }) => runs)) {
    const target = run.hyperlinkRId ? null : decodeRunLink(run.hyperlink ?? "");
    const reference = target && addLinkRelationship(opened, slide, target);
    if (!reference) continue;
    delete run.hyperlinkAction;
    Object.assign(run, reference);
    added = true;
  }
  return added;
}

/** The links in texts of shapes and text boxes, including those in groups. Tables are left out. */
export function getRunLinks(opened: OpenedPptx, slideIndex: number): RunLink[] {
  const slide = opened.deck.slides[slideIndex];
  if (!slide) return [];
  const linksOf = (element: SlideElement): RunLink[] => {
    if (element.type === "group") return element.children.flatMap(linksOf);
    if (!isShapeElement(element)) return [];
    return (element.text?.paragraphs ?? []).flatMap(({ runs }, paraIndex) =>
      runs.flatMap(({ hyperlinkRId }, runIndex) => {
        const target = hyperlinkRId && resolveLink(opened, slide, hyperlinkRId);
        return target ? [{ elementId: element.id, paraIndex, runIndex, target }] : [];
      }),
    );
  };
  return slide.elements.flatMap(linksOf);
}
