import { editor, focusStage, hasSelection, select } from "../editor/index.ts";

/**
 * Lets the strip have the focus only while nothing is selected on the stage, since keys such as Delete are meant for
 * the selection. If a person goes to the strip, the selection is dropped. If a dialog gives the focus back to the
 * strip, the stage gets it, for what the dialog has put on the slide.
 */
export function yieldToSelection(strip: HTMLElement): () => void {
  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  let isOnTheWay = false;
  window.addEventListener("keydown", ({ key }) => (isOnTheWay = key === "Tab"), options);
  window.addEventListener(
    "pointerdown",
    ({ target }) => (isOnTheWay = target instanceof Node && strip.contains(target)),
    options,
  );
  const onFocus = () => {
    const state = editor.getState();
    if (!hasSelection(state)) return;
    if (isOnTheWay) select([]);
    else if (!state.editing && !state.editingCell) focusStage();
  };
  strip.addEventListener("focus", onFocus, options);
  return () => listening.abort();
}
