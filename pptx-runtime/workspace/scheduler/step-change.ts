/** Which slides a step of the history changes. Undone and redone, it changes the same ones. */
import type { DocumentState } from "../../persistence/index.ts";
import type { RenderChange, StepReach } from "../events/records.ts";
import { sharedContentDiffers } from "../session/document-state.ts";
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

/** A save between the two versions has given its slides other records, and may have renamed what is on them. */
export function reachOf(change: RenderChange, left: DocumentState, entered: DocumentState): StepReach | undefined {
  const [before, after] = [left.opened.deck.slides, entered.opened.deck.slides];
  // A slide can have brought its layout along, which the whole deck then has to choose from.
  if ("fullSync" in change || before.length !== after.length || sharedContentDiffers(left, entered)) return undefined;
  const changed = change.slideIndices;
  const redrawn = after.flatMap((slide, index) => (slide !== before[index] || changed.includes(index) ? [index] : []));
  return { changed, redrawn };
}
