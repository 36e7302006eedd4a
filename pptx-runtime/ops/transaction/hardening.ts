/**
 * Gives edited elements a creation id. Otherwise their durable id would depend on the shape id, which other programs
 * change.
 */
import { elementIsDirty, ensureCreationId, type SlideElement, type SlideModel } from "../../file/index.ts";
import { type MutationScope, type OpContext, type OpRecord, targetOf } from "../op.ts";
import { findElementByRef, slideIndexOf, targetedPart } from "../targets.ts";

/** Gives the op's target a creation id. Deleted targets, transaction references and children of groups are skipped. */
export function hardenTargetIdentity(op: OpRecord, ctx: OpContext): void {
  const ref = targetOf(op).el;
  if (typeof ref !== "string" || op.op === "deleteElement") return;
  const page = addressedPage(op, ctx);
  const element = page && findElementByRef(page, ref);
  if (element) stamp(page, element);
}

/**
 * Gives all elements with pending edits a creation id, including connectors and the results of a search. If this was
 * only done during a save, ids would change in a published state.
 */
export function hardenEditedElements(op: OpRecord, scope: MutationScope, ctx: OpContext): void {
  const pages = scope === "slide" ? [addressedPage(op, ctx)] : ctx.opened.deck.slides;
  for (const page of pages) page?.elements.filter(elementIsDirty).forEach(ensureCreationId);
}

export function addressedPage(op: OpRecord, { opened, parts }: OpContext): SlideModel | undefined {
  const part = targetedPart(op);
  return part ? parts.get(part) : opened.deck.slides[slideIndexOf(opened, targetOf(op).slide) ?? -1];
}

function stamp(page: SlideModel, element: SlideElement): void {
  const unstamped = element.anchor.originalXml;
  ensureCreationId(element);
  // If the op has just read the slide again, its elements have no pending edits, and would be saved without the new id.
  if (element.anchor.originalXml !== unstamped && !elementIsDirty(element)) page.structureDirty = true;
}
