/**
 * Lets people type on the stage and in the strip with an input method. Neither is a text field, so an input method has
 * to be invited while there is a text to type in.
 */
import { type TypingHost, typingContext } from "../../ui-kit/index.ts";
import { type EditorState, editor, frameOnSlide, shownSlide } from "../editor/index.ts";
import { placeToTypeIn, typeText } from "../text/index.ts";
import { AT_REST, stage } from "./store.ts";

/**
 * Invites input methods to the selected text. What is being composed is shown at its shape. Once that is confirmed, the
 * text editor opens with it and takes over.
 */
export function inviteInputMethod(host: TypingHost): () => void {
  const context = typingContext({
    onComposing(text) {
      const state = editor.getState();
      const frame = frameOnSlide(shownSlide(state), placeToTypeIn(state)?.sourceId ?? "");
      const slide = document.querySelector("[data-slide]")?.getBoundingClientRect();
      if (!frame || !slide) return undefined;
      stage.setState({ marks: text ? { note: { at: frame, text } } : {} });
      return new DOMRect(slide.x + frame.x * state.zoom, slide.y + frame.y * state.zoom, 16, 40);
    },
    onTyped(text) {
      stage.setState(AT_REST);
      if (text.trim()) typeText(text);
    },
  });
  return editor.subscribe((state: EditorState) => {
    const wanted = placeToTypeIn(state) ? context : null;
    if (host.editContext !== wanted) host.editContext = wanted;
  });
}
