/**
 * Keeps the order of keys and commands. What is typed while a command is still deciding what is selected is meant for
 * that selection.
 */
import type { RenderNode } from "../../../pptx-runtime/render/portable.ts";
import {
  activeRange,
  awaitedCommands,
  beforeNextKeys,
  currentSlide,
  type EditorState,
  editor,
  hasSelection,
  isCommandAwaited,
  isEditUnderWay,
  isShape,
  isTyping,
  reportFailure,
  selectedNode,
  settle,
  stageElement,
} from "../editor/index.ts";
import { beginTextEditing, type TextTarget } from "./begin.ts";
import {
  type EarlyInput,
  endOfComposition,
  hold,
  holdTyping,
  isAnythingHeld,
  nextHeld,
  stopHolding,
} from "./early-typing.tsx";
import { awaitedText } from "./next-text.ts";
import { typing } from "./typing.ts";

awaitedCommands.subscribe((commands, before) => {
  if (commands.length < before.length) passOnTyping().catch(reportFailure);
  else if (commands.length > before.length && document.activeElement?.closest("[data-stage-area]")) holdTyping();
});

editor.subscribe((state, before) => {
  // A text that has ended before it was open first drops what was meant for it.
  if (isTyping(before) && !isTyping(state)) queueMicrotask(() => void passOnTyping().catch(reportFailure));
});

/** Passes on what was typed early, up to an input that leads to another wait. */
async function passOnTyping(): Promise<void> {
  await endOfComposition();
  const isWaiting = () => isCommandAwaited() || isTyping(editor.getState());
  if (!isWaiting()) stopHolding();
  else if (!isCommandAwaited()) typing.getState().open?.goOn();
  while (!isWaiting()) {
    const input = nextHeld();
    if (input === undefined) return;
    takeOnSlide(input);
  }
}

function takeOnSlide(input: EarlyInput): void {
  if (typeof input === "function") input();
  else if (typeof input === "string") typeInSelection(input);
  else if (input instanceof KeyboardEvent) stageElement()?.dispatchEvent(new KeyboardEvent(input.type, input));
}

/**
 * The text that a typed key replaces: that of the selected shape or the first chosen cell or, with nothing selected,
 * the first text that the slide still waits for.
 */
export function placeToTypeIn(state: EditorState): TextTarget | undefined {
  const node: RenderNode | undefined = hasSelection(state) ? selectedNode(state) : awaitedText(currentSlide(state));
  if (!node || state.master || state.tool.kind !== "select" || isTyping(state)) return undefined;
  const { sourceId } = node;
  const range = node.type === "table" ? activeRange(state, node) : undefined;
  if (range) return { sourceId, row: range.top, col: range.left };
  return isShape(node) && !node.line ? { sourceId } : undefined;
}

function typeInSelection(typed: string): boolean {
  const target = placeToTypeIn(editor.getState());
  if (target && typed.trim()) beginTextEditing(target, { typed });
  return target !== undefined;
}

/** Types text into the selection, after what was typed before. Returns whether there is a place for it. */
export function typeText(text: string): boolean {
  const state = editor.getState();
  // With nothing selected, the slide that the text is meant for may still be on its way.
  const isSlideAwaited = !hasSelection(state) && !state.master && isEditUnderWay();
  if (!isCommandAwaited() && !isAnythingHeld() && !isSlideAwaited) return typeInSelection(text);
  hold(text);
  if (!isCommandAwaited()) beforeNextKeys(settle).catch(reportFailure);
  return true;
}
