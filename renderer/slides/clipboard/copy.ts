/** What is copied stays in the main process; the system's clipboard only gets a marker. */
import { deleteElements } from "../arrange/index.ts";
import { slideToCanvas } from "../drawing/index.ts";
import { api, type EditorState, hasSelection, knownId, selectedSlideIndices, setStatus } from "../editor/index.ts";
import { inTurn, removeSlides } from "../slides/index.ts";
import { t } from "./messages.ts";

async function copySlides(state: EditorState): Promise<number> {
  const indices = selectedSlideIndices(state);
  const [index = 0] = indices;
  const slide = state.slides[index];
  if (indices.length > 1 || !slide) return (await api.copySlide(indices)) ? indices.length : 0;
  const [, png = ""] = (await slideToCanvas(slide)).toDataURL("image/png").split(",");
  return (await api.copySlide(index, png)) ? 1 : 0;
}

async function copyElements({ current, selectedIds }: EditorState): Promise<number> {
  const sourceIds = (await Promise.all(selectedIds.map(knownId))).flatMap((id) => id ?? []);
  const count = await api.copyElements({ slideIndex: current, sourceIds });
  return count === sourceIds.length ? count : 0;
}

let lastCopied: "elements" | "slides" = "elements";

export const hasCopiedSlidesLast = () => lastCopied === "slides";

/** The selected elements, else the selected slides. A cut removes nothing that was not copied. */
export function copySelection(removing: boolean): Promise<void> {
  return inTurn(async (state) => {
    const ofElements = hasSelection(state);
    const count = await (ofElements ? copyElements(state) : copySlides(state));
    if (count === 0) throw new Error(t.notCopied());
    lastCopied = ofElements ? "elements" : "slides";
    if (removing) await (ofElements ? deleteElements(state.selectedIds) : removeSlides(state));
    else setStatus((ofElements ? t.copiedElements : t.copiedSlides)({ count }));
  });
}
