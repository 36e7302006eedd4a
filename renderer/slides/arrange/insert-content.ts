/** Finds the place of a new table or chart. */
import type { RenderNode, RenderSlide } from "../../../pptx-runtime/render/portable.ts";
import {
  currentSlide,
  editor,
  editSlide,
  FIT_WIDTH,
  inOneStep,
  isShape,
  placeOf,
  selectedNode,
  writtenText,
} from "../editor/index.ts";
import { deleteElements } from "./delete.ts";
import { placeElements } from "./place.ts";
import { framesOf } from "./reframe.ts";

interface Size {
  readonly wPx: number;
  readonly hPx: number;
}

type Frame = ReturnType<typeof framed>;

const CONTENT_TYPES: readonly (string | undefined)[] = ["obj", "body"];

function framed(xPx: number, yPx: number, { wPx, hPx }: Size) {
  return { xPx: Math.round(xPx), yPx: Math.round(yPx), wPx: Math.round(wPx), hPx: Math.round(hPx), ...FIT_WIDTH };
}

function isEmptyContent(node: RenderNode | undefined): node is RenderNode {
  return isShape(node) && !node.decoration && CONTENT_TYPES.includes(node.placeholder) && writtenText(node) === "";
}

/** The placeholder for new content: the selected one if it is empty, or else the largest empty one. */
export function emptyContent({ nodes }: RenderSlide): RenderNode | undefined {
  const selected = selectedNode(editor.getState());
  if (isEmptyContent(selected)) return selected;
  return nodes.filter(isEmptyContent).sort((a, b) => b.box.w * b.box.h - a.box.w * a.box.h)[0];
}

/**
 * Inserts a new element in the slide's empty content placeholder, or in the middle of a slide without one. `sizeWithin`
 * returns the element's size for the available space.
 */
export async function insertContent<Answer extends { readonly slide: RenderSlide }>(
  sizeWithin: (room: Size, isPlaceholder: boolean) => Size,
  add: (slideIndex: number, frame: Frame) => Promise<Answer | null>,
): Promise<Answer | null> {
  const state = editor.getState();
  const slide = currentSlide(state);
  if (!slide) return null;
  const slot = emptyContent(slide);
  if (!slot) {
    const size = sizeWithin({ wPx: slide.widthPx, hPx: slide.heightPx }, false);
    const frame = framed((slide.widthPx - size.wPx) / 2, (slide.heightPx - size.hPx) / 2, size);
    return editSlide((slideIndex) => add(slideIndex, frame));
  }
  const { x, y, w, h } = slot.box;
  const frame = framed(x, y, sizeWithin({ wPx: w, hPx: h }, true));
  return inOneStep(async () => {
    await deleteElements([slot.sourceId], placeOf(slide.slideId));
    return editSlide((slideIndex) => add(slideIndex, frame), state);
  });
}

/**
 * Moves a new picture into the slide's empty content placeholder, as large as it fits and no wider than `naturalWidth`.
 * A small one, such as a logo, stays where it is.
 */
export async function moveIntoContent(sourceId: string, naturalWidth = Number.POSITIVE_INFINITY): Promise<void> {
  const slide = currentSlide(editor.getState());
  const placeholder = slide && emptyContent(slide);
  const frame = framesOf(slide, [sourceId]).get(sourceId);
  if (!placeholder || !frame) return;
  if (frame.w < slide.widthPx / 2 - 1 && frame.h < slide.heightPx / 2 - 1) return;
  const slot = placeholder.box;
  const scale = Math.min(slot.w / frame.w, slot.h / frame.h, naturalWidth / frame.w);
  const [w, h] = [frame.w * scale, frame.h * scale];
  const fitted = { ...frame, x: slot.x + (slot.w - w) / 2, y: slot.y + (slot.h - h) / 2, w, h };
  await inOneStep(async () => {
    await deleteElements([placeholder.sourceId], placeOf(slide.slideId));
    // If the person has gone on to another slide, the picture stays as it was inserted.
    if (currentSlide(editor.getState())?.slideId === slide.slideId) await placeElements(new Map([[sourceId, fitted]]));
  });
}
