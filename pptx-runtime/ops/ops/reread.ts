/** Reads edited XML again, so that the model shows the result. */
import {
  elementIsDirty,
  foldElement,
  isShapeElement,
  materializeSlide,
  type OpenedPptx,
  parseMasterPart,
  patchSlideXml,
  reparseElement,
  type SlideElement,
  type SlideModel,
} from "../../file/index.ts";
import type { OpContext } from "../op.ts";
import type { ChildTarget, ElementTarget } from "../targets.ts";

/** Reads the slide again, so that its model shows an edit made in the XML, and gives the new record of the element. */
export function rereadElement(opened: OpenedPptx, { index, slide, el }: ElementTarget): SlideElement {
  const position = slide.elements.indexOf(el);
  return materializeSlide(opened, index)?.elements[position] ?? el;
}

/**
 * Reads an element again after an edit. Only the reader knows what text inherits: new text its placeholder's looks, a
 * link its colour, a level its indent and bullet, a script its typeface. Only the top-level element is read again, so
 * the slide's elements keep their ids.
 */
export function rereadText(opened: OpenedPptx, slide: SlideModel, element: SlideElement): void {
  // Pending edits are written from marks in the model, which a text that is read again doesn't have.
  if (isShapeElement(element) && elementIsDirty(element)) foldElement(slide, element, (xml) => xml);
  adoptText(element, reparseElement(opened, slide, element));
}

/**
 * Marks a part of an element to be read again later: each reading covers the whole table or group, and many of its
 * parts are often edited at once.
 */
export function rereadPartLater(ctx: OpContext, slide: SlideModel, element: SlideElement, part: string): void {
  ctx.unread ??= { slide, element, parts: new Set() };
  ctx.unread.parts.add(part);
}

/** Reads an element before an edit, if the part to be edited is unread. */
export function readBeforeEdit(ctx: OpContext, element: SlideElement, part: string): void {
  if (ctx.unread?.element !== element || ctx.unread.parts.has(part)) readUnread(ctx);
}

/** Like `readBeforeEdit`, for a top-level element or a group's child. */
export function readBeforeFormat(ctx: OpContext, target: ElementTarget | ChildTarget): void {
  if ("group" in target) readBeforeEdit(ctx, target.group, target.childId);
  else readUnread(ctx);
}

/** Like `rereadText`, for a top-level element or a group's child. The children of a group are read together later. */
export function rereadFormatted(ctx: OpContext, target: ElementTarget | ChildTarget): void {
  if ("group" in target) rereadPartLater(ctx, target.slide, target.group, target.childId);
  else rereadText(ctx.opened, target.slide, target.el);
}

export function readUnread(ctx: OpContext): void {
  const { unread, opened } = ctx;
  ctx.unread = undefined;
  if (unread) rereadText(opened, unread.slide, unread.element);
}

/** Like `rereadText`, for an element of a master or a layout. */
export function rereadPartText({ archive }: OpenedPptx, part: SlideModel, element: SlideElement): void {
  if (isShapeElement(element) && elementIsDirty(element)) foldElement(part, element, (xml) => xml);
  archive.writeText(part.path, patchSlideXml(part));
  adoptText(element, parseMasterPart(archive, part.path)?.elements[part.elements.indexOf(element)]);
}

function adoptText(element: SlideElement, fresh: SlideElement | undefined): void {
  if (element.type === "table" && fresh?.type === "table") {
    element.rows = fresh.rows;
  } else if (element.type === "group" && fresh?.type === "group") {
    for (const [index, child] of element.children.entries()) adoptText(child, fresh.children[index]);
  } else if (isShapeElement(element) && isShapeElement(fresh) && fresh.text) {
    element.text = fresh.text;
  }
}
