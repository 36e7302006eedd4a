/**
 * Redirects a person's edits to the slides that they saw. The page refers to slides by their indexes, while others may
 * be adding, moving and removing slides.
 */
import { isDeepStrictEqual } from "node:util";
import { isRecord } from "../../../shared/index.ts";
import { slideDurableId } from "../../file/index.ts";
import { findElementByRef, type OpRecord, REGISTRY, slideIndexOf, targetOf } from "../../ops/index.ts";
import { SlidesWorkspaceError } from "../errors.ts";
import type { Access, DocumentSession } from "../session/records.ts";
import { documentOf, type Workspace } from "../session/workspace.ts";

/** What a page showed when a person made an edit there, or asked for something. */
export interface ShownDeck {
  /** The revision up to which the page had drawn the edits of others. */
  readonly revision: number;
  /** The ids of the slides in the order of the page. The document may never have had this order. */
  readonly slideIds: readonly string[];
}

function slideIdsOf({ state }: DocumentSession): string[] {
  return state.opened.deck.slides.map(slideDurableId);
}

/** The deck as it is now, for callers that show nothing else. */
export function presentDeck(workspace: Workspace, accessToken: string): ShownDeck {
  const document = documentOf(workspace, accessToken);
  return { revision: document.revision, slideIds: slideIdsOf(document) };
}

/** The present index of the slide at a place. It is -1 if the page had no such place. */
export function presentIndex(
  workspace: Workspace,
  accessToken: string,
  { slideIds }: ShownDeck,
  place: number,
): number {
  const id = slideIds[place];
  return id === undefined ? -1 : (slideIndexOf(documentOf(workspace, accessToken).state.opened, id) ?? gone());
}

function gone(): never {
  throw new SlidesWorkspaceError("SLIDE_NOT_FOUND", "The slide was deleted");
}

/**
 * Converts ops for the shown deck to ops for the present one. Throws if a slide was deleted, or if others have changed
 * the content that an op depends on.
 */
export function opsForPresentDeck({ document, token }: Access, shown: ShownDeck, ops: readonly OpRecord[]): OpRecord[] {
  const order = new TwoOrders(shown.slideIds, slideIdsOf(document));
  return ops.flatMap((sent) => {
    const op = order.withLinks(sent);
    const { slide } = targetOf(op);
    const slideId = typeof slide === "number" ? order.idAt(slide) : slide;
    if (typeof slideId === "string") assertUnchanged(document, token, shown.revision, slideId, op);
    const followed = order.follow(op);
    return order.isSame ? op : followed;
  });
}

function assertUnchanged(
  document: DocumentSession,
  writer: string,
  since: number,
  slideId: string,
  op: OpRecord,
): void {
  const { el, group = op.group } = targetOf(op);
  const { opened } = document.state;
  const slide = opened.deck.slides[slideIndexOf(opened, slideId) ?? -1];
  const ref = group || el;
  const element = slide && typeof ref === "string" ? findElementByRef(slide, ref) : undefined;
  // If the element is missing, the op itself reports that.
  if (!slide || (ref && !element)) return;
  const change = document.pageVersions.changeByOthers(writer, since, slideId, element);
  const buildsOnContent = REGISTRY.get(op.op)?.buildsOnContent || op.cells !== undefined;
  // If an element was removed and restored, it may be a different one with the same id.
  if (change && (buildsOnContent || (element && change === "removed"))) {
    throw new SlidesWorkspaceError("STALE_REVISION", "Others have just changed what this edit builds on");
  }
}

function removeAt(list: string[], index: number): void {
  if (index >= 0) list.splice(index, 1);
}

/** The order of the slides on the page and in the document, while the ops of a transaction change both. */
class TwoOrders {
  readonly #shown: string[];
  readonly #present: string[];
  readonly isSame: boolean;
  #added = 0;

  constructor(shown: readonly string[], present: readonly string[]) {
    this.#shown = [...shown];
    this.#present = [...present];
    this.isSame = isDeepStrictEqual(this.#shown, this.#present);
  }

  idAt(place: number): string | undefined {
    return this.#shown[place];
  }

  /** Converts the slide indexes of an op. Both lists are changed in the same way as the op will change the slides. */
  follow(op: OpRecord): OpRecord | [] {
    const { slide } = targetOf(op);
    const at = typeof slide === "number" ? slide : this.#shown.indexOf(String(slide));
    // A slide that the page doesn't show can only be named by its id.
    const index = at < 0 ? this.#present.indexOf(String(slide)) : this.#indexOf(at);
    const directed = typeof slide === "number" ? { ...op, target: { ...targetOf(op), slide: index } } : op;
    switch (op.op) {
      case "deleteSlide":
        removeAt(this.#shown, at);
        removeAt(this.#present, index);
        return directed;
      case "duplicateSlide":
      case "addBlankSlide":
      case "addSlideWithLayout":
        this.#add(at + 1, index + 1);
        return directed;
      case "moveSlide": {
        const id = this.#present[index] ?? "";
        removeAt(this.#shown, at);
        removeAt(this.#present, index);
        const to = this.#gapAt(Number(op.to));
        this.#shown.splice(Number(op.to), 0, id);
        this.#present.splice(to, 0, id);
        // Others have already moved the slide there. Moving it to its own position would be refused.
        return to === index ? [] : { ...directed, to };
      }
      case "pasteSlide": {
        const after = Number(op.afterIndex);
        if (op.mode === "picture") return { ...op, afterIndex: this.#indexOf(Math.max(0, after)) };
        const gap = this.#gapAt(after + 1);
        this.#add(after + 1, gap);
        return { ...op, afterIndex: gap - 1 };
      }
      case "insertSlidePptx": {
        const place = Number(op.at ?? this.#shown.length);
        const gap = op.replace ? this.#indexOf(place) : op.at === undefined ? this.#present.length : this.#gapAt(place);
        this.#add(place, gap, op.replace ? 1 : 0);
        return { ...op, at: gap };
      }
      case "setSections":
        return { ...op, sections: this.#sections(op.sections) };
      case "addSection":
        return { ...op, atSlideIndex: this.#indexOf(Number(op.atSlideIndex)) };
      case "findReplace":
        return typeof op.slideIndex === "number" ? { ...op, slideIndex: this.#indexOf(op.slideIndex) } : op;
      default:
        return directed;
    }
  }

  /** Converts the slide indexes of the links in an op. If a linked slide was deleted, the text loses its link. */
  withLinks(op: OpRecord): OpRecord {
    if (op.op === "setLink") return { ...op, link: op.link && (this.#presentLink(op.link) ?? gone()) };
    if (!Array.isArray(op.paragraphs)) return op;
    const linked = (run: unknown) => (isRecord(run) && run.link ? { ...run, link: this.#presentLink(run.link) } : run);
    const paragraphs = op.paragraphs.map((paragraph: unknown) =>
      isRecord(paragraph) && Array.isArray(paragraph.runs)
        ? { ...paragraph, runs: paragraph.runs.map(linked) }
        : paragraph,
    );
    return { ...op, paragraphs };
  }

  #presentLink(link: unknown): unknown {
    if (!isRecord(link) || link.kind !== "slide") return link;
    const slideIndex = this.#present.indexOf(String(link.slideId ?? this.#shown[Number(link.slideIndex)]));
    return slideIndex < 0 ? null : { kind: "slide", slideIndex };
  }

  #indexOf(place: number): number {
    if (this.isSame) return place;
    const index = this.#present.indexOf(this.#shown[place] ?? "");
    return index < 0 ? gone() : index;
  }

  /** Converts a position between two slides. It is after the nearest earlier slide that still exists. */
  #gapAt(place: number): number {
    const before = this.#shown.slice(0, place).findLast((id) => this.#present.includes(id));
    return before === undefined ? 0 : this.#present.indexOf(before) + 1;
  }

  #add(place: number, index: number, replaced = 0): void {
    const id = `new ${this.#added++}`;
    this.#shown.splice(place, replaced, id);
    this.#present.splice(index, replaced, id);
  }

  /** Slides that the page doesn't show yet are added to the section of the previous slide. */
  #sections(sections: unknown): unknown {
    if (this.isSame || !Array.isArray(sections)) return sections;
    const owners = new Map<string | undefined, number>();
    for (const [owner, { slideIndices }] of sections.entries()) {
      for (const place of slideIndices) owners.set(this.#shown[place], owner);
    }
    let last: number | undefined;
    const ownerAt = this.#present.map((id) => {
      last = this.#shown.includes(id) ? owners.get(id) : last;
      return last;
    });
    return sections.map((section, owner) => ({
      ...section,
      slideIndices: ownerAt.flatMap((held, index) => (held === owner ? [index] : [])),
    }));
  }
}
