/** An edited element gets a creation id, so that its durable id no longer hangs on a shape id that others renumber. */
import { elementIsDirty, ensureCreationId, type SlideElement, type SlideModel } from "../../file/index.ts";
import { type MutationScope, type OpContext, type OpRecord, targetOf } from "../op.ts";
import { findElementByRef, slideIndexOf, targetedPart } from "../targets.ts";

/** A target that is gone, a transaction reference and a group's child match no element, and are passed over. */
export function hardenTargetIdentity(op: OpRecord, ctx: OpContext): void {
  const ref = targetOf(op).el;
  if (typeof ref !== "string" || op.op === "deleteElement") return;
  const page = addressedPage(op, ctx);
  const element = page && findElementByRef(page, ref);
  if (element) stamp(page, element);
}

/**
 * Writing a slide stamps every element with pending edits, followers and matches of a search included. Doing so now
 * keeps a later save from changing ids in a state that has been published.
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
  // A slide that the op has just read again is clean, and would be saved without the id.
  if (element.anchor.originalXml !== unstamped && !elementIsDirty(element)) page.structureDirty = true;
}
