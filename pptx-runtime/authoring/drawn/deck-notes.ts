/** Sets sources and notes below the content as the deck does, which is smaller than its running text. */
import { collectNodeInfos, hasText, type NodeInfo } from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { RenderSlide } from "../../render/index.ts";
import { isSource } from "../habits/page-frame.ts";
import { withLooksOf } from "./peer-looks.ts";
import { paragraphsOf, runsOf, textOf, withRunLooks } from "./sent-texts.ts";

/** The size of a note in a deck that has none, in shares of the running text's. */
const SMALLER = 0.6;

/** The nearest note, and what is needed to build others like it. */
export interface DeckNote {
  readonly info: NodeInfo;
  readonly page: RenderSlide;
  /** The template's fonts, which new texts have anyway. */
  readonly fonts: readonly (string | undefined)[];
}

export function deckNote(
  slides: readonly RenderSlide[],
  slideIndex: number,
  fonts: DeckNote["fonts"],
): DeckNote | undefined {
  const distance = (at: number) => Math.abs(at - slideIndex);
  const pages = [...slides.entries()].sort(([a], [b]) => distance(a) - distance(b)).map(([, page]) => page);
  for (const page of pages) {
    const info = collectNodeInfos(page).find((each) => each.type !== "table" && hasText(each) && isSource(each.text));
    if (info) return { info, page, fonts };
  }
  return undefined;
}

/** Tells whether an op adds a note whose size is left open. */
export function isOpenNote(op: OpRecord): boolean {
  const isOpen = !paragraphsOf(op).some((paragraph) => runsOf(paragraph).some(({ fontSize }) => fontSize));
  return op.op === "addElement" && op.kind === "textbox" && isOpen && isSource(textOf(op.paragraphs));
}

export function likeDeckNote(op: OpRecord, note: DeckNote | undefined, bodyPx: number): OpRecord {
  if (!isOpenNote(op)) return op;
  const dressed = note ? withLooksOf(note.info, op, note.page, note.fonts) : op;
  return withRunLooks(dressed, { fontSize: note?.info.fontSizePx ?? Math.round(SMALLER * bodyPx) });
}
