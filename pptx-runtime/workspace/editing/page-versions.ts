import { isDeepStrictEqual } from "node:util";
import { elementCNvPrId, type SlideElement, type SlideModel, slideDurableId } from "../../file/index.ts";
import type { DocumentState } from "../../persistence/index.ts";
import { sharedContentDiffers } from "../session/document-state.ts";

interface PageVersion {
  readonly slide: SlideModel;
  readonly revision: number;
}

/** The parts of a page that aren't elements: their order, and everything else, such as the background and animations. */
const [ORDER, FRAME] = ["order", "frame"];

interface PageChange {
  /** The document's revision to which the change has led. */
  readonly revision: number;
  readonly slideId: string;
  /** The changed elements by their `partKey`, `ORDER` and `FRAME`. */
  readonly parts: ReadonlyMap<string, "changed" | "removed">;
  /** The token of the access that has made the change. */
  writer?: string;
}

/**
 * How many changes are kept. A view of the deck is normally only a few changes behind. For one that is further behind,
 * every element counts as replaced.
 */
const MAX_CHANGES = 1000;

/**
 * Counts a revision for each page, which rises when the page changes, or something that all pages share. Agents that
 * work on different pages refer to it instead of the document's revision, so that they don't make each other's edits
 * stale. The latest changes are also kept by element, since a person may be editing another one on the same page.
 */
export class PageVersions {
  /**
   * The versions by durable slide id. That of a deleted page is kept, so that its number increases further if a page
   * with the same id is added.
   */
  readonly #versions = new Map<string, PageVersion>();
  #changes: PageChange[] = [];
  /** The revision of the latest change that is no longer kept. */
  #forgotten = 0;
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

  /**
   * Tells how others than `writer` have changed an element since a revision of the document. Without an element, this
   * is about the page itself, such as its background.
   */
  changeByOthers(
    writer: string,
    since: number,
    slideId: string,
    element?: SlideElement,
  ): "changed" | "removed" | undefined {
    if (since < this.#forgotten) return "removed";
    const part = element ? partKey(element) : FRAME;
    const theirs = this.#changes.filter((change) => change.revision > since && change.writer !== writer);
    const kinds = theirs.flatMap(({ slideId: changed, parts }) => (changed === slideId ? (parts.get(part) ?? []) : []));
    return kinds.includes("removed") ? "removed" : kinds[0];
  }

  /**
   * Updates the revisions. Versions of the document share the records of unchanged pages, so only the others are
   * compared.
   */
  update(state: DocumentState, documentRevision: number): void {
    const sharedChanged = sharedContentDiffers(state, this.#seen);
    const seenSlides = new Set(this.#seen.opened.deck.slides);
    for (const slide of state.opened.deck.slides) {
      if (sharedChanged || !seenSlides.has(slide)) this.#note(slide, sharedChanged, documentRevision);
    }
    this.#seen = state;
  }

  /** Notes who has made the changes since a revision. */
  attribute(revisionBefore: number, writer: string): void {
    for (const change of this.#changes) if (change.revision > revisionBefore) change.writer = writer;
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
    const parts = known && this.#changedParts(known.slide, slide);
    const changed = known && (sharedChanged || parts?.size);
    this.#versions.set(slideId, { slide, revision: (known?.revision ?? 0) + (changed ? 1 : 0) });
    if (!parts?.size) return;
    this.#changes.push({ revision: documentRevision, slideId, parts });
    if (this.#changes.length > MAX_CHANGES) this.#forgotten = this.#changes.shift()?.revision ?? 0;
  }

  #changedParts(before: SlideModel, after: SlideModel): PageChange["parts"] {
    const parts = new Map<string, "changed" | "removed">();
    if ((this.#savedFrom.get(before) ?? before) === (this.#savedFrom.get(after) ?? after)) return parts;
    const frame = ({ elements: _, structureDirty: __, ...rest }: SlideModel) => rest;
    const order = ({ elements }: SlideModel) => elements.map(partKey).join();
    if (!isDeepStrictEqual(frame(before), frame(after))) parts.set(FRAME, "changed");
    if (order(before) !== order(after)) parts.set(ORDER, "changed");
    const earlier = new Map(before.elements.map((element) => [partKey(element), element]));
    for (const element of after.elements) {
      const key = partKey(element);
      if (!isSameElement(element, earlier.get(key))) parts.set(key, "changed");
      earlier.delete(key);
    }
    for (const key of earlier.keys()) parts.set(key, "removed");
    return parts;
  }
}

/** The id that an element keeps when its page is read again. */
function partKey(element: SlideElement): string {
  return elementCNvPrId(element) ?? element.id;
}

function isSameElement(a: SlideElement, b: SlideElement | undefined): boolean {
  return a === b || isDeepStrictEqual({ ...a, dirty: false }, b && { ...b, dirty: false });
}
