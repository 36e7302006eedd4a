import { isDeepStrictEqual } from "node:util";
import { type SlideElement, type SlideModel, slideDurableId } from "../../file/index.ts";
import type { DocumentState } from "../../persistence/index.ts";
import { sharedContentDiffers } from "../session/document-state.ts";

/**
 * A revision for each page, which rises when the page changes, or something that all pages share. Agents that work on
 * different pages name it in place of the document's revision, and so don't make each other's edits stale.
 */
export class PageVersions {
  /** By durable slide id. A deleted page stays, so that a page that takes its id goes on counting. */
  readonly #versions = new Map<string, { readonly slide: SlideModel; readonly revision: number }>();
  /** A save folds a page's pending edits into its XML: another record, but no other page. */
  readonly #savedFrom = new WeakMap<SlideModel, SlideModel>();
  #seen: DocumentState;

  constructor(state: DocumentState) {
    this.#seen = state;
    for (const slide of state.opened.deck.slides) this.#note(slide, false);
  }

  revisionOf(slideId: string): number {
    return this.#versions.get(slideId)?.revision ?? 0;
  }

  /** Versions share the records of the pages that didn't change, so only the others are looked into. */
  update(state: DocumentState): void {
    const sharedChanged = sharedContentDiffers(state, this.#seen);
    const seenSlides = this.#seen.opened.deck.slides;
    state.opened.deck.slides.forEach((slide, index) => {
      if (sharedChanged || slide !== seenSlides[index]) this.#note(slide, sharedChanged);
    });
    this.#seen = state;
  }

  noteSaved(edited: DocumentState, saved: DocumentState): void {
    saved.opened.deck.slides.forEach((slide, index) => {
      const origin = edited.opened.deck.slides[index];
      if (origin && origin !== slide) this.#savedFrom.set(slide, origin);
    });
  }

  #note(slide: SlideModel, sharedChanged: boolean): void {
    const slideId = slideDurableId(slide);
    const known = this.#versions.get(slideId);
    const changed = known && (sharedChanged || !this.#isSamePage(known.slide, slide));
    this.#versions.set(slideId, { slide, revision: (known?.revision ?? 0) + (changed ? 1 : 0) });
  }

  #isSamePage(a: SlideModel, b: SlideModel): boolean {
    if ((this.#savedFrom.get(a) ?? a) === (this.#savedFrom.get(b) ?? b)) return true;
    const frame = ({ elements, structureDirty: _, ...rest }: SlideModel) => ({ ...rest, count: elements.length });
    return isDeepStrictEqual(frame(a), frame(b)) && a.elements.every((own, at) => isSameElement(own, b.elements[at]));
  }
}

function isSameElement(a: SlideElement, b: SlideElement | undefined): boolean {
  return a === b || isDeepStrictEqual({ ...a, dirty: false }, { ...b, dirty: false });
}
