/**
 * Checks what people paste while they edit a text. For content such as pictures and shapes, it returns a function that
 * inserts them into the slide. Undefined if the content is text.
 */
export type PasteTaker = (data: DataTransfer, isTextEmpty: boolean) => (() => Promise<void>) | undefined;

let taker: PasteTaker = () => undefined;

/** Sets the function that checks pasted content. The clipboard's folder does this, since it depends on this one. */
export function takePastes(take: PasteTaker): void {
  taker = take;
}

export const pasteAside: PasteTaker = (data, isTextEmpty) => taker(data, isTextEmpty);
