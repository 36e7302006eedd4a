/**
 * Rewrites the draft in the editor itself. The new words appear as the model sends them, and a single undo restores the
 * old ones.
 */
import { closeHistory } from "prosemirror-history";
import type { EditorView } from "prosemirror-view";
import {
  BROKEN_STREAM,
  type PolishRequest,
  PromptPolishError,
  parsePromptPolishEvent,
} from "../../../../shared/conversation/index.ts";
import { streamBackend } from "../../backend-access/index.ts";
import { contentOf } from "../editor/document.ts";
import { replaceRange } from "../editor/edits.ts";

const running = new WeakMap<EditorView, AbortController>();

/** Stops the rewriting and restores the person's text. Must be called before the draft is changed in another way. */
export function endPolishing(view: EditorView): void {
  running.get(view)?.abort();
}

/**
 * Replaces the draft after `prefix` by a reworded version. If that fails or is aborted, the old text is restored and
 * the error thrown.
 */
export async function polishDraft(
  view: EditorView,
  prefix: string,
  request: PolishRequest,
  run: AbortController,
): Promise<void> {
  const { signal } = run;
  const before = view.state.doc.content;
  const start = contentOf(prefix).size;
  const gap = prefix && !/\s$/.test(prefix) ? " " : "";
  const show = (text: string) =>
    replaceRange(view.state, start, view.state.doc.content.size, contentOf(gap + text)).setMeta("addToHistory", false);
  const restore = () =>
    view.dispatch(replaceRange(view.state, 0, view.state.doc.content.size, before).setMeta("addToHistory", false));

  signal.addEventListener("abort", restore, { once: true });
  running.set(view, run);

  let said = "";
  try {
    for await (const record of streamBackend("polishPrompt", { body: request }, signal)) {
      const event = parsePromptPolishEvent(record);
      if (event.type === "error") throw new PromptPolishError(event.error.code, event.error.message);
      if (event.type === "delta") {
        said += event.text;
        if (said.trim()) view.dispatch(show(said.trimStart()));
      }
      if (event.type !== "complete") continue;
      restore();
      view.dispatch(closeHistory(show(event.polishedPrompt).setMeta("addToHistory", true)));
      return;
    }
    throw new PromptPolishError(BROKEN_STREAM, "Prompt polish stream ended early");
  } catch (error) {
    if (!signal.aborted) restore();
    throw error;
  } finally {
    signal.removeEventListener("abort", restore);
    running.delete(view);
  }
}
