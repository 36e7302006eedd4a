/**
 * Checks what people paste while they edit a text. For content such as pictures and shapes, it returns a function that
 * inserts them into the slide. Undefined if the content is text.
 */
export type PasteHandler = (data: DataTransfer, isTextEmpty: boolean) => (() => Promise<void>) | undefined;

let handler: PasteHandler = () => undefined;

/** Sets the function that checks pasted content. The clipboard's folder does this, since it depends on this one. */
export function setPasteHandler(take: PasteHandler): void {
  handler = take;
}

/** Calls the function that `setPasteHandler` has set. */
export const handlePaste: PasteHandler = (data, isTextEmpty) => handler(data, isTextEmpty);
