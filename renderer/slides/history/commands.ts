import { AsyncMutex, errorCode, isOneOf } from "../../../shared/index.ts";
import { defineMessages } from "../../ui-kit/index.ts";
import { api, type EditorCommand, type EditorState, editor, goToSlide, settle } from "../editor/index.ts";
import { outsideMasterView } from "../master/index.ts";

type Direction = "undo" | "redo";

const t = defineMessages({
  undo: ["撤销", "Undo"],
  redo: ["重做", "Redo"],
  nothingToUndo: ["没有可撤销的操作", "Nothing to undo"],
  nothingToRedo: ["没有可重做的操作", "Nothing to redo"],
});

type Slides = EditorState["slides"];

const idsOf = (slides: Slides) => new Set(slides.map(({ slideId }) => slideId));
const firstUnknown = (slides: Slides, known: ReturnType<typeof idsOf>) =>
  slides.findIndex(({ slideId }) => !known.has(slideId));

/**
 * Waits for the next change of the deck, and shows the slide that it brings back. If the current slide was taken back,
 * that is the one before it, where people were when they made it. Returns a function that stops waiting.
 */
function showRestoredSlide(direction: Direction): () => void {
  const stop = editor.subscribe(({ slides }, previous) => {
    if (slides === previous.slides) return;
    stop();
    const isTakenBack = direction === "undo" && !idsOf(slides).has(previous.slides[previous.current]?.slideId);
    const restored = firstUnknown(slides, idsOf(previous.slides));
    goToSlide(restored < 0 && isTakenBack ? Math.max(0, previous.current - 1) : restored);
  });
  return stop;
}

/**
 * Shows the slide that a step changes, or it would seem that nothing had happened. Until the document reports the step,
 * arriving slides still belong to an earlier edit. Returns a function that stops waiting.
 */
function followStep(direction: Direction): () => void {
  const known = idsOf(editor.getState().slides);
  let stop = api.onEvent((event) => {
    if (event.kind !== "document-reset" || !("direction" in event.payload)) return;
    stop();
    const { reach } = event.payload;
    const { slides, current, master } = editor.getState();
    if (!reach) {
      // On a busy computer, a restored slide may arrive before the report.
      goToSlide(firstUnknown(slides, known));
      stop = showRestoredSlide(direction);
    } else if (!master && !reach.changed.includes(current)) goToSlide(reach.changed[0] ?? current);
  });
  return () => stop();
}

/** Takes steps one after the other, since keys may come faster than the document answers. */
const steps = new AsyncMutex();
let stepsUnderWay = 0;

/**
 * Whether steps are being undone or redone. Until they are, nobody knows what is left to undo, and an open text may be
 * about to close.
 */
export function isStepping(): boolean {
  return stepsUnderWay > 0;
}

export async function stepDocument(direction: Direction): Promise<void> {
  stepsUnderWay++;
  await steps.run(() => takeStep(direction)).finally(() => stepsUnderWay--);
}

/** Waits for all steps that people have asked for so far. */
export const stepsFinished = (): Promise<void> => steps.run(async () => {});

/**
 * Takes one step back or forth. Typed text is sent first, and becomes a step of its own. The changed slides arrive as
 * an event.
 */
async function takeStep(direction: Direction): Promise<void> {
  await settle("leave");
  editor.setState({ editing: null, editingCell: null });
  const stopFollowing = followStep(direction);
  try {
    await outsideMasterView(() => api[direction]());
  } catch (error) {
    stopFollowing();
    // A key that is held down repeats faster than the page learns that the history has ended.
    if (!isOneOf(errorCode(error), ["UNDO_EMPTY", "REDO_EMPTY"])) throw error;
  }
}

/**
 * Undoes or redoes in the focused field, like the key itself: a field with a history of its own cancels the event, and
 * takes its own step.
 */
export function stepInField(direction: Direction): void {
  const inputType = direction === "undo" ? "historyUndo" : "historyRedo";
  const event = new InputEvent("beforeinput", { inputType, bubbles: true, cancelable: true });
  if (document.activeElement?.dispatchEvent(event)) document.execCommand(direction);
}

/** While a text is being typed, its own steps come first, whether a key or the ribbon asks for them. */
function step(direction: Direction, { editing, editingCell }: EditorState): Promise<void> | undefined {
  const field = document.activeElement;
  const isTyping = (editing ?? editingCell) && field instanceof HTMLElement && field.isContentEditable;
  return isTyping && !isStepping() ? void stepInField(direction) : stepDocument(direction);
}

export const undo: EditorCommand = {
  id: "history.undo",
  label: t.undo,
  icon: "undo",
  keys: ["Mod+Z"],
  enabled: ({ canUndo, typedSteps }) => isStepping() || canUndo || typedSteps.canUndo,
  whyUnavailable: t.nothingToUndo,
  run: (state) => step("undo", state),
};

export const redo: EditorCommand = {
  id: "history.redo",
  label: t.redo,
  icon: "redo",
  keys: ["Mod+Y", "Mod+Shift+Z"],
  enabled: ({ canRedo, typedSteps }) => isStepping() || canRedo || typedSteps.canRedo,
  whyUnavailable: t.nothingToRedo,
  run: (state) => step("redo", state),
};
