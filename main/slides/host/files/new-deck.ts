import {
  createBlankPptx,
  ensureLayoutPart,
  openPptx,
  savePptx,
  setSlideLayout,
} from "../../../../pptx-runtime/file/index.ts";

/** What somebody who starts from nothing gets: a title slide, which says where to type. */
export async function newDeck(): Promise<Uint8Array> {
  const opened = await openPptx(await createBlankPptx());
  const [slide] = opened.deck.slides;
  if (slide) setSlideLayout(opened, 0, ensureLayoutPart(opened, slide, "builtin:titleSlide"));
  return savePptx(opened);
}
