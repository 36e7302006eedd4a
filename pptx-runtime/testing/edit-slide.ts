/** Like `editDeck`, for edits of a single slide. */
import type { OpenedPptx, SlideModel } from "../file/index.ts";
import type { DeckDescription } from "./build-deck.ts";
import { type EditedDeck, editDeck } from "./edit-deck.ts";

export interface SlideUnderEdit {
  readonly opened: OpenedPptx;
  readonly slide: SlideModel;
  /** The model id of the element at an index, or of one of its children. */
  readonly id: (index?: number, childIndex?: number) => string;
}

interface EditedSlide<Result> extends EditedDeck<Result> {
  /** The slide as read from the saved file. */
  readonly slide: SlideModel;
  /** The XML of the saved slide. */
  readonly xml: string;
}

export function slideAt({ deck }: OpenedPptx, index = 0): SlideModel {
  const slide = deck.slides[index];
  if (!slide) throw new Error(`the deck has no slide ${index}`);
  return slide;
}

/** Edits the first slide of a deck. If `deck` is a text, it has the shapes of a deck with a single slide. */
export async function editSlide<Result>(
  deck: DeckDescription | Uint8Array | string,
  edit: (target: SlideUnderEdit) => Result,
): Promise<EditedSlide<Result>> {
  const edited = await editDeck(typeof deck === "string" ? { slides: [deck] } : deck, (opened) => {
    const id = (index = 0, childIndex?: number) => {
      const element = slideAt(opened).elements[index];
      const children = element?.type === "group" ? element.children : [];
      return (childIndex === undefined ? element : children[childIndex])?.id ?? "none";
    };
    return edit({ opened, slide: slideAt(opened), id });
  });
  const slide = slideAt(edited.reopened);
  return { ...edited, slide, xml: slide.originalXml };
}
