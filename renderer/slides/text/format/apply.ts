/** Applies a change of format to the open editor, or else to the document. */
import type { ParagraphPatch } from "../../../../pptx-runtime/contract/index.ts";
import type { RenderNode } from "../../../../pptx-runtime/render/portable.ts";
import { compact, groupBy } from "../../../../shared/index.ts";
import { api, type EditorState, editSlide, groupIdOf, inOneStep, shownSlide } from "../../editor/index.ts";
import { rewriteTexts } from "../document-text.ts";
import { type FontChange, reformatted, restyled } from "../model/formatting.ts";
import type { Paragraph } from "../model/paragraphs.ts";
import { typing } from "../typing.ts";
import { addressesOf, textHolders } from "./selected-text.ts";

/** Combines all edits to one step of the history, except in the master view, which doesn't support that. */
export async function editInOneStep<Item>(
  state: EditorState,
  items: readonly Item[],
  edit: (item: Item) => Promise<unknown>,
): Promise<void> {
  const editAll = async () => {
    for (const item of items) await edit(item);
  };
  await (items.length > 1 && !state.master ? inOneStep(editAll) : editAll());
}

/**
 * Groups elements for the formatting methods, which only accept members of one group at a time. Of a table, only the
 * selected cells are included.
 */
function byGroup(state: EditorState, holders: readonly RenderNode[]) {
  const groups = groupBy(holders, ({ sourceId }) => groupIdOf(shownSlide(state), sourceId));
  return [...groups].map(([groupId, nodes]) => {
    const held = nodes.flatMap((node) => (node.type === "table" ? node.cells : []));
    const cells = state.chosenCells ? held.map(({ row, col }) => ({ row, col })) : undefined;
    return compact({ groupId, sourceIds: nodes.map(({ sourceId }) => sourceId), cells });
  });
}

async function rewriteAll(
  state: EditorState,
  holders: readonly RenderNode[],
  change: (paragraph: Paragraph) => Paragraph,
): Promise<void> {
  await rewriteTexts(
    holders.flatMap((node) => addressesOf(state, node)),
    change,
  );
}

export function changeElementFonts(
  state: EditorState,
  holders: readonly RenderNode[],
  change: FontChange,
): Promise<void> {
  // The method for fonts doesn't support masters, superscript and subscript, links, or changes that differ from run to
  // run.
  if (state.master || typeof change !== "object" || "baseline" in change || "link" in change) {
    return rewriteAll(state, holders, (paragraph) => ({
      ...paragraph,
      runs: paragraph.runs.map((run) => ({ ...run, ...restyled(run, change, run.text) })),
    }));
  }
  const { fontSize: fontSizePt, ...font } = change;
  return editInOneStep(state, byGroup(state, holders), (elements) =>
    editSlide((slideIndex) => api.setElementFont(compact({ slideIndex, ...elements, ...font, fontSizePt })), state),
  );
}

export function changeElementParagraphs(
  state: EditorState,
  holders: readonly RenderNode[],
  patch: ParagraphPatch,
): Promise<void> {
  if (state.master)
    return rewriteAll(state, holders, (paragraph) => ({ ...paragraph, format: reformatted(paragraph.format, patch) }));
  return editInOneStep(state, byGroup(state, holders), (elements) =>
    editSlide((slideIndex) => api.setElementParagraphFormat({ slideIndex, ...elements, ...patch }), state),
  );
}

export async function changeFont(state: EditorState, change: FontChange): Promise<void> {
  const { open } = typing.getState();
  if (open) open.changeFont(change);
  else await changeElementFonts(state, textHolders(state), change);
}

export async function changeParagraphs(state: EditorState, patch: ParagraphPatch): Promise<void> {
  const { open } = typing.getState();
  if (open) open.changeParagraphs(patch);
  else await changeElementParagraphs(state, textHolders(state), patch);
}
