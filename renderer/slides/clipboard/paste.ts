import { create } from "zustand";
import type { SlidesArg, SlidesResult } from "../../../pptx-runtime/contract/index.ts";
import {
  api,
  currentSlide,
  type EditorState,
  editDeck,
  editor,
  editSlide,
  FIT_WIDTH,
  holdingKeys,
  reportFailure,
  selectedSlideIndices,
  selectWithKeys,
  setStatus,
  withIndexesIn,
} from "../editor/index.ts";
import { insertPicture } from "../pictures/index.ts";
import { insertCopiedCells, targetOf } from "../tables/index.ts";
import { copiedCells, fillCells } from "../text/index.ts";
import { chooseSlides, inTurn } from "../whole-slides/index.ts";
import { hasCopiedSlidesLast } from "./copy.ts";
import { t } from "./texts.ts";

export type PasteMode = SlidesArg<"repasteSlide">["mode"];

interface SlidePaste {
  /** The first pasted slide. */
  readonly slideId: string | undefined;
  readonly count: number;
  readonly mode: PasteMode;
}

/** The last paste of slides, which can still be made in another mode. */
export const useLastPaste = create<SlidePaste | null>(() => null);
export const dismissPasteOptions = () => useLastPaste.setState(null, true);

const TEXT_BOX = { wPx: 400, hPx: 80 };

export const pasteClipboard = () => holdingKeys(pasteNext);

async function pasteNext(): Promise<void> {
  let text: string | undefined;
  // A copy that is still on its way comes first.
  await inTurn(async (state) => {
    const content = await api.clipboardExternal();
    if (content.kind === "slide") await pasteSlides(state, "theme");
    else if (content.kind === "image") await insertPicture(content, undefined, state);
    else if (content.kind === "text") text = content.text;
    else await pasteElements(state);
  });
  if (text !== undefined) await pasteText(text);
}

/** Pastes what was last copied in this page, for when the system's clipboard can't be asked. */
export function pasteCopied(): Promise<void> {
  return inTurn((state) => (hasCopiedSlidesLast() ? pasteSlides(state, "theme") : pasteElements(state)));
}

export function pasteSlidesAs(mode: PasteMode): Promise<void> {
  return inTurn(async (state) => {
    // The main process still has slides that were copied before something else. They must not be pasted any more.
    const { kind } = await api.clipboardExternal();
    if (kind === "slide") await pasteSlides(state, mode);
    else reportFailure(t.noSlideCopied());
  });
}

async function pasteSlides(state: EditorState, mode: PasteMode): Promise<void> {
  const afterIndex = selectedSlideIndices(state).at(-1) ?? -1;
  const known = new Set(editor.getState().slides.map(({ slideId }) => slideId));
  const paste = () => api.pasteSlide({ afterIndex, mode, ...FIT_WIDTH });
  const pasted = await editDeck(() => withIndexesIn(state.slides, paste));
  const next = pasted?.slides.findIndex(({ slideId }, index) => index > pasted.index && known.has(slideId)) ?? -1;
  if (pasted) showPasted(pasted, mode, (next < 0 ? pasted.slides.length : next) - pasted.index);
  else reportFailure(mode === "picture" ? t.onlyOneAsPicture() : t.appStatusSlidePasteFailed());
}

export async function repasteSlides(mode: PasteMode): Promise<void> {
  const last = useLastPaste.getState();
  if (!last || last.mode === mode) return;
  const pasted = await editDeck(() => api.repasteSlide({ mode, ...FIT_WIDTH }));
  if (pasted) return showPasted(pasted, mode, last.count);
  dismissPasteOptions();
  reportFailure(t.appStatusPasteOptionsExpired());
}

function showPasted(pasted: NonNullable<SlidesResult<"pasteSlide">>, mode: PasteMode, count: number): void {
  const { slides, index, sourceId } = pasted;
  selectWithKeys(sourceId ? [sourceId] : []);
  chooseSlides(slides.slice(index, index + count));
  useLastPaste.setState({ slideId: slides[index]?.slideId, count, mode }, true);
}

async function pasteText(text: string): Promise<void> {
  const state = editor.getState();
  const [cells, target] = [copiedCells(text), targetOf(state)];
  if (target && !target.isWhole) {
    const { table, range } = target;
    const lines = text.replace(/\r\n?/g, "\n").replace(/\n$/, "");
    return fillCells(table.sourceId, { row: range.top, col: range.left }, cells ?? [[lines]]);
  }
  if (cells && cells.length > 1) return insertCopiedCells(cells);
  const { widthPx = 0, heightPx = 0 } = currentSlide(state) ?? {};
  const added = await api.addElement({
    slideIndex: state.current,
    kind: "textbox",
    xPx: (widthPx - TEXT_BOX.wPx) / 2,
    yPx: (heightPx - TEXT_BOX.hPx) / 2,
    ...TEXT_BOX,
    ...FIT_WIDTH,
    paragraphs: text.split(/\r?\n/).map((line) => ({ runs: [{ text: line }] })),
  });
  if (added && currentSlide(editor.getState())?.slideId === currentSlide(state)?.slideId)
    selectWithKeys([added.sourceId]);
}

async function pasteElements(state: EditorState): Promise<void> {
  const pasted = await editSlide(
    (slideIndex) => api.pasteElements({ slideIndex, ...FIT_WIDTH }),
    state,
    ({ sourceIds }) => {
      selectWithKeys(sourceIds);
    },
  );
  if (!pasted) setStatus(t.nothingToPaste());
}
