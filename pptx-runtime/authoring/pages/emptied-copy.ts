/**
 * Copies a page without its texts, so that it can be filled again. Elements that the deck's pages have in common stay,
 * even typed ones.
 */
import type { OpRecord } from "../../ops/portable.ts";
import type { RenderSlide } from "../../render/index.ts";
import { ownElements } from "../habits/model-page.ts";
import { repeatedElements } from "../habits/page-frame.ts";
import { withPageAdded } from "./typed-numbers.ts";

export function emptiedCopyOps(slides: readonly RenderSlide[], slideIndex: number): OpRecord[] {
  const copying = { op: "duplicateSlide", target: { slide: slideIndex } };
  const slide = slides[slideIndex];
  const own = slide && ownElements(slide);
  if (!own) return [{ ...copying, clearText: true }];
  const shared = repeatedElements(slides, slideIndex);
  const content = own.filter(({ id }) => !shared.includes(id));
  const clearText = content.map(({ id }) => id);
  const { onPage, onOthers } = withPageAdded(slides, { slideIndex, content }, slideIndex + 1);
  return [{ ...copying, clearText }, ...onPage, ...onOthers];
}
