import { isDeepStrictEqual } from "node:util";
import { type SlideElement, type SlideModel, slideDurableId } from "../../file/index.ts";
import type { DocumentState } from "../../persistence/index.ts";
import { sharedContentDiffers } from "../session/document-state.ts";

interface PageVersion {
  readonly slide: SlideModel;
  readonly revision: number;
  /** The document's revision at which the page last changed. */
  readonly changedAt: number;
}

/**
 * Counts a revision for each page, which rises when the page changes, or something that all pages share. Agents that
 * work on different pages refer to it instead of the document's revision, so that they don't make each other's edits
 * stale.
 */
export class PageVersions {
  /**
   * The versions by durable slide id. That of a deleted page is kept, so that its number increases further if a page
   * with the same id is added.
   */
  readonly #versions = new Map<string, PageVersion>();
  /** For each place in the deck, the document's revision at which another page came there. */
  readonly #filledAt: number[] = [];
  /**
   * The records from which a save has made new ones. It writes a page's pending edits into its XML, which makes another
   * record of the same page.
   */
  readonly #savedFrom = new WeakMap<SlideModel, SlideModel>();
  #seen: DocumentState;

  constructor(state: DocumentState) {
    this.#seen = state;
    for (const slide of state.opened.deck.slides) this.#note(slide, false, 0);
  }

  revisionOf(slideId: string): number {
    return this.#versions.get(slideId)?.revision ?? 0;
  }

  /** Tells whether a place in the deck has had the same page since a revision of the document. */
  isSamePageSince(documentRevision: number, index: number): boolean {
    return (this.#filledAt[index] ?? 0) <= documentRevision;
  }

  isUnchangedSince(documentRevision: number, slideId: string): boolean {
    return (this.#versions.get(slideId)?.changedAt ?? 0) <= documentRevision;
  }

  /**
   * Updates the revisions. Versions of the document share the records of unchanged pages, so only the others are
   * compared.
   */
  update(state: DocumentState, documentRevision: number): void {
    const sharedChanged = sharedContentDiffers(state, this.#seen);
    const seenSlides = this.#seen.opened.deck.slides;
    const { slides } = state.opened.deck;
    slides.forEach((slide, index) => {
      const seen = seenSlides[index];
      if (slide !== seen && (!seen || slideDurableId(slide) !== slideDurableId(seen))) {
        this.#filledAt[index] = documentRevision;
      }
      if (sharedChanged || slide !== seen) this.#note(slide, sharedChanged, documentRevision);
    });
    this.#seen = state;
  }

  noteSaved(edited: DocumentState, saved: DocumentState): void {
    saved.opened.deck.slides.forEach((slide, index) => {
      const origin = edited.opened.deck.slides[index];
      if (origin && origin !== slide) this.#savedFrom.set(slide, origin);
    });
  }

  #note(slide: SlideModel, sharedChanged: boolean, documentRevision: number): void {
    const slideId = slideDurableId(slide);
    const known = this.#versions.get(slideId);
    const changed = known && (sharedChanged || !this.#isSamePage(known.slide, slide));
    const { revision, changedAt } = known ?? { revision: 0, changedAt: documentRevision };
    this.#versions.set(
      slideId,
      changed ? { slide, revision: revision + 1, changedAt: documentRevision } : { slide, revision, changedAt },
    );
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
