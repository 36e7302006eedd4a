/** Finds the slides that a step of the history changes. They are the same for undo and redo. */
import { slideDurableId } from "../../file/index.ts";
import type { DocumentState } from "../../persistence/index.ts";
import type { RenderChange, StepReach } from "../events/records.ts";
import { replacesSharedContent, sharedContentDiffers } from "../session/document-state.ts";
import type { OutboxEvent } from "./records.ts";

export const WHOLE_DECK: RenderChange = { fullSync: true };

export function changeIn(outbox: readonly OutboxEvent[]): RenderChange {
  const changes = outbox.flatMap((event) => (event.kind === "document-changed" ? [event.payload] : []));
  return changes.length === 0 ? WHOLE_DECK : changes.reduce(joinedChange);
}

export function joinedChange(first: RenderChange, second: RenderChange): RenderChange {
  if ("fullSync" in first || "fullSync" in second) return WHOLE_DECK;
  return {
    slideIndices: [...new Set([...first.slideIndices, ...second.slideIndices])].sort((a, b) => a - b),
    slideIds: [...new Set([...first.slideIds, ...second.slideIds])],
  };
}

/**
 * The slides between two versions that differ. A save in between has replaced the records of its slides, and may have
 * renamed their elements.
 */
export function reachOf(change: RenderChange, left: DocumentState, entered: DocumentState): StepReach | undefined {
  const [before, after] = [left.opened.deck.slides, entered.opened.deck.slides];
  // A new slide may have brought its layout along, which then has to be offered on all slides.
  if ("fullSync" in change || before.length !== after.length || sharedContentDiffers(left, entered)) return undefined;
  const changed = change.slideIndices;
  const redrawn = after.flatMap((slide, index) => (slide !== before[index] || changed.includes(index) ? [index] : []));
  return { changed, redrawn };
}

/**
 * The durable ids of the slides that an edit has changed, added or removed, or "all" if it has changed what all slides
 * share. This needs the versions right before and after the edit, since they share the records of all other slides.
 */
export function slidesBetween(earlier: DocumentState, now: DocumentState): readonly string[] | "all" {
  if (replacesSharedContent(earlier, now)) return "all";
  const [before, after] = [new Set(earlier.opened.deck.slides), new Set(now.opened.deck.slides)];
  const differing = [...before, ...after].filter((slide) => !before.has(slide) || !after.has(slide));
  return [...new Set(differing.map(slideDurableId))];
}
