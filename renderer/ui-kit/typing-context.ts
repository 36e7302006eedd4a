/**
 * Takes what is typed at an element that is no text field, such as a selected shape: letters would be lost there, and an
 * input method only works where it is invited. The element's keys stay as they are.
 */

/** The browser's, as far as it is used here. */
declare class EditContext extends EventTarget {
  readonly text: string;
  updateText(start: number, end: number, text: string): void;
  updateSelection(start: number, end: number): void;
  updateSelectionBounds(bounds: DOMRect): void;
}

export type TypingHost = HTMLElement & { editContext?: EditContext | null };

interface Typist {
  /**
   * Called with the text that an input method is composing. Returns its position in the window, beside which the input
   * method shows its candidates.
   */
  onComposing(text: string): DOMRect | undefined;
  /** Empty when the word was given up. */
  onTyped(text: string): void;
}

/** To be set as the `editContext` of the element. */
export function typingContext({ onComposing, onTyped }: Typist): EditContext {
  const context = new EditContext();
  let isComposing = false;
  function handOver(): void {
    const typed = context.text;
    context.updateText(0, typed.length, "");
    context.updateSelection(0, 0);
    onTyped(typed);
  }
  context.addEventListener("compositionstart", () => {
    isComposing = true;
  });
  context.addEventListener("textupdate", () => {
    if (!isComposing) return handOver();
    const place = onComposing(context.text);
    if (place) context.updateSelectionBounds(place);
  });
  context.addEventListener("compositionend", () => {
    isComposing = false;
    handOver();
  });
  return context;
}
