/** Reads and writes the text of a shape or cell, on a slide or in the master view. */
import type {
  EditableText,
  EditParagraph,
  RenderSlide,
  SlidesArg,
  TextAddress,
} from "../../../pptx-runtime/contract/index.ts";
import { compact, isSameJson } from "../../../shared/index.ts";
import {
  api,
  askSlide,
  currentSlide,
  type EditorState,
  editor,
  editSlide,
  groupIdOf,
  placeOf,
  shownSlide,
  trackEdit,
} from "../editor/index.ts";
import { editRecords } from "./model/edit-records.ts";
import { type Paragraph, withOrigins } from "./model/paragraphs.ts";

export function addressOf(state: EditorState, sourceId: string, cell?: TextAddress["cell"]): TextAddress {
  return compact({
    slideIndex: state.master ? undefined : placeOf(currentSlide(state)?.slideId),
    sourceId,
    groupId: groupIdOf(shownSlide(state), sourceId),
    cell: cell && { row: cell.row, col: cell.col },
  });
}

const known = new WeakMap<RenderSlide, Map<string, EditableText>>();

/** The text that `readText` has returned for this rendering of the slide. */
export function knownText(slide: RenderSlide | undefined, address: TextAddress): EditableText | undefined {
  return slide && known.get(slide)?.get(JSON.stringify(address));
}

export async function readText(slide: RenderSlide | undefined, address: TextAddress): Promise<EditableText | null> {
  const [text = null] = await api.getEditableTexts([address]);
  if (slide && text) known.set(slide, (known.get(slide) ?? new Map()).set(JSON.stringify(address), text));
  return text;
}

type Typing = SlidesArg<"editText">["typing"];

/** Sends a text to the document. The slide that it returns isn't shown. */
export function sendText(
  { slideIndex, sourceId, groupId, cell }: TextAddress,
  paragraphs: EditParagraph[],
  typing?: Typing,
): Promise<RenderSlide | null> {
  if (slideIndex === undefined) return api.masterEditText({ sourceId, paragraphs });
  const text = compact({ paragraphs, typing });
  if (cell) return api.editTableCell({ slideIndex, sourceId, ...cell, ...text });
  return api.editText(compact({ slideIndex, sourceId, groupId, ...text }));
}

/** Sends a text to the document, and shows the resulting slide. Returns false if the document has refused the text. */
export async function writeText(address: TextAddress, paragraphs: EditParagraph[], typing?: Typing): Promise<boolean> {
  return (await editSlide(() => sendText(address, paragraphs, typing), address.slideIndex)) !== null;
}

/**
 * Changes several texts of a slide in a single edit. Returns false if one of them can't be changed, or if the document
 * has refused the edit.
 */
export function rewriteTexts(addresses: readonly TextAddress[], change: TextChange): Promise<boolean> {
  // The edit is tracked from the beginning, so that a save waits for it.
  return trackEdit(readAndRewrite(addresses, change));
}

type TextChange = (paragraph: Paragraph, index: number, address: TextAddress) => Paragraph;

async function readAndRewrite(addresses: readonly TextAddress[], change: TextChange): Promise<boolean> {
  const slideId = editor.getState().slides[addresses[0]?.slideIndex ?? -1]?.slideId;
  const at = (slideIndex: number) => addresses.map((address) => ({ ...address, slideIndex }));
  const texts = slideId
    ? await askSlide(slideId, (slideIndex) => api.getEditableTexts(at(slideIndex)))
    : await api.getEditableTexts([...addresses]);
  if (!texts) return false;
  const present = slideId ? { slideIndex: placeOf(slideId) } : {};
  const edits = addresses.flatMap((address, place) => {
    const held = withOrigins(texts[place]?.paragraphs ?? []);
    const edited = held.map((paragraph, index) => change(paragraph, index, address));
    return isSameJson(edited, held)
      ? []
      : { address: { ...address, ...present }, paragraphs: editRecords(edited, held) };
  });
  return (await writeTexts(edits)) && !texts.includes(null);
}

async function writeTexts(
  edits: readonly { readonly address: TextAddress; readonly paragraphs: EditParagraph[] }[],
): Promise<boolean> {
  const slideIndex = edits[0]?.address.slideIndex;
  if (slideIndex !== undefined) {
    const texts = edits.map(({ address: { slideIndex: _, ...place }, paragraphs }) => ({ ...place, paragraphs }));
    return (await editSlide(() => api.editTexts({ slideIndex, texts }), slideIndex)) !== null;
  }
  let isWritten = true;
  // Masters have no method for several texts at once.
  for (const { address, paragraphs } of edits) isWritten = (await writeText(address, paragraphs)) && isWritten;
  return isWritten;
}
