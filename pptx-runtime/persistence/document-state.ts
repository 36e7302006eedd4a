import { randomUUID } from "node:crypto";
import { commitSaved, type OpenedPptx, type SlideModel, slideIsDirty } from "../file/index.ts";
import { cloneSlide } from "../ops/index.ts";

/**
 * One version of an open document. Once published, neither it nor anything that it reaches is changed in place, so
 * versions share what they have in common.
 */
export interface DocumentState {
  readonly opened: OpenedPptx;
  /** The parsed masters and layouts by path. This is a cache of the package, so showing one can add it here. */
  readonly parsedParts: Map<string, SlideModel>;
  /** Whether the document differs from the file on disk. */
  readonly dirty: boolean;
}

export function newStateId(revision: number): string {
  return `state:${revision}:${randomUUID()}`;
}

/** The state as it will be on disk, with pending edits written into the package. Only edited slides are copied. */
export function persistedState(state: DocumentState): DocumentState {
  const { deck, archive } = state.opened;
  const slides = deck.slides.map((slide) => (slideIsDirty(slide) ? cloneSlide(slide) : slide));
  const opened = { ...state.opened, deck: { ...deck, slides }, archive: archive.clone() };
  commitSaved(opened);
  // The parsed parts stay shared, since a view that opens the masters during the save refers to the ids of their
  // elements.
  return { ...state, opened, dirty: false };
}

/** The memory that the package's parts take. */
export function retainedBytes({ opened }: DocumentState): number {
  let bytes = 0;
  for (const part of opened.archive.entries.values()) bytes += part.length;
  return bytes;
}
