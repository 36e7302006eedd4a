import { foldElement, materializeSlide, type RereadElement } from "../../document/index.ts";
import { type OpenedPptx, tableById } from "../../model/index.ts";
import { withResourceCleanup } from "../resource-cleanup.ts";
import type { Rewrite } from "../rewrite.ts";

/**
 * Changes a table so that its model has to be read again. Null, without changing anything, if `rewrite` returns null.
 */
export function restructureTable(
  opened: OpenedPptx,
  slideIndex: number,
  tableId: string,
  rewrite: Rewrite,
): RereadElement | null {
  const stale = opened.deck.slides[slideIndex];
  const table = stale && tableById(stale, tableId);
  if (!stale || !table || !withResourceCleanup(opened, stale, () => foldElement(stale, table, rewrite))) return null;
  const slide = materializeSlide(opened, slideIndex);
  const elementId = slide?.elements[stale.elements.indexOf(table)]?.id;
  return slide && elementId ? { slide, elementId } : null;
}
