/** What is pasted while a text is being typed may be no text: whoever can put it on the slide takes it. */
export type PasteTaker = (data: DataTransfer, isTextEmpty: boolean) => (() => Promise<void>) | undefined;

let taker: PasteTaker = () => undefined;

/** For the life of the page. */
export function takePastes(take: PasteTaker): void {
  taker = take;
}

export const pasteAside: PasteTaker = (data, isTextEmpty) => taker(data, isTextEmpty);
