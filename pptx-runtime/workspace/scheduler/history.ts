/** The undo and redo stacks. An entry costs little more memory than the records and parts that its step replaced. */
import type { PartMap } from "../../../ooxml/index.ts";
import type { SlideModel } from "../../file/index.ts";
import type { DocumentState } from "../../persistence/index.ts";
import type { RenderChange } from "../events/records.ts";
import { slidesBetween } from "./step-change.ts";

const SLIDES_PER_CHUNK = 16;

/** A step of the history. It is the same for undo and redo. */
export interface Step {
  /** The change between the versions before and after it. */
  readonly change: RenderChange;
  readonly isPersons: boolean;
  /** The number of its edits. For a step within a run, this is the number of the run's edits up to it. */
  readonly editCount: number;
  /** The durable ids of the slides that it changes, adds or removes, or "all" if it changes what all slides share. */
  readonly slideIds: readonly string[] | "all";
}

/**
 * An earlier version. It shares all unchanged records with the versions before and after it, even parts of its slide
 * list.
 */
export interface HistoryEntry {
  readonly stateWithoutSlides: DocumentState;
  readonly slideChunks: readonly (readonly SlideModel[])[];
  /** The step between this version and its neighbour toward the present. */
  step: Step;
  /**
   * The parts in which this version differs from its neighbour toward the present, kept for as long as that stays the
   * same.
   */
  difference?: { readonly from: PartMap; readonly paths: readonly string[] };
}

/** Both stacks are oldest first, so that their last entries are next to the current state. */
export interface History {
  state: DocumentState;
  undoStack: HistoryEntry[];
  redoStack: HistoryEntry[];
}

export interface HistoryLimits {
  /** The greatest number of entries on each stack. */
  readonly maxHistory: number;
  /** The greatest size of both stacks together. */
  readonly maxHistoryBytes: number;
}

export interface HistoryUsage {
  readonly undoCount: number;
  readonly redoCount: number;
  readonly undoBytes: number;
  readonly redoBytes: number;
  readonly historyBytes: number;
  readonly canUndo: boolean;
  readonly canRedo: boolean;
}

export function historyEntry(state: DocumentState, neighbour: HistoryEntry | undefined, step: Step): HistoryEntry {
  const { slides } = state.opened.deck;
  const slideChunks = Array.from({ length: Math.ceil(slides.length / SLIDES_PER_CHUNK) }, (_, index) => {
    const chunk = slides.slice(index * SLIDES_PER_CHUNK, (index + 1) * SLIDES_PER_CHUNK);
    const known = neighbour?.slideChunks[index];
    return known?.length === chunk.length && known.every((slide, at) => slide === chunk[at]) ? known : chunk;
  });
  return { stateWithoutSlides: withSlides(state, []), slideChunks, step };
}

export function stateOf({ stateWithoutSlides, slideChunks }: HistoryEntry): DocumentState {
  return withSlides(stateWithoutSlides, slideChunks.flat());
}

/** Tells whether two states are the same version, as when undo within a run has led back to its beginning. */
export function isSameVersion({ opened: one }: DocumentState, { opened: other }: DocumentState): boolean {
  const [slides, others] = [one.deck.slides, other.deck.slides];
  return (
    one.archive === other.archive &&
    slides.length === others.length &&
    slides.every((slide, index) => slide === others[index])
  );
}

function withSlides(state: DocumentState, slides: SlideModel[]): DocumentState {
  return { ...state, opened: { ...state.opened, deck: { ...state.opened.deck, slides } } };
}

export function stepBetween(earlier: DocumentState, now: DocumentState, step: Omit<Step, "slideIds">): Step {
  return { ...step, slideIds: slidesBetween(earlier, now) };
}

/** Adds a step to the history, which leads from the current state back to `earlier`. */
export function recordStep(
  history: History,
  earlier: DocumentState,
  step: Omit<Step, "slideIds">,
  limits: HistoryLimits,
): void {
  history.undoStack.push(historyEntry(earlier, history.undoStack.at(-1), stepBetween(earlier, history.state, step)));
  history.redoStack.length = 0;
  trimHistory(history, limits);
}

export function trimHistory(history: History, { maxHistory, maxHistoryBytes }: HistoryLimits): void {
  const { undoStack, redoStack } = history;
  for (const stack of [undoStack, redoStack]) stack.splice(0, stack.length - maxHistory);
  while (historyUsage(history).historyBytes > maxHistoryBytes) (undoStack.length > 0 ? undoStack : redoStack).shift();
}

/** Measures the memory that only the history keeps in use. Each part counts once, for the undo stack if both have it. */
export function historyUsage({ state, undoStack, redoStack }: History): HistoryUsage {
  const live = state.opened.archive.entries;
  const charged = new Set<Uint8Array>();
  const undoBytes = chargeStack(undoStack, live, charged);
  const redoBytes = chargeStack(redoStack, live, charged);
  return {
    undoCount: undoStack.length,
    redoCount: redoStack.length,
    undoBytes,
    redoBytes,
    historyBytes: undoBytes + redoBytes,
    canUndo: undoStack.length > 0,
    canRedo: redoStack.length > 0,
  };
}

/**
 * Adds up one stack. A part that an entry has and the present doesn't must differ between two neighbours on the way
 * there.
 */
function chargeStack(stack: readonly HistoryEntry[], live: PartMap, charged: Set<Uint8Array>): number {
  let bytes = 0;
  let neighbour = live;
  for (const entry of stack.toReversed()) {
    const parts = entry.stateWithoutSlides.opened.archive.entries;
    if (entry.difference?.from !== neighbour) {
      entry.difference = { from: neighbour, paths: parts.changedSince(neighbour) };
    }
    for (const path of entry.difference.paths) {
      const part = parts.get(path);
      if (!part || part === live.get(path) || charged.has(part)) continue;
      charged.add(part);
      bytes += part.length;
    }
    neighbour = parts;
  }
  return bytes;
}
