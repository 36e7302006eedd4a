/**
 * Takes a paste that is no text, although a text is being typed. Answers how to put it on the slide, or nothing if it
 * belongs into the text.
 */
export type PasteTaker = (data: DataTransfer, isTextEmpty: boolean) => (() => Promise<void>) | undefined;

let taker: PasteTaker = () => undefined;

/** Sets who takes such pastes, for the life of the page. */
export function takePastes(take: PasteTaker): void {
  taker = take;
}

export const pasteAside: PasteTaker = (data, isTextEmpty) => taker(data, isTextEmpty);
