/** Copied slides and elements stay in the main process; the system's clipboard only gets a marker. */
import type { EditableText, RenderSlide } from "../../../pptx-runtime/contract/index.ts";
import { deleteElements } from "../arrange/index.ts";
import { slideToCanvas } from "../drawing/index.ts";
import {
  api,
  askSlide,
  cellsIn,
  currentSlide,
  type EditorState,
  editor,
  editSlide,
  hasSelection,
  knownId,
  placeOf,
  presentId,
  selectedSlideIndices,
  setStatus,
  withIndexesIn,
} from "../editor/index.ts";
import { isAllOf, type TableTarget, targetOf } from "../tables/index.ts";
import { putOnClipboard } from "../text/index.ts";
import { forSelectedSlides, inTurn, removeSlides } from "../whole-slides/index.ts";
import { t } from "./texts.ts";

async function copySlides(state: EditorState, removing: boolean): Promise<number> {
  const indices = selectedSlideIndices(state);
  const [index = 0] = indices;
  const slide = state.slides[index];
  if (indices.length > 1 || !slide) return (await api.copySlide(indices, "", removing)) ? indices.length : 0;
  const [, png = ""] = (await slideToCanvas(slide)).toDataURL("image/png").split(",");
  return (await withIndexesIn(state.slides, () => api.copySlide(index, png, removing))) ? 1 : 0;
}

async function copyElements({ slides, current, selectedIds }: EditorState): Promise<number> {
  const sourceIds = (await Promise.all(selectedIds.map(knownId))).flatMap((id) => id ?? []);
  const count = await withIndexesIn(slides, () => api.copyElements({ slideIndex: current, sourceIds }));
  return count === sourceIds.length ? count : 0;
}

let lastCopied: "elements" | "slides" = "elements";

export const hasCopiedSlidesLast = () => lastCopied === "slides";

/** Copies cells as text, which other programs understand too. */
function copyCells({ table, range }: TableTarget, slide: RenderSlide | undefined, removing: boolean): Promise<void> {
  const cells = cellsIn(table, range);
  return inTurn(async (state) => {
    const sourceId = presentId(state.slides[placeOf(slide?.slideId)], table);
    const places = cells.map(({ row, col }) => ({ sourceId, cell: { row, col } }));
    const texts = await askSlide(slide?.slideId, (slideIndex) =>
      api.getEditableTexts(places.map((place) => ({ slideIndex, ...place }))),
    );
    if (!texts || texts.includes(null)) throw new Error(t.notCopied());
    // Cells that a merged one covers stay empty.
    const block = Array.from({ length: range.bottom - range.top + 1 }, () =>
      Array<string>(range.right - range.left + 1).fill(""),
    );
    for (const [index, { row, col }] of cells.entries())
      block[row - range.top]?.splice(col - range.left, 1, plainText(texts[index]));
    await putOnClipboard(block);
    if (!removing) setStatus(t.copiedCells({ count: cells.length }));
    else {
      const emptied = places.map((place) => ({ ...place, paragraphs: [] }));
      await editSlide((slideIndex) => api.editTexts({ slideIndex, texts: emptied }), placeOf(slide?.slideId));
    }
  });
}

const plainText = (text?: EditableText | null) =>
  (text?.paragraphs ?? [])
    .map(({ runs }) => runs.map((run) => run.text).join(""))
    .join("\n")
    .replaceAll("\v", "\n");

/**
 * Copies the chosen cells, or else the selected elements, or else the selected slides. A cut only removes what has been
 * copied.
 */
export function copySelection(removing: boolean): Promise<void> {
  const asked = editor.getState();
  const target = targetOf(asked);
  if (target && !isAllOf(target.table, target.range)) return copyCells(target, currentSlide(asked), removing);
  return forSelectedSlides(async (state) => {
    // While earlier edits finish, the person may go on to another slide, so the elements' own slide is looked up.
    const place = () => placeOf(currentSlide(asked)?.slideId);
    const elements = hasSelection(asked) ? asked : undefined;
    const count = await (elements ? copyElements(elements) : copySlides(state, removing));
    if (count === 0) throw new Error(t.notCopied());
    lastCopied = elements ? "elements" : "slides";
    if (removing) await (elements ? deleteElements(elements.selectedIds, place()) : removeSlides(state));
    else setStatus((elements ? t.copiedElements : t.copiedSlides)({ count }));
  });
}
