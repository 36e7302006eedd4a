/**
 * Handles pasted content that isn't text while a text is being edited. Returns a function that puts it on the slide.
 * Undefined if the content belongs into the text.
 */
export type PasteTaker = (data: DataTransfer, isTextEmpty: boolean) => (() => Promise<void>) | undefined;

let taker: PasteTaker = () => undefined;

/** Sets the handler for such content. */
export function takePastes(take: PasteTaker): void {
  taker = take;
}

export const pasteAside: PasteTaker = (data, isTextEmpty) => taker(data, isTextEmpty);
