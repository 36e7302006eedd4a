/**
 * Processes keys and commands in their order. If a command is still running that will select something, the keys are
 * meant for that selection.
 */
import type { RenderNode } from "../../../pptx-runtime/render/portable.ts";
import {
  activeRange,
  awaitedCommands,
  currentSlide,
  type EditorState,
  editor,
  hasSelection,
  holdingKeys,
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
  nextHeldTyping,
  stopHolding,
} from "./early-typing.tsx";
import { nextEmptyPlaceholder } from "./next-text.ts";
import { typing } from "./typing.ts";

awaitedCommands.subscribe((commands, before) => {
  if (commands.length < before.length) passOnTyping().catch(reportFailure);
  else if (commands.length > before.length && document.activeElement?.closest("[data-stage-area]")) holdTyping();
});

editor.subscribe((state, before) => {
  // If a text is closed before its editor has opened, its input is dropped first.
  if (isTyping(before) && !isTyping(state)) queueMicrotask(() => void passOnTyping().catch(reportFailure));
});

/** Processes the early input, until one of the keys starts another command to wait for. */
async function passOnTyping(): Promise<void> {
  await endOfComposition();
  const isWaiting = () => isCommandAwaited() || isTyping(editor.getState());
  if (!isWaiting()) stopHolding();
  else if (!isCommandAwaited()) typing.getState().open?.resume();
  while (!isWaiting()) {
    const input = nextHeldTyping();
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
 * The text that a typed key replaces: that of the selected shape or of the first selected cell. If nothing is selected,
 * it is the slide's first empty placeholder.
 */
export function placeToTypeIn(state: EditorState): TextTarget | undefined {
  const node: RenderNode | undefined = hasSelection(state)
    ? selectedNode(state)
    : nextEmptyPlaceholder(currentSlide(state));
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

/** Types text into the selection, after the earlier input. Returns whether there is a text for it. */
export function typeText(text: string): boolean {
  const state = editor.getState();
  // If nothing is selected, the text may be meant for a slide that is still being added.
  const isSlideAwaited = !hasSelection(state) && !state.master && isEditUnderWay();
  if (!isCommandAwaited() && !isAnythingHeld() && !isSlideAwaited) return typeInSelection(text);
  hold(text);
  if (!isCommandAwaited()) holdingKeys(settle).catch(reportFailure);
  return true;
}
