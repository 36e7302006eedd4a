/**
 * Remembers the pages as a session has found them. An agent also has to correct what it broke in earlier calls, so a
 * change is compared with the page before the session's first write there, unless somebody else has changed it since.
 */
import type { WorkspaceRenderSlide } from "../../workspace/index.ts";
import type { DeckSnapshot } from "../adapter/records.ts";
import type { Written } from "../adapter/writes.ts";

/** The deck with its pages as the session found them. */
export interface FoundDeck extends DeckSnapshot {
  /** The deck right before the latest write. */
  readonly latest?: DeckSnapshot;
}

interface FoundPage {
  /** The page's earlier state. Undefined if the session has created it. A copied page has that of its original. */
  readonly slide: WorkspaceRenderSlide | undefined;
  /** The revision of the page after the session's latest write. */
  readonly revision: number | undefined;
}

const COPYING_OPS = ["duplicateSlide", "moveSlide"];

export class FoundPages {
  readonly #pages = new Map<string, FoundPage>();

  /** Notes a write. `before` is the deck as it was read for it. */
  noteWrite(before: DeckSnapshot, { snapshot: after, mutation }: Written): void {
    const { records = [] } = mutation.transaction;
    const copies = records.every(({ op }) => COPYING_OPS.includes(op.op)) ? records : [];
    for (const [index, slideId] of after.slideIds.entries()) {
      const key = keyOf(after, slideId);
      const earlier = before.slideIds.indexOf(slideId);
      const [revisionBefore, revision] = [before.slideRevisions[earlier], after.slideRevisions[index]];
      const known = this.#pages.get(key);
      const isOwn = known !== undefined && known.revision === revisionBefore;
      const copy = earlier < 0 ? copies.find(({ created }) => created?.includes(slideId)) : undefined;
      if (copy) {
        const source = this.#pages.get(keyOf(before, copy.slideId ?? ""));
        this.#pages.set(key, { slide: source ? source.slide : after.slides[index], revision });
      } else if (earlier < 0 || revisionBefore !== revision)
        this.#pages.set(key, { slide: isOwn ? known.slide : before.slides[earlier], revision });
      else if (!isOwn) this.#pages.delete(key);
    }
  }

  /**
   * The deck before the latest write. Its pages are as the session found them, and those that it has created are left
   * out.
   */
  asFound(before: DeckSnapshot): FoundDeck {
    const pages = before.slideIds.flatMap((slideId, index) => {
      const known = this.#pages.get(keyOf(before, slideId));
      const slide = known ? known.slide : before.slides[index];
      return slide ? [{ slideId, slide }] : [];
    });
    return {
      ...before,
      latest: before,
      slideIds: pages.map(({ slideId }) => slideId),
      slides: pages.map(({ slide }) => slide),
    };
  }
}

function keyOf({ documentId }: DeckSnapshot, slideId: string): string {
  return JSON.stringify([documentId, slideId]);
}
